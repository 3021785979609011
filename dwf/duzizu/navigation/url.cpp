/*
 * Reads and writes the links of drawables, where an address is spelled out once and referred to by
 * its index afterwards. Reading first collects an opcode's operands and then resolves them against
 * the current rendition's register of links. Writing goes through the register of the wanted
 * rendition, which hands out indexes and remembers which ones the stream has defined. Each list
 * finds its items through a lookup that is built on demand and only ever extended, so replacing or
 * clearing the items must discard it.
 */
#include "dwf/duzizu/navigation/url.h"

#include <optional>

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

// Before it, an opcode holds a single address and nothing is numbered.
constexpr int32_t first_version_with_indexes = 37;

// A link as an operand gives it.
struct Mention {
    int32_t index = 0;
    // Empty when the operand is a bare index, which `resolve` then has to look up.
    std::optional<WT_URL_Item> definition;
};

size_t footprint(const WT_URL_Item& item) {
    // The two strings are counted apart from the item, because they live in a shared block of
    // their own.
    return sizeof item + 2 * sizeof(WT_Counted_String) + item.address().footprint() + item.friendly_name().footprint();
}

WT_Result read_mention(WT_File& file, bool defines, Mention& mention) {
    WT_TRY(file.budget.hold(sizeof mention));
    if (!defines) return file.read_text(mention.index);
    WT_Counted_String address, friendly_name;
    WT_TRY(read_ascii(file, '(', mention.index, address, friendly_name, ')'));
    return file.budget.hold(footprint(mention.definition.emplace(mention.index, address, friendly_name)));
}

// Definitions join the file's register. An index that it lacks gives no link.
WT_Result resolve(const Mention& mention, WT_File& file, WT_URL_List& links) {
    WT_URL_List& known = file.rendition().url_list();
    if (mention.definition) {
        WT_TRY(file.budget.keep(footprint(*mention.definition)));
        known.add_url(*mention.definition);
        links.add_url(*mention.definition);
    } else if (const WT_URL_Item* item = known.find_index(mention.index)) {
        // Without an index the copy cannot serve as a definition: `index_from_url` passes over
        // negative ones.
        links.add_url(item->with_index(-1));
    }
    return WT_Result::Success;
}

// The item comes by value, since registering it may grow the very list that it was taken from.
WT_Result write_link(WT_File& file, WT_URL_Item item) {
    WT_URL_List& known = file.wanted_rendition().url_list();
    const int32_t index = known.register_url(item);
    // True only for an index already defined in the stream. The first use of a link writes (0
    // address name), and the next one just 0.
    if (known.index_exists(index)) return file.write_text(index);
    WT_TRY(write_ascii(file, '(', index, ' ', item.address(), ' ', item.friendly_name(), ')'));
    // Marked only after the write succeeds, so a failed one does not leave later references
    // without a definition.
    known.set_emitted(index);
    return WT_Result::Success;
}

}  // namespace

// The hash leaves out the index, in keeping with `operator==`. The factor makes order matter:
// hashes 2 and 3 give 65, but 3 and 2 give 95.
WT_URL_Item::WT_URL_Item(int32_t index, const WT_Counted_String& address, const WT_Counted_String& friendly_name)
    : m_index(index),
      m_texts(std::make_shared<Texts>(address, friendly_name, address.hash() * 31 + friendly_name.hash())) {}

WT_URL_Item WT_URL_Item::with_index(int32_t index) const {
    WT_URL_Item item = *this;
    item.m_index = index;
    return item;
}

// Copies share their texts, so the pointers often settle it without comparing strings. The index
// plays no part.
bool WT_URL_Item::operator==(const WT_URL_Item& other) const {
    return m_texts == other.m_texts || (address() == other.address() && friendly_name() == other.friendly_name());
}

WT_URL_List& WT_URL_List::operator=(const WT_URL_List& other) {
    // Assigning a list to itself must not lose the marks of what was written, which are part of
    // the lookup.
    if (this == &other) return *this;
    m_lookup.reset();
    m_items = other.m_items;
    return *this;
}

void WT_URL_List::remove_all() {
    m_lookup.reset();
    m_items.clear();
}

WT_URL_List::Lookup& WT_URL_List::lookup() const {
    if (!m_lookup) m_lookup = std::make_unique<Lookup>();
    for (size_t& position = m_lookup->indexes_covered; position < count(); ++position) {
        // The first item with an index keeps it; a later one with the same index does not displace
        // it.
        m_lookup->by_index.try_emplace(m_items[position].index(), position);
    }
    return *m_lookup;
}

const WT_URL_Item* WT_URL_List::find_index(int32_t index) const {
    const auto& by_index = lookup().by_index;
    const auto found = by_index.find(index);
    return found == by_index.end() ? nullptr : &m_items[found->second.position];
}

