/*
 * Turns the parser's callbacks into one call for each core property. A start tag empties the text
 * buffer, character data is appended to it, and the end tag passes the whole text to the operation
 * that a table lists for that element. Elements that are not in the table have no operation to
 * call.
 */
#include "dwf/opc/reader/CorePropertiesReader.h"

#include <algorithm>
#include <utility>

#include "dwfcore/limits.h"

namespace DWFPackaging {

const OPCCorePropertiesReader::Property* OPCCorePropertiesReader::FindProperty(std::string_view name) {
    using Reader = OPCCorePropertiesReader;
    namespace Name = OPCXML::CoreProperty;
    // The pointers are to virtual members, so a call through them reaches a subclass's override. A
    // new property needs a name, an operation and a row here.
    static constexpr Property kProperties[] = {
        {Name::keywords, eCoreGroup, &Reader::provideKeywords},
        {Name::contentType, eCoreGroup, &Reader::provideContentType},
        {Name::category, eCoreGroup, &Reader::provideCategory},
        {Name::version, eCoreGroup, &Reader::provideVersion},
        {Name::revision, eCoreGroup, &Reader::provideRevision},
        {Name::lastModifiedBy, eCoreGroup, &Reader::provideLastModifiedBy},
        {Name::lastPrinted, eCoreGroup, &Reader::provideLastPrinted},
        {Name::contentStatus, eCoreGroup, &Reader::provideContentStatus},
        {Name::creator, eDublinCore, &Reader::provideCreator},
        {Name::identifier, eDublinCore, &Reader::provideIdentifier},
        {Name::title, eDublinCore, &Reader::provideTitle},
        {Name::subject, eDublinCore, &Reader::provideSubject},
        {Name::description, eDublinCore, &Reader::provideDescription},
        {Name::language, eDublinCore, &Reader::provideLanguage},
        {Name::created, eDublinCoreTerms, &Reader::provideCreated},
        {Name::modified, eDublinCoreTerms, &Reader::provideModified},
    };
    const Property* found = std::ranges::find(kProperties, name, &Property::name);
    return found == std::end(kProperties) ? nullptr : found;
}

const OPCCorePropertiesReader::Property* OPCCorePropertiesReader::FindElement(std::string_view qualifiedName) {
    // For "dc:title" the colon is at 2 and the rest from 3 is "title". Without a colon find()
    // gives npos, and npos + 1 wraps to 0, so the whole name is used.
    return FindProperty(qualifiedName.substr(qualifiedName.find(':') + 1));
}

void OPCCorePropertiesReader::notifyStartElement(const char* name, const char**) {
    // Drops what came before the element, such as the white space between two properties.
    if ((m_flags & eProvideProperties) && FindElement(name)) m_text.clear();
}

void OPCCorePropertiesReader::notifyEndElement(const char* name) {
    // The exchange leaves the buffer empty for the next element. An element without text provides
    // an empty one, and the value returned is not used.
    if (const Property* property = FindElement(name)) (this->*property->provide)(std::exchange(m_text, {}));
}

void OPCCorePropertiesReader::notifyCharacterData(const char* characters, int length) {
    // Paid before the text is kept, and for all character data, whichever element it stands in.
    // One text may arrive in several pieces, hence the append.
    budgetShare().spend(length * DWFCore::limits::kKeptTextCost);
    m_text.append(characters, length);
}

}  // namespace DWFPackaging
