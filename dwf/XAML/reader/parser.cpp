/*
 * Turns the callbacks of the XML parser into calls to a subclass, but only up to the current turn.
 * While nothing waits, tags and texts go straight through `start`, `end` and `text`. The first tag
 * of a later turn is put aside, and what the XML parser still reports queues up behind it until
 * `limit_lead` stops it. A `resume` whose turn has reached that tag replays the queue through the
 * same functions before it reads on.
 */
#include "dwf/XAML/reader/parser.h"

#include <charconv>
#include <span>
#include <utility>

#include "dwf/XAML/limits.h"

namespace xaml {

int64_t Turn::of_name(std::string_view name) const {
    // Without a known prefix it is whatever stands before the last number.
    const size_t start = prefix_length > 0 ? prefix_length : name.find_last_not_of("+-0123456789") + 1;
    if (name.size() <= start) return -1;
    // Without a known prefix, "a7" and "a+7" both give 8 * 2^31. The plus is passed over because
    // `from_chars` accepts none. A number too large for `int32_t` leaves the index at -1.
    name.remove_prefix(start + (name[start] == '+'));
    int32_t index = -1;
    std::from_chars(name.data(), name.data() + name.size(), index);
    return index < 0 ? -1 : (int64_t{index} + 1) * turns_per_name;
}

void Parser::resume() {
    if (next_number() > m_turn.number || (m_ahead.heard > 0 && !catch_up())) return;
    try {
        m_xml.parseDocument(*m_stream);
    } catch (...) {
        // The queued events stand before the fault, so it is held back until `catch_up` has
        // replayed them.
        if (m_ahead.heard == 0) throw;
        m_failure = std::current_exception();
    }
}

bool Parser::catch_up() {
    // Its turn has been looked up already.
    const Event& waiting = m_events[m_ahead.told];
    // `start` counted and charged this tag when it made it wait. Going through it again would
    // count the element twice.
    processStartElement(waiting.text, waiting.attributes, m_number);
    while (++m_ahead.told < m_ahead.heard) {
        const Event& event = m_events[m_ahead.told];
        switch (event.kind) {
            case Event::Start:
                if (!start(event.text, event.attributes)) return false;
                break;
            case Event::End: end(); break;
            case Event::Text: text(event.text);
        }
    }
    // The first event keeps its memory for large tags, and the others for usual ones.
    if (m_ahead.bytes > bytes_ahead) {
        for (Event& event : std::span(m_events).subspan(1)) event = {};
    }
    m_ahead = {};
    if (m_failure) std::rethrow_exception(m_failure);
    return !m_left;
}

bool Parser::start(std::string_view name, const Attribute_Map& attributes) {
    ++m_open_elements;
    if (m_skipped_depth > 0) {
        ++m_skipped_depth;
        return true;
    }
    if (m_largest_tags.size() < m_open_elements) m_largest_tags.resize(m_open_elements);
    // Of three tags at one depth with 100, 60 and 150 value bytes, the first pays for 100, the
    // second for nothing and the third for 50.
    spend_beyond(m_largest_tags[m_open_elements - 1], limits::cost_per_tag_byte * attributes.value_bytes());
    m_number = number_of(name, attributes);
    if (m_number > m_turn.number) return false;
    processStartElement(name, attributes, m_number);
    return true;
}

void Parser::end() {
    // Lowered first, so that `depth()` is already that of the parent in `processEndElement`.
    --m_open_elements;
    if (m_skipped_depth > 0) {
        --m_skipped_depth;
    } else {
        processEndElement();
    }
}

void Parser::text(std::string_view characters) {
    if (m_skipped_depth == 0) processText(characters);
}

void Parser::notifyStartElement(const char* name, const char** attributes) {
    Event& event = m_events[m_ahead.heard];
    event.attributes.borrow(attributes);
    if (m_ahead.heard == 0 && start(name, event.attributes)) return;
    event.text = name;
    const size_t bytes = event.attributes.keep();
    // This is 1 inside the waiting element, 0 after its end and -1 once its parent ends.
    ++m_ahead.depth;
    put_aside(Event::Start, bytes);
}

void Parser::notifyEndElement(const char*) {
    if (m_ahead.heard > 0) {
        --m_ahead.depth;
        return put_aside(Event::End, 0);
    }
    end();
    if (m_left) m_xml.stopParser();
}

void Parser::notifyCharacterData(const char* characters, int length) {
    const std::string_view piece(characters, length);
    if (m_ahead.heard == 0) return text(piece);
    // One text may come in many pieces, and some of them after the XML parser has been stopped.
    if (Event& latest = m_events[m_ahead.heard - 1]; latest.kind == Event::Text) {
        latest.text += piece;
        limit_lead(piece.size());
    } else {
        m_events[m_ahead.heard].text = piece;
        put_aside(Event::Text, piece.size());
    }
}

void Parser::put_aside(Event::Kind kind, size_t bytes) {
    m_events[m_ahead.heard++].kind = kind;
    limit_lead(bytes);
}

void Parser::limit_lead(size_t added_bytes) {
    m_ahead.bytes += added_bytes;
    // The page may end with the element in which the first of them waits.
    const bool is_far = m_ahead.heard >= events_ahead || m_ahead.bytes >= bytes_ahead || m_ahead.depth < 0;
    if (is_far && !std::exchange(m_ahead.stopped, true)) m_xml.stopParser();
}

void Parser::spend_beyond(size_t& paid, size_t bytes) {
    if (bytes > paid) spend(bytes - std::exchange(paid, bytes));
}

}  // namespace xaml
