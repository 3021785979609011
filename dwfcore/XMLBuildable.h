#pragma once

// The reading side of the classes that stand for XML elements.

#include <cstdint>
#include <iterator>
#include <string_view>
#include <vector>

#include "dwfcore/String.h"

namespace DWFCore {

// The text of an attribute that names other elements, which may come later in the document.
struct tUnresolved {
    uint32_t kind = 0;  // chosen by the element's class
    DWFString references;
};
using tUnresolvedList = std::vector<tUnresolved>;

// `attributes` is the parser's list: name, value, name, value ... in UTF-8, ended by a null pointer.
class DWFXMLBuildable {
public:
    virtual ~DWFXMLBuildable() = default;

    virtual void parseAttributeList(const char** attributes) = 0;
    // For elements that refer to others: appends those references to the list.
    virtual void parseAttributeList(const char** /*attributes*/, tUnresolvedList&) {}
};

// The parser's list as a range: for (auto [name, value] : XMLAttributes(attributes)). A null list is empty.
class XMLAttributes {
public:
    struct Attribute {
        std::string_view name;
        const char* value;
    };

    explicit XMLAttributes(const char* const* list) : m_list(list) {}

    // The value of the attribute with exactly this name, or null.
    const char* find(std::string_view name) const {
        for (const Attribute attribute : *this)
            if (attribute.name == name) return attribute.value;
        return nullptr;
    }

    XMLAttributes begin() const { return *this; }
    std::default_sentinel_t end() const { return {}; }
    Attribute operator*() const { return {m_list[0], m_list[1]}; }
    void operator++() { m_list += 2; }
    bool operator==(std::default_sentinel_t) const { return !m_list || !*m_list; }

private:
    const char* const* m_list;
};

}  // namespace DWFCore
