/*
 * Collects the text of each core property and offers it to a subclass at two levels. The end tag
 * leads to the operation of the single property, which by default goes on to provide(), and that
 * returns the text unchanged. A subclass that overrides a single operation therefore cuts
 * provide() off for that property, unless it calls it itself. The callbacks share one text buffer,
 * so an object can serve only one document at a time.
 */
#pragma once

// Reads the core properties part. A subclass overrides the operations of single properties, or provide() for all.
// Elements are recognised behind any prefix.

#include <string>
#include <string_view>

#include "dwf/opc/XML.h"
#include "dwfcore/String.h"
#include "dwfcore/XMLParser.h"

namespace DWFPackaging {

class OPCCorePropertiesReader : public DWFCore::DWFXMLCallback {
public:
    using Text = DWFCore::DWFString;

    // The values are bits: eProvideAll contains 0x02 and so passes the test for
    // eProvideProperties.
    enum ProviderFlags : unsigned { eProvideNone = 0, eProvideProperties = 0x02, eProvideAll = 0xFF };
    // The namespaces that the properties come from, in the order in which they are written.
    enum Group { eCoreGroup, eDublinCore, eDublinCoreTerms, eGroupCount };

    explicit OPCCorePropertiesReader(unsigned flags = eProvideAll) : m_flags(flags) {}

    // The name that is passed on has no prefix: the text of a cp:keywords element arrives as
    // provide("keywords", text).
    virtual Text provideKeywords(const Text& text) { return provide(OPCXML::CoreProperty::keywords, text); }
    virtual Text provideContentType(const Text& text) { return provide(OPCXML::CoreProperty::contentType, text); }
    virtual Text provideCategory(const Text& text) { return provide(OPCXML::CoreProperty::category, text); }
    virtual Text provideVersion(const Text& text) { return provide(OPCXML::CoreProperty::version, text); }
    virtual Text provideRevision(const Text& text) { return provide(OPCXML::CoreProperty::revision, text); }
    virtual Text provideLastModifiedBy(const Text& text) { return provide(OPCXML::CoreProperty::lastModifiedBy, text); }
    virtual Text provideLastPrinted(const Text& text) { return provide(OPCXML::CoreProperty::lastPrinted, text); }
    virtual Text provideContentStatus(const Text& text) { return provide(OPCXML::CoreProperty::contentStatus, text); }
    virtual Text provideCreator(const Text& text) { return provide(OPCXML::CoreProperty::creator, text); }
    virtual Text provideIdentifier(const Text& text) { return provide(OPCXML::CoreProperty::identifier, text); }
    virtual Text provideTitle(const Text& text) { return provide(OPCXML::CoreProperty::title, text); }
    virtual Text provideSubject(const Text& text) { return provide(OPCXML::CoreProperty::subject, text); }
    virtual Text provideDescription(const Text& text) { return provide(OPCXML::CoreProperty::description, text); }
    virtual Text provideLanguage(const Text& text) { return provide(OPCXML::CoreProperty::language, text); }
    virtual Text provideCreated(const Text& text) { return provide(OPCXML::CoreProperty::created, text); }
    virtual Text provideModified(const Text& text) { return provide(OPCXML::CoreProperty::modified, text); }

    // The attributes are ignored, among them the xsi:type of the dates, so a date is delivered as
    // plain text.
    void notifyStartElement(const char* name, const char** attributes) override;
    // Properties are provided at their end tag, in document order. An element that occurs twice is
    // provided twice; nothing is merged here.
    void notifyEndElement(const char* name) override;
    // Exactly `length` bytes are taken, so the characters need no terminating zero.
    void notifyCharacterData(const char* characters, int length) override;

protected:
    // One row of the table that links an element name to its namespace group and its operation.
    struct Property {
        // A view without a copy, so it must refer to text that lasts, as the constants in XML.h
        // do.
        std::string_view name;
        Group group;
        Text (OPCCorePropertiesReader::*provide)(const Text&);
    };

    // Null unless `name` is one of the sixteen.
    static const Property* FindProperty(std::string_view name);

    // The text that comes from the parser is a temporary of notifyEndElement(), so an override
    // that wants to keep it must copy it.
    virtual Text provide(std::string_view /*name*/, const Text& text) { return text; }

private:
    // Cuts the prefix off and then looks the name up. The prefix is not checked against its
    // namespace, so x:title counts as title.
    static const Property* FindElement(std::string_view qualifiedName);

    unsigned m_flags;
    // Holds the bytes as the parser delivers them. They become a DWFString only when the element
    // ends, so a character is not converted in halves.
    std::string m_text;
};

}  // namespace DWFPackaging
