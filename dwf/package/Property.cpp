/*
 * Stores a property as five pointers to pooled strings plus further attributes grouped by prefix,
 * all reached through m_content.access(). The archive at the top turns that content into a byte
 * image and back, and its two halves must agree on the layout step by step. Parsing sorts
 * attributes into the five fields or the further ones; writing puts out the fields, then the
 * further attributes, then declarations for prefixes that still lack one.
 */
#include "dwf/package/Property.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstring>
#include <set>

#include "dwfcore/Attributes.h"
#include "dwfcore/StringPool.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;
using Content = DWFProperty::tPropertyContent;

// Ties an attribute name to the member that holds its text. Saving, loading, parsing and writing
// all run over the one table of these, so its order also fixes the order of the pointers in an
// image.
struct Field {
    std::string_view attribute;
    const DWFString* Content::*text;
};

// In the order in which they are written.
constexpr std::array<Field, 5> kFields = {{{Attribute::name, &Content::name},
                                           {Attribute::value, &Content::value},
                                           {Attribute::category, &Content::category},
                                           {Attribute::type, &Content::type},
                                           {Attribute::units, &Content::units}}};

// The prefix of the attributes that declare prefixes.
constexpr std::u16string_view kDeclarations = u"xmlns";

// Whether no document may declare the prefix.
bool isPredefined(const DWFString& prefix) { return prefix == kDeclarations || prefix == std::u16string_view(u"xml"); }

// An image stores this pointer, not the text. It can therefore be loaded only in the same process,
// and only while the pool keeps the string where it is.
const DWFString* pooled(const DWFString& text) { return DWFStringPool::Instance().insert(text); }

// The prefix, without its colon, and the rest.
std::pair<std::string_view, std::string_view> splitName(std::string_view name) {
    // Splits at the first colon: "a:b:c" gives "a" and "b:c", ":x" gives an empty prefix, and a
    // bare "x" gets the prefix "unknown".
    const size_t colon = name.find(':');
    if (colon == name.npos) return {"unknown", name};
    return {name.substr(0, colon), name.substr(colon + 1)};
}

class ImageWriter {
public:
    template <class Word>
    void word(Word value) {
        append(&value, sizeof value);
    }
    void text(const DWFString& text) {
        word(text.chars());
        append(text.c_str(), text.bytes());
    }

    std::vector<uint8_t> image;

private:
    void append(const void* bytes, size_t count) {
        // Grows first and asks for data() afterwards, because growing may move the buffer.
        image.resize(image.size() + count);
        std::memcpy(image.data() + image.size() - count, bytes, count);
    }
};

class ImageReader {
public:
    explicit ImageReader(std::span<const uint8_t> image) : m_rest(image) {}

    template <class Word>
    Word word() {
        Word value;
        // Copied rather than cast, since a word may be unaligned: a text of three characters takes
        // up six bytes.
        std::memcpy(&value, take(1, sizeof value), sizeof value);
        return value;
    }
    DWFString text() {
        const size_t chars = word<size_t>();
        // Taken before the string is allocated, so that an absurd length is refused without asking
        // for the memory.
        const uint8_t* const bytes = take(chars, sizeof(char16_t));
        std::u16string text(chars, 0);
        std::memcpy(text.data(), bytes, chars * sizeof(char16_t));
        return text;
    }

private:
    const uint8_t* take(size_t count, size_t size) {
        // Dividing avoids an overflow. With 10 bytes left and a size of 2, counts up to 5 pass;
        // multiplying instead would let a 64-bit count of 2^63 wrap around to 0 and pass as well.
        if (count > m_rest.size() / size)
            throw DWFUnexpectedException(u"The Adapter returned invalid data, data source may be damaged",
                                         "DWFPackaging::DWFProperty::tPropertyArchive::load");
        return std::exchange(m_rest, m_rest.subspan(count * size)).data();
    }

    std::span<const uint8_t> m_rest;
};

}  // namespace

// The layout is the five pointers, the number of prefixes, and for each prefix its text, the
// number of its pairs and the pairs. Without further attributes that makes 5 * 8 + 8 = 48 bytes on
// a 64-bit platform.
std::vector<uint8_t> DWFProperty::tPropertyArchive::save(const tPropertyContent& content) {
    ImageWriter writer;
    for (const Field& field : kFields) writer.word(content.*field.text);
    writer.word(content.attributes.size());
    for (const auto& [prefix, pairs] : content.attributes) {
        writer.text(prefix);
        writer.word(pairs.size());
        for (const auto& [name, value] : pairs) {
            writer.text(name);
            writer.text(value);
        }
    }
    // The image is a member of a local object, so without std::move the return would copy it.
    return std::move(writer.image);
}

void DWFProperty::tPropertyArchive::load(tPropertyContent& content, const std::vector<uint8_t>& image) {
    ImageReader reader(image);
    for (const Field& field : kFields) content.*field.text = reader.word<const DWFString*>();
    for (size_t prefixes = reader.word<size_t>(); prefixes > 0; --prefixes) {
        auto& pairs = content.attributes[reader.text()];
        for (size_t count = reader.word<size_t>(); count > 0; --count) {
            // Read in a statement of its own, because the order in which arguments are evaluated
            // is unspecified and name and value could be swapped.
            DWFString name = reader.text();
            pairs.emplace_back(std::move(name), reader.text());
        }
    }
}

