/*
 * Turns the events of an XML parse into finished elements, going by depth: 0 is the root, 1 a
 * section, 2 an element in it. DWFContentReader picks a row of its section table at depth 1 and
 * uses it for what is inside. From there m_open is a stack of elements under construction: a start
 * pushes, the matching end pops and provides, and the element below on the stack is the owner.
 * DWFContentResourceReader needs no stack, since it builds a single instance at a time.
 */
#include "dwf/package/content/ContentReader.h"

#include <algorithm>

#include "dwf/package/limits.h"
#include "dwf/package/reader/Cost.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

template <class Derived>
std::unique_ptr<Derived> takeAs(std::unique_ptr<DWFPropertySet>& set) {
    return std::unique_ptr<Derived>(static_cast<Derived*>(set.release()));
}

}  // namespace

// One row per kind of section. `open` and `provide` must name the same kind, because close() casts
// the set without a check.
struct DWFContentReader::Section {
    std::string_view name;
    std::string_view element;
    unsigned flag;
    void (DWFContentReader::*open)(const char** attributes);
    void (DWFContentReader::*provide)(OpenElement&);
    void (DWFContentReader::*notifyEnd)();
};

DWFContentReader::DWFContentReader(unsigned providerFlags) : DWFXMLReader(kManifestPrefixes), m_flags(providerFlags) {}

template <auto Build>
void DWFContentReader::open(const char** attributes) {
    OpenElement element{depth(), nullptr, {}};
    element.set = (elementBuilder().*Build)(attributes, element.unresolved);
    m_open.push_back(std::move(element));
}

template <class Kind, auto Provide>
void DWFContentReader::close(OpenElement& element) {
    _provideBuilt(Provide, takeAs<Kind>(element.set), element.unresolved);
}

void DWFContentReader::onStartElement(std::string_view name, const char** attributes) {
    // Charged before anything is built for the element, and also for a section that is then
    // skipped.
    budgetShare().spend(costOfElement(name, attributes));
    if (depth() == 0) return startRoot(name, attributes);
    if (depth() == 1) return startSection(name);
    if (depth() > 2) return startNested(name, attributes);

    if (name != m_section->element)
        throw DWFUnexpectedException(u"The PropertyContainer stack and UnresolvedList stack should not be empty.");
    (this->*m_section->open)(attributes);
}

void DWFContentReader::startRoot(std::string_view name, const char** attributes) {
    // Set before the return, because startSection() needs it even when no version is wanted.
    m_isContent = name == Element::Content;
    if (!m_isContent || !(m_flags & eProvideVersion)) return;
    Attributes(attributes, prefixes()).forEach([&](std::string_view attribute, const char* value) {
        if (attribute == Attribute::version) _provide(&DWFContentReader::provideVersion, value);
    });
}

void DWFContentReader::startSection(std::string_view name) {
    using Builder = DWFXMLElementBuilder;
    using Reader = DWFContentReader;
    static constexpr Section kSections[] = {
        {Element::Classes, Element::Class, eProvideClasses, &Reader::open<&Builder::buildClass>,
         &Reader::close<DWFClass, &Reader::provideClass>, &Reader::notifyEndOfClasses},
        {Element::Features, Element::Feature, eProvideFeatures, &Reader::open<&Builder::buildFeature>,
         &Reader::close<DWFFeature, &Reader::provideFeature>, &Reader::notifyEndOfFeatures},
        {Element::Entities, Element::Entity, eProvideEntities, &Reader::open<&Builder::buildEntity>,
         &Reader::close<DWFEntity, &Reader::provideEntity>, &Reader::notifyEndOfEntities},
        {Element::Objects, Element::Object, eProvideObjects, &Reader::open<&Builder::buildObject>,
         &Reader::close<DWFObject, &Reader::provideObject>, &Reader::notifyEndOfObjects},
        {Element::Groups, Element::Group, eProvideGroups, &Reader::open<&Builder::buildGroup>,
         &Reader::close<DWFGroup, &Reader::provideGroup>, &Reader::notifyEndOfGroups},
        {Element::SharedProperties, Element::Properties, eProvideSharedProperties,
         &Reader::open<&Builder::buildPropertySet>, &Reader::close<DWFPropertySet, &Reader::provideSharedProperty>,
         nullptr},
    };

    const Section* const section = std::ranges::find(kSections, name, &Section::name);
    // Skipping leaves m_section as it was, so the other handlers count on getting no events from a
    // skipped section.
    if (m_isContent && section != std::end(kSections) && (m_flags & section->flag))
        m_section = section;
    else
        skipElement();
}

