#pragma once

#include <memory>

namespace DWFPackaging {

// Makes the objects that stand for elements of the packaging documents.
class OPCXMLElementBuilder {
public:
    template <class Element>
    std::unique_ptr<Element> build(const char** attributes) const {
        auto element = std::make_unique<Element>();
        element->parseAttributeList(attributes);
        return element;
    }
};

}  // namespace DWFPackaging
