/*
 * Makes resources with the signature role and XML MIME type, whose own XML is written only under
 * eDescriptor.
 */
#include "dwf/package/DocumentResources.h"

#include "dwfcore/MIME.h"

namespace DWFPackaging {

DWFSignatureResource::DWFSignatureResource() : DWFResource({}, DWFXML::Role::Signature, DWFMIME::kXML) {}

void DWFSignatureResource::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (flags & eDescriptor) DWFResource::serializeXML(serializer, flags);
}

}  // namespace DWFPackaging
