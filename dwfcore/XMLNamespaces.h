#pragma once

// The namespace prefixes that the open elements of one document declare. Not thread-safe.
//
// Readers know a name by its text, "dwf:Section", and not by its namespace. A document may choose other prefixes for
// the same namespaces, so its names are given usual ones before a reader hears them.

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace DWFCore {

class XMLNamespaces {
public:
    struct Declaration {
        size_t bytesTaken() const;

        std::string attribute;
        std::string xmlns;
        size_t depth;             // of the declaring element
        const char* usualPrefix;  // null where names keep theirs
    };

    void openElement() { ++m_depth; }
    // Ends the declarations of the element that was opened last.
    void closeElement();
    static bool isDeclaration(std::string_view attribute) { return attribute.starts_with("xmlns:"); }
    // Takes an attribute of that element, if it is a declaration.
    void note(std::string_view attribute, std::string_view value);
    // How many elements are open.
    size_t depth() const { return m_depth; }
    // The declaration that a prefix has now, which is given without its colon. Null when it has none.
    const Declaration* find(std::string_view prefix) const;
    // The same for the prefix of a name.
    const Declaration* declarationOf(std::string_view name) const;
    // The memory that the declarations take.
    size_t bytesTaken() const { return m_bytesTaken; }

    // Each result lasts until the next call. Attributes are a parser's list.
    const char* withUsualPrefix(const char* name);
    const char** withUsualPrefixes(const char** attributes);
    // Adds the declarations from further up without which the attributes mean nothing in another document.
    const char** withDeclarations(const char** attributes);

private:
    using ByPrefix = std::map<std::string, std::vector<Declaration>, std::less<>>;  // the innermost last

    ByPrefix m_byPrefix;
    std::vector<ByPrefix::iterator> m_order;
    size_t m_depth = 0;
    size_t m_unusual = 0;
    size_t m_bytesTaken = 0;

    std::string m_name;
    std::deque<std::string> m_attributeNames;
    std::vector<const char*> m_renamed;
    std::vector<const char*> m_extended;
};

}  // namespace DWFCore
