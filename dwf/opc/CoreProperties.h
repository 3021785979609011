/*
 * Holds document properties as text, and is both a part that can write itself and a reader that
 * stores what it is given. The named setters and getters pass a fixed name to setProperty() and
 * getProperty(), so the rules of those two apply to them as well. Values are kept in one map per
 * group, from which the group getters hand out copies.
 */
#pragma once

// "/CoreProperties.xml": the sixteen document properties of the packaging conventions. Parse into it to read one.
// A property keeps the FIRST value it is given; one that never got any is not written and reads as empty.

#include <array>
#include <map>
#include <utility>

#include "dwf/opc/Part.h"
#include "dwf/opc/reader/CorePropertiesReader.h"

namespace DWFPackaging {

class OPCCoreProperties : public OPCXMLPart, public OPCCorePropertiesReader {
public:
    // Pairs of element name and text, ordered by name. Null for an empty group.
    using Properties = DWFCore::IteratorPtr<std::pair<Text, Text>>;

    // The path ends in "/" already, so uri() joins the two without adding another.
    OPCCoreProperties() : OPCXMLPart(u"CoreProperties.xml", u"/") {}

    // By the names in OPCXML::CoreProperty. Other names are ignored.
    void setProperty(std::string_view name, const Text& text);
    // An empty result does not tell an unknown name from a property that is unset or was set to
    // empty text.
    Text getProperty(std::string_view name) const;

    // After setKeywords(u"a"), a call with u"b" changes nothing. Empty text counts as a first
    // value too: it blocks later ones and is written as an empty element. Nothing here removes a
    // value, so changing one takes a new object.
    void setKeywords(const Text& text) { setProperty(OPCXML::CoreProperty::keywords, text); }
    // This is a property of the document; it does not touch the tables of OPCContentTypes.
    void setContentType(const Text& text) { setProperty(OPCXML::CoreProperty::contentType, text); }
    void setCategory(const Text& text) { setProperty(OPCXML::CoreProperty::category, text); }
    void setVersion(const Text& text) { setProperty(OPCXML::CoreProperty::version, text); }
    void setRevision(const Text& text) { setProperty(OPCXML::CoreProperty::revision, text); }
    void setLastModifiedBy(const Text& text) { setProperty(OPCXML::CoreProperty::lastModifiedBy, text); }
    // The text is stored as it comes, without a check that it is a date.
    void setLastPrinted(const Text& text) { setProperty(OPCXML::CoreProperty::lastPrinted, text); }
    void setContentStatus(const Text& text) { setProperty(OPCXML::CoreProperty::contentStatus, text); }
    void setCreator(const Text& text) { setProperty(OPCXML::CoreProperty::creator, text); }
    void setIdentifier(const Text& text) { setProperty(OPCXML::CoreProperty::identifier, text); }
    void setTitle(const Text& text) { setProperty(OPCXML::CoreProperty::title, text); }
    void setSubject(const Text& text) { setProperty(OPCXML::CoreProperty::subject, text); }
    void setDescription(const Text& text) { setProperty(OPCXML::CoreProperty::description, text); }
    void setLanguage(const Text& text) { setProperty(OPCXML::CoreProperty::language, text); }
    // Unlike the form with three numbers, this one does not check or reformat the text.
    void setCreated(const Text& text) { setProperty(OPCXML::CoreProperty::created, text); }
    void setModified(const Text& text) { setProperty(OPCXML::CoreProperty::modified, text); }
    // A day that no year has is a DWFInvalidArgumentException.
    void setCreated(int year, int month, int day) { setCreated(_getDateString(year, month, day)); }
    // The date is checked before anything is stored, so an exception leaves the property as it
    // was.
    void setModified(int year, int month, int day) { setModified(_getDateString(year, month, day)); }

    Text getKeywords() const { return getProperty(OPCXML::CoreProperty::keywords); }
    Text getContentType() const { return getProperty(OPCXML::CoreProperty::contentType); }
    Text getCategory() const { return getProperty(OPCXML::CoreProperty::category); }
    Text getVersion() const { return getProperty(OPCXML::CoreProperty::version); }
    Text getRevision() const { return getProperty(OPCXML::CoreProperty::revision); }
    Text getLastModifiedBy() const { return getProperty(OPCXML::CoreProperty::lastModifiedBy); }
    Text getLastPrinted() const { return getProperty(OPCXML::CoreProperty::lastPrinted); }
    Text getContentStatus() const { return getProperty(OPCXML::CoreProperty::contentStatus); }
    Text getCreator() const { return getProperty(OPCXML::CoreProperty::creator); }
    Text getIdentifier() const { return getProperty(OPCXML::CoreProperty::identifier); }
    Text getTitle() const { return getProperty(OPCXML::CoreProperty::title); }
    Text getSubject() const { return getProperty(OPCXML::CoreProperty::subject); }
    Text getDescription() const { return getProperty(OPCXML::CoreProperty::description); }
    Text getLanguage() const { return getProperty(OPCXML::CoreProperty::language); }
    Text getCreated() const { return getProperty(OPCXML::CoreProperty::created); }
    Text getModified() const { return getProperty(OPCXML::CoreProperty::modified); }

    // Test the result for null before iterating. Each call copies the group, so properties set
    // afterwards do not show in it.
    Properties getCoreGroupProperties() const { return propertiesOf(eCoreGroup); }
    Properties getDublinCoreProperties() const { return propertiesOf(eDublinCore); }
    Properties getDublinCoreTermsProperties() const { return propertiesOf(eDublinCoreTerms); }

    // Runs each time the part's stream is asked for, so a property set later appears in the next
    // stream but not in an earlier one.
    void serializeXML(DWFCore::DWFXMLSerializer& serializer) override;

private:
    // The time is always midnight, and no time zone is given.
    static Text _getDateString(int year, int month, int day);

    Text provide(std::string_view name, const Text& text) override;
    Properties propertiesOf(Group group) const;

    // Indexed by Group. The keys do not own their characters, so they must come from text that
    // outlives the map, as the names in the property table do.
    std::array<std::map<std::string_view, Text>, eGroupCount> m_groups;
};

}  // namespace DWFPackaging
