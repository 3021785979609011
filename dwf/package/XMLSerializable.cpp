/*
 * Chooses the prefixes that elements are written with and checks what goes into attributes and
 * namespaces; propertyPrefix() asks the virtual namespaceXML(), so an override of that changes
 * both.
 */
#include "dwf/package/XMLSerializable.h"

#include <algorithm>

namespace DWFPackaging {

using namespace DWFXML;

DWFString DWFXMLSerializable::namespaceXML(unsigned flags) const {
    // The first flag that matches wins: eEPlot | eEModel gives the ePlot prefix. eGlobal has no
    // test, so alone it ends at the default.
    if (flags & eEPlot) return Prefix::ePlot;
    if (flags & eEModel) return Prefix::eModel;
    if (flags & eData) return Prefix::Data;
    if (flags & eSignatures) return Prefix::Signatures;
    return defaultNamespace().empty() ? Prefix::dwf : defaultNamespace();
}

DWFString DWFXMLSerializable::propertyPrefix(unsigned flags) const {
    return flags & (eDescriptor | eContent | eSectionContent) ? namespaceXML(flags) : DWFString();
}

void addUnlessZero(DWFXMLSerializer& serializer, const char* name, std::span<const double> numbers) {
    if (std::ranges::any_of(numbers, [](double number) { return number != 0; }))
        serializer.addAttribute(name, numbers.data(), numbers.size());
}

void appendToIdList(DWFString& list, const DWFString& id) {
    // An index of 0 counts too, so a leading blank is refused. The list is still unchanged when
    // this throws.
    if (id.findFirst(u' ') >= 0)
        throw DWFUnexpectedException(u"An id that others refer to cannot have a blank in it [" + id + u"]");
    list.append(id).append(u' ');
}

DWFXMLNamespace::DWFXMLNamespace(const DWFString& prefix, const DWFString& xmlns) : DWFXMLNamespaceBase(prefix, xmlns) {
    for (const char* known : {Prefix::dwf, Prefix::ePlot, Prefix::eModel, Prefix::Data, Prefix::eCommon})
        if (prefix == DWFString(known))
            throw DWFInvalidArgumentException(u"Cannot provide a known DWF namespace to this method.");
}

}  // namespace DWFPackaging
