/*
 * Sets up a package with its two standard parts, reads stored relationships into it and writes it
 * out. Replacing the core properties has to keep the part list, the relationship and the ownership
 * in step. serialize() checks every name before the first write, so a bad name leaves the writer
 * untouched.
 */
#include "dwf/opc/Package.h"

#include "dwfcore/MIME.h"

namespace DWFPackaging {

using namespace DWFCore;

OPCPackage::OPCPackage() {
    // The content types are a member of the package, so the list must not own them.
    addPart(&m_contentTypes, false);
    auto* properties = new OPCCoreProperties;
    DWFCore::adopt(properties, [&] { OPCPackage::setCoreProperties(properties, true); });
    // The name ends in ".xml", where a default would cover other XML parts as well. Names from
    // relationshipUri() all end in ".rels", so one default serves them.
    m_contentTypes.addOverride(coreProperties()->uri(), DWFMIME::kCoreProperties);
    m_contentTypes.addDefault(u"rels", DWFMIME::kRelationships);
}

void OPCPackage::setCoreProperties(OPCCoreProperties* part, bool own) {
    if (!part) throw DWFNullPointerException(u"A valid core properties part must be provided");

    // A former part that is not owned survives the change and would otherwise stay listed.
    if (part != coreProperties()) removePart(coreProperties(), false);
    m_coreProperties.succeed(part, own);
    // m_coreProperties already has the ownership; a second owner would delete the part twice.
    addPart(part, false);
}

void OPCPackage::readRelationships(OPCPhysicalLayerReader* reader) {
    if (!reader) throw DWFInvalidArgumentException(u"A valid physical layer reader must be provided");

    const auto stream = reader->read(OPCXML::kPackageRelationshipsPart);
    if (!stream) return;
    // The link to our own blank part would stand in front of the stored one and hide where that part really is.
    if (coreProperties()) deleteRelationshipsByTarget(coreProperties());
    DWFXMLParser(&relationshipContainer()).parseDocument(*stream);
}

void OPCPackage::checkPartNames() const {
    OPCPartNameSet names;
    // Claimed even when the package has no relationships, so that no part can take this name.
    names.claim(OPCXML::kPackageRelationshipsPart);
    for (const OPCPart* part : parts()) {
        names.claim(part->uri());
        if (part->relationshipCount() > 0) names.claim(part->relationshipUri());
    }
}

void OPCPackage::serialize(OPCPhysicalLayerWriter& writer) {
    checkPartNames();

    // The location is captured here so that the exception names serialize() and not the lambda.
    const auto write = [&, caller = std::source_location::current()](const DWFString& name, const auto& stream) {
        // A part without a stream stops the writing here, after earlier entries have gone to the
        // writer.
        if (!stream) throw DWFUnexpectedException(u"Error acquiring streams [" + name + u"]", caller);
        writer.write(name, stream.get());
    };
    if (relationshipCount() > 0) write(OPCXML::kPackageRelationshipsPart, getRelationshipsInputStream());
    for (OPCPart* part : parts()) {
        write(part->uri(), part->getInputStream());
        if (part->relationshipCount() > 0) write(part->relationshipUri(), part->getRelationshipsInputStream());
    }
}

}  // namespace DWFPackaging