int32_t WT_URL_List::index_from_url(const WT_URL_Item& item) const {
    auto& by_texts = lookup().by_texts;
    // Texts are hashed only when someone asks by link, and each position once. Given index 3 for
    // link A and again for link B, B is left out and the answer for it is -1.
    for (size_t& position = m_lookup->texts_covered; position < count(); ++position) {
        const WT_URL_Item& held = m_items[position];
        // An item whose index is missing, or names an earlier link, cannot be referred to.
        if (held.index() >= 0 && *find_index(held.index()) == held) by_texts.try_emplace(held, held.index());
    }
    const auto found = by_texts.find(item);
    return found == by_texts.end() ? -1 : found->second;
}

int32_t WT_URL_List::register_url(const WT_URL_Item& item) {
    if (const int32_t index = index_from_url(item); index >= 0) return index;
    int32_t& index = lookup().next_free;
    // Starts at the count, since lower indexes are likely taken, and never goes back. With indexes
    // 0 and 2 in use and `next_free` not above 2, the search starts at 2 and settles on 3.
    index = std::max(index, static_cast<int32_t>(count()));
    while (find_index(index)) ++index;
    add_url(item.with_index(index));
    return index;
}

bool WT_URL_List::index_exists(int32_t index) const { return find_index(index) && lookup().by_index.at(index).emitted; }

void WT_URL_List::set_emitted(int32_t index) {
    if (find_index(index)) lookup().by_index.at(index).emitted = true;
}

// The maps are rebuilt from the items at the next lookup, but with no index marked as written, so
// definitions go out in full again.
void WT_URL_List::forget_written() { m_lookup.reset(); }

WT_Result WT_URL_List::serialize(WT_File& file) const {
    if (is_empty()) return WT_Result::Success;
    // Such streams have room for one address, so the other links and the friendly name are left
    // out.
    if (file.options.target_version < first_version_with_indexes) return m_items[0].address().serialize(file);
    // By position, because this list may be the register that grows.
    for (size_t position = 0, end = count(); position < end; ++position) {
        if (position > 0) WT_TRY(file.write(' '));
        // The end was fixed before the loop, so links that this call registers in the same list
        // are not written as well.
        WT_TRY(write_link(file, m_items[position]));
    }
    return WT_Result::Success;
}

void WT_Links::add_url(const WT_URL_Item& item, WT_File& file) {
    set_incarnation(file);
    // Registered at once, so that the item already has the index under which it will be written.
    m_links.add_url(item.with_index(file.wanted_rendition().url_list().register_url(item)));
}

void WT_Links::set_incarnation(WT_File& file) { m_incarnation = file.new_incarnation(); }

WT_Result WT_Links::read_links(const WT_Opcode& opcode, WT_File& file, int32_t* attribute_id) {
    std::vector<Mention> mentions;
    WT_Counted_String lone_address;
    // Indexes and definitions may follow one another in any number, but a lone address ends the
    // loop, and the rest of the opcode is skipped.
    for (uint8_t next = 0;;) {
        WT_TRY(file.peek_past_blanks(next));
        if (next == ')') break;
        if (next == '<' && attribute_id) {
            WT_TRY(read_ascii(file, '<', *attribute_id, '>'));
        } else if (next == '\'' || file.stream_version() < first_version_with_indexes) {
            WT_TRY(lone_address.read_operands(file));
            break;
        } else {
            WT_TRY(read_mention(file, next == '(', mentions.emplace_back()));
        }
    }
    WT_TRY(opcode.skip_past_matching_paren(file));

    // The old links are replaced only once the opcode has been read to its end. A failure before
    // this point leaves them and the register untouched.
    set_incarnation(file);
    m_links.remove_all();
    // Resolved in stream order, so a definition can serve an index that follows it in the same
    // opcode.
    for (const Mention& mention : mentions) WT_TRY(resolve(mention, file, m_links));
    if (!lone_address.empty()) m_links.add_url({0, lone_address});
    return WT_Result::Success;
}

WT_Result WT_Links::write_links(WT_File& file, std::string_view token, int32_t attribute_id) const {
    WT_TRY(preamble(file));
    WT_TRY(sync(file, WT_Rendition::Code_Page_Bit));
    WT_TRY(write_ascii(file, new_line, token));
    // A negative id means that there is none; `WT_URL` passes -1 for that reason.
    if (attribute_id >= 0) WT_TRY(write_ascii(file, " <", attribute_id, '>'));
    if (!m_links.is_empty()) WT_TRY(write_ascii(file, ' ', m_links));
    return file.write(')');
}

WT_Result WT_URL::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    enter_force(*this, file);
    return write_links(file, opcodes.tokens[0], -1);
}

void WT_Attribute_URL::clear() {
    m_links.remove_all();
    m_attribute_id = -1;
}

WT_Result WT_Attribute_URL::read(const WT_Opcode& opcode, WT_File& file) {
    // Reset first, because an opcode without an id in angle brackets would otherwise keep that of
    // an earlier read.
    m_attribute_id = -1;
    return read_links(opcode, file, &m_attribute_id);
}
