/*
 * Joins a part's folder and name into its part name and supplies its bytes. A plain part lends out
 * the stream it was given, while an XML part serializes itself anew for each request. A missing
 * name is noticed only when uri() is called, on which relationshipUri() builds.
 */
#include "dwf/opc/Part.h"

#include "dwf/opc/PartName.h"
#include "dwf/opc/XMLStream.h"
#include "dwfcore/BufferStream.h"

namespace DWFPackaging {

using namespace DWFCore;

OPCPart::~OPCPart() { _notifyDelete(); }

void OPCPart::setName(const DWFString& name) {
    if (name.startsWith(u"/") || name.startsWith(u".."))
        throw DWFUnexpectedException(u"A part name cannot start with '/' or '..'");
    m_name = name;
}

DWFString OPCPart::uri() const {
    if (m_name.empty()) throw DWFUnexpectedException(u"No name was provided for the part. Cannot compute the uri.");
    // "/dwf" and "a.xml" give "/dwf/a.xml", and "/" gives "/a.xml". With an empty path the result
    // has no leading "/".
    return m_path.empty() || m_path.endsWith(u"/") ? m_path + m_name : m_path + u"/" + m_name;
}

DWFString OPCPart::relationshipUri() const {
    const DWFString partName = uri();
    // uri() above never returns empty text, but it is virtual and an override may.
    if (partName.empty()) throw DWFUnexpectedException(u"The URI of the part could not be determined.");
    return OPCPartName::relationshipsOf(partName);
}

std::unique_ptr<DWFInputStream> OPCPart::getInputStream() {
    return m_stream ? std::make_unique<DWFBufferInputStream>(m_stream.get(), false) : nullptr;
}

void OPCPart::setInputStream(DWFInputStream* stream, size_t size, bool own) {
    m_stream.reset(stream, own);
    // A size other than 0 is taken as given, without comparing it with the stream. A null stream
    // with size 0 stays at 0.
    m_streamSize = size == 0 && stream ? stream->available() : size;
}

OPCXMLPart::OPCXMLPart(const DWFString& name, const DWFString& path) {
    OPCPart::setName(name);
    OPCPart::setPath(path);
}

std::unique_ptr<DWFInputStream> OPCXMLPart::getInputStream() {
    const auto write = [this](DWFXMLSerializer& serializer) { serializeXML(serializer); };
    return serializeToStream(write, useTempFile());
}

}  // namespace DWFPackaging