// A name that is not listed here opens nothing, and a Property inside it goes to the innermost
// open element.
void DWFContentReader::startNested(std::string_view name, const char** attributes) {
    if (name == Element::Property)
        m_open.back().set->addProperty(elementBuilder().buildProperty(attributes).release(), true);
    else if (name == Element::Properties)
        open<&DWFXMLElementBuilder::buildPropertySet>(attributes);
    else if (name == Element::Object && m_section->flag == eProvideObjects)
        open<&DWFXMLElementBuilder::buildObject>(attributes);
}

void DWFContentReader::onEndElement(std::string_view name) {
    if (depth() == 0) {
        notifyEndOfDocument();
        // Flags and filter last for one document. They are dropped after notifyEndOfDocument(), so
        // flags that are set during that call are lost.
        m_flags = eProvideAll;
        setFilter(nullptr);
    } else if (depth() == 1) {
        if (m_section->notifyEnd) (this->*m_section->notifyEnd)();
    } else if (m_open.back().depth == depth()) {
        // Ends of elements that opened nothing do not get here: with a Class at depth 2 and
        // Properties at 3, a Property at 4 finds no match. The element is popped before it is
        // provided, so that m_open.back() is then its owner, and an empty stack means that it
        // stood directly in the section.
        OpenElement element = std::move(m_open.back());
        m_open.pop_back();
        if (m_open.empty())
            (this->*m_section->provide)(element);
        else if (name == Element::Object)
            _provideChildObject(element);
        else
            _provideBuilt(&DWFContentReader::providePropertySet, std::move(element.set), m_open.back().set.get(),
                          element.unresolved);
    }
}

void DWFContentReader::_provideChildObject(OpenElement& child) {
    // An Object inside the Properties of another Object is opened like any child and only caught
    // here, at its end.
    auto* const parent = dynamic_cast<DWFObject*>(m_open.back().set.get());
    if (!parent) throw DWFUnexpectedException(u"The container at the top of the stack should be a DWFObject.");
    _provideBuilt(&DWFContentReader::provideChildObject, takeAs<DWFObject>(child.set), parent, child.unresolved);
}

// Deletes what a document that broke off left open. m_isContent needs no reset, since each root
// sets it.
void DWFContentReader::onReset() {
    m_section = nullptr;
    m_open.clear();
}

DWFContentResourceReader::DWFContentResourceReader(unsigned providerFlags)
    : DWFXMLReader(kManifestPrefixes), m_flags(providerFlags) {}

void DWFContentResourceReader::onStartElement(std::string_view name, const char** attributes) {
    budgetShare().spend(costOfElement(name, attributes, limits::kInstanceCost));
    if (depth() == 0) {
        const bool known = name == Element::SectionContent || name == Element::ContentResource;
        const char* const version = XMLAttributes(attributes).find(Attribute::version);
        if (known && version && (m_flags & eProvideVersion))
            _provide(&DWFContentResourceReader::provideVersion, version);
    } else if (depth() == 2 && name == Element::Instance) {
        m_instance = elementBuilder().buildInstance(attributes);
        // Kept until the end of the element, where the attributes are no longer at hand.
        m_renderableID = XMLAttributes(attributes).find(Attribute::renderableRef);
    }
}

void DWFContentResourceReader::onEndElement(std::string_view name) {
    if (depth() == 0) {
        m_flags = eProvideAll;
        // Makes the next document need an id of its own, so that its instances cannot go out under
        // this one.
        setResourceObjectID({});
    } else if (depth() == 1 && name == Element::Instances) {
        notifyEndOfInstances();
    } else if (depth() == 2 && m_instance) {
        _provideInstance();
    }
}

void DWFContentResourceReader::_provideInstance() {
    // Asked for each instance, so a document without instances needs no id.
    if (resourceObjectID().empty())
        throw DWFUnexpectedException(u"The object ID of the resource needs to be set on the reader before using it.");
    _provideBuilt(&DWFContentResourceReader::provideInstance, std::move(m_instance), m_renderableID,
                  resourceObjectID());
}

}  // namespace DWFPackaging
