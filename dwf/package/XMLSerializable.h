#pragma once

// The writing side of package elements. One object appears in several documents, and the flags say in which.

#include <span>

#include "dwf/package/XML.h"
#include "dwfcore/XMLSerializer.h"

namespace DWFPackaging {

using namespace DWFCore;

class DWFXMLSerializable : public DWFXMLSerializableBase {
public:
    enum Flags : unsigned {
        // The kind of section, which chooses the prefix.
        eEPlot = 0x1,
        eEModel = 0x2,
        eGlobal = 0x4,
        eData = 0x8,
        eSignatures = 0x10,
        // The document.
        eManifest = 0x100,
        ePresentations = 0x200,
        eDescriptor = 0x400,
        eContent = 0x1000,
        eSectionContent = 0x2000,
        // The caller has opened the element and will close it.
        eElementOpen = 0x10000,
    };

    using DWFXMLSerializableBase::DWFXMLSerializableBase;

    // The prefix of the section kind in the flags, else the object's own, else "dwf:".
    DWFString namespaceXML(unsigned flags) const override;

    // The prefix of property elements: namespaceXML() in descriptors and content documents, elsewhere none.
    DWFString propertyPrefix(unsigned flags) const;
    // For elements that take a prefix only in descriptors.
    DWFString descriptorPrefix(unsigned flags) const { return flags & eDescriptor ? namespaceXML(flags) : DWFString(); }
};

// Writes the numbers as one attribute, unless all of them are 0.
void addUnlessZero(DWFXMLSerializer& serializer, const char* name, std::span<const double> numbers);

// Appends an id to the value of an attribute that lists ids with blanks between them. An id with a blank of its own
// would be read as two, and is a DWFUnexpectedException.
void appendToIdList(DWFString& list, const DWFString& id);

// A namespace from outside the format.
class DWFXMLNamespace : public DWFXMLNamespaceBase {
public:
    // DWFInvalidArgumentException for an empty text or one of the format's own prefixes, written with its colon.
    DWFXMLNamespace(const DWFString& prefix, const DWFString& xmlns);
};

}  // namespace DWFPackaging
