#pragma once

#include <array>
#include <exception>
#include <string>
#include <vector>

#include "dwf/XAML/attribute_map.h"
#include "dwf/duzizu/result.h"
#include "dwfcore/Budget.h"
#include "dwfcore/XMLParser.h"

namespace xaml {

// A fault of an element costs only its object. A lack of memory must not pass for one.
inline WT_Result unless_out_of_memory(WT_Result result) {
    if (result == WT_Result::Out_Of_Memory) throw result;
    return result;
}

// How far the two documents of a page have been read. Their elements are tied by their names, and in each turn both
// parsers go on up to the first tag whose turn is beyond this.
struct Turn {
    // Between two names lie the turns of the elements without one, and before the first also the opening turn, 0.
    static constexpr int64_t turns_per_name = int64_t{1} << 31;

    // By the number behind the prefix, which itself is not compared. -1 when there is none from 0 to 2^31 - 1.
    int64_t of_name(std::string_view name) const;

    int64_t number = 0;
    int64_t skip_below = 0;  // the elements of the page below this number are the expansion of a macro
    int64_t image = -1;  // the last number for which the side file has named an image, even one that is not to be had
    size_t prefix_length = 0;
    DWFCore::BudgetShare drawables;  // what those of the side file take until the caller has had them
};

// Reads one of the documents, turn by turn.
class Parser : private DWFCore::DWFXMLFormatCallback {
public:
    // Null is a document that has ended. REQUIRES: the stream outlives the last `resume`.
    Parser(DWFCore::DWFInputStream* stream, Turn& turn) : m_turn(turn), m_stream(stream) {}

    // Reads all that belongs to the turn. Throws for broken markup, after which it must not be called again.
    void resume();
    bool finished() const { return !m_stream || m_left || (m_ahead.heard == 0 && m_xml.finished()); }
    // The turn that it waits for.
    int64_t next_number() const { return finished() ? INT64_MAX : m_number; }
    // Pays for what is made of the document. Throws when the budget of its archive is used up.
    void spend(size_t bytes) { budgetShare().spend(bytes); }

protected:
    // For memory that is used again, and of which so much has been paid already.
    void spend_beyond(size_t& paid, size_t bytes);
    size_t affordable() { return budgetShare().left(); }

    // The turn that an element belongs to.
    virtual int64_t number_of(std::string_view name, const Attribute_Map& attributes) = 0;
    virtual void processStartElement(std::string_view name, const Attribute_Map& attributes, int64_t number) = 0;
    // For each element that was started and not skipped.
    virtual void processEndElement() = 0;
    virtual void processText(std::string_view) {}

    // For `processStartElement`: nothing more is told of this element, nor of any inside it.
    void skip_element() { m_skipped_depth = 1; }
    // For `processEndElement`: the document counts as finished, and what follows is not looked at.
    void leave_document() { m_left = true; }
    // The elements that are open. An element counts at its start, and no longer at its end.
    size_t depth() const { return m_open_elements; }

    Turn& m_turn;

private:
    // A tag or a text that the XML parser has come to before its turn.
    struct Event {
        enum Kind : uint8_t { Start, End, Text };

        Kind kind = Start;
        std::string text;  // or the name of the element
        Attribute_Map attributes;
    };
    // From a tag that has to wait, the XML parser runs ahead by so much. If it stopped at each, its code and ours would
    // push one another out of the processor's cache for every element, which took a sixth of a page's time.
    static constexpr size_t events_ahead = 128, bytes_ahead = 16 << 10;

    void notifyStartElement(const char* name, const char** attributes) final;
    void notifyEndElement(const char* name) final;
    void notifyCharacterData(const char* characters, int length) final;
    // It runs ahead only in what has been read already: a large tag would take memory that images before it need.
    bool hasEnough() const final { return m_ahead.heard > 0; }
    // Counts the next event, which is whole but for its kind.
    void put_aside(Event::Kind kind, size_t bytes);
    void limit_lead(size_t added_bytes);

    // Takes the events whose turn has come. False when one is left, or the document.
    bool catch_up();
    // False for a tag that has to wait.
    bool start(std::string_view name, const Attribute_Map& attributes);
    void end();
    void text(std::string_view characters);

    DWFCore::DWFInputStream* m_stream;
    DWFCore::DWFXMLParser m_xml{this};
    int64_t m_number = 0;
    size_t m_open_elements = 0, m_skipped_depth = 0;
    bool m_left = false;
    std::vector<size_t> m_largest_tags;  // what has been paid at each depth

    std::array<Event, events_ahead + 1> m_events;  // an empty element still ends after the XML parser has been stopped
    struct {
        size_t heard = 0, told = 0;  // of the events
        size_t bytes = 0;
        int depth = 0;  // from the element in which the first of them waits
        bool stopped = false;
    } m_ahead;
    std::exception_ptr m_failure;  // comes after the events
};

}  // namespace xaml