// The initializers follow the members of the content, where the value comes after the units, and
// not the order of the parameters.
DWFProperty::DWFProperty(const DWFString& name, const DWFString& value, const DWFString& category,
                         const DWFString& type, const DWFString& units)
    : m_content(Content{pooled(name), pooled(category), pooled(type), pooled(units), pooled(value), {}}) {}

DWFProperty::~DWFProperty() { _notifyDelete(); }

// The reference leads to the pooled string and not into the content, so it does not depend on the
// access object that ends with this call.
const DWFString& DWFProperty::name() const { return *m_content.access()->name; }
const DWFString& DWFProperty::category() const { return *m_content.access()->category; }
const DWFString& DWFProperty::type() const { return *m_content.access()->type; }
const DWFString& DWFProperty::units() const { return *m_content.access()->units; }
const DWFString& DWFProperty::value() const { return *m_content.access()->value; }

// The setters replace the pointer and leave the pooled string alone, as other properties may share
// it.
void DWFProperty::setName(const DWFString& name) { m_content.access()->name = pooled(name); }
void DWFProperty::setCategory(const DWFString& category) { m_content.access()->category = pooled(category); }
void DWFProperty::setType(const DWFString& type) { m_content.access()->type = pooled(type); }
void DWFProperty::setUnits(const DWFString& units) { m_content.access()->units = pooled(units); }
void DWFProperty::setValue(const DWFString& value) { m_content.access()->value = pooled(value); }

void DWFProperty::addXMLAttribute(const DWFXMLNamespace& xmlNamespace, const DWFString& name, const DWFString& value) {
    if (name.empty() || value.empty())
        throw DWFInvalidArgumentException(u"Attribute name and value parameters must be provided.");
    const auto content = m_content.access();
    content->attributes[xmlNamespace.prefix()].emplace_back(name, value);
    if (isPredefined(xmlNamespace.prefix())) return;
    // A declaration is stored like an attribute, with the prefix as its name and the namespace as
    // its value. Several attributes from one namespace share a single entry.
    auto& declarations = content->attributes[kDeclarations];
    const std::pair declaration(xmlNamespace.prefix(), xmlNamespace.xmlns());
    if (std::ranges::find(declarations, declaration) == declarations.end()) declarations.push_back(declaration);
}

DWFProperty::tAttributeMap DWFProperty::attributes() const { return m_content.access()->attributes; }

DWFProperty::tAttributeMap& DWFProperty::attributes() {
    // The caller gets a reference into the content, so the access must outlast this call. It is
    // kept in m_pin, and later calls use it again.
    if (!m_pin.access) m_pin.access.reset(new auto(m_content.access()));
    return (*m_pin.access)->attributes;
}

void DWFProperty::parseAttributeList(const char** list) {
    const Attributes attributes(list, kCommonPrefixes);
    const auto content = m_content.access();
    std::bitset<kFields.size()> taken;
    // "x" and "dwf:x" both end as "unknown:x", and no parser would read an element that has it twice.
    std::set<std::pair<std::string_view, std::string_view>> further;

    attributes.forEach([&](std::string_view name, const char* value) {
        // A name that is not in the table gives 5, the size of kFields. Only the first attribute
        // for a field fills it; a second one falls through and is kept as a further attribute with
        // the prefix "unknown".
        const size_t field = std::ranges::find(kFields, name, &Field::attribute) - kFields.begin();
        if (field < kFields.size() && !taken[field]) {
            taken.set(field);
            (*content).*kFields[field].text = pooled(value);
            return;
        }
        const auto [prefix, localName] = splitName(name);
        if (!prefix.empty() && !localName.empty() && *value && further.emplace(prefix, localName).second)
            content->attributes[prefix].emplace_back(localName, value);
    });
}

void DWFProperty::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    DWFString elementPrefix = propertyPrefix(flags);
    if (elementPrefix.empty() && (flags & eManifest)) elementPrefix = Prefix::dwf;

    const auto content = std::as_const(m_content).access();
    serializer.startElement(Element::Property, elementPrefix);
    for (const Field& field : kFields) serializer.addAttribute(field.attribute, *((*content).*field.text));

    // What the document declares already needs no declaration here, and the prefix of the element must not get another.
    const auto isDeclared = [&](const DWFString& prefix, const DWFString& xmlns) {
        const std::string* const declared = serializer.namespaceOf(prefix.utf8());
        return (declared && *declared == xmlns.utf8()) || prefix + u":" == elementPrefix;
    };
    for (const auto& [prefix, pairs] : content->attributes) {
        std::set<std::u16string_view> written;  // no parser would read an element that has a name twice
        for (const auto& [name, value] : pairs)
            if (written.insert(name.view()).second && !(prefix == kDeclarations && isDeclared(name, value)))
                serializer.addAttribute(name, value, prefix + u":");
    }
    // Comes after the stored declarations have been written. A prefix that still has no namespace
    // gets its own name as one, so "unknown" is declared as "unknown"; without this the prefix
    // would be unbound in the document.
    for (const auto& [prefix, pairs] : content->attributes)
        if (!pairs.empty() && !isPredefined(prefix) && !serializer.namespaceOf(prefix.utf8()))
            serializer.addAttribute(prefix, prefix, Prefix::xmlns);
    serializer.endElement();
}

}  // namespace DWFPackaging
