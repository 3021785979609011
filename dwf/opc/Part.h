#pragma once

// A part of a package: a name, the bytes that become its ZIP entry, and relationships to other parts.
// A dying part leaves every list that holds it and takes the relationships to it along. Not thread-safe.

#include "dwf/opc/RelationshipContainer.h"
#include "dwfcore/Ownable.h"
#include "dwfcore/Stream.h"
#include "dwfcore/XMLSerializer.h"

namespace DWFPackaging {

class OPCPart : public OPCRelationshipSource, public DWFCore::DWFOwnable {
public:
    OPCPart() = default;
    ~OPCPart() override;

    // The folder, such as "/" or "/dwf/documents/1".
    virtual void setPath(const DWFCore::DWFString& path) { m_path = path; }
    virtual const DWFCore::DWFString& path() const { return m_path; }
    // The file name. One that starts with "/" or ".." is a DWFUnexpectedException.
    virtual void setName(const DWFCore::DWFString& name);
    virtual const DWFCore::DWFString& name() const { return m_name; }

    // The part name: path and name, joined. DWFUnexpectedException while there is no name.
    virtual DWFCore::DWFString uri() const;
    // The name of the part that holds this one's relationships.
    virtual DWFCore::DWFString relationshipUri() const;

    // The part's bytes, or null. Here the result borrows the stored stream and must not outlive it.
    virtual std::unique_ptr<DWFCore::DWFInputStream> getInputStream();
    // A `size` of 0 is taken from the stream. An earlier stream that was owned is deleted.
    virtual void setInputStream(DWFCore::DWFInputStream* stream, size_t size = 0, bool own = false);
    size_t streamSize() const { return m_streamSize; }

    virtual void loadRelationships(DWFCore::DWFInputStream* stream) {
        relationshipContainer().loadRelationships(stream);
    }

private:
    DWFCore::DWFString m_path;
    DWFCore::DWFString m_name;
    DWFCore::MaybeOwned<DWFCore::DWFInputStream> m_stream;
    size_t m_streamSize = 0;
};

// A part whose bytes are XML, made when they are asked for.
class OPCXMLPart : public OPCPart {
public:
    // The stream may outlive the part.
    std::unique_ptr<DWFCore::DWFInputStream> getInputStream() override;

    // Whether a large document may be kept in a temporary file. Small ones never are.
    virtual void setUseTempFile(bool useTempFile) { m_useTempFile = useTempFile; }
    virtual bool useTempFile() const { return m_useTempFile; }

    // Writes the whole document, with its declaration.
    virtual void serializeXML(DWFCore::DWFXMLSerializer& serializer) = 0;

protected:
    OPCXMLPart() = default;
    explicit OPCXMLPart(const DWFCore::DWFString& name, const DWFCore::DWFString& path = {});

private:
    bool m_useTempFile = true;
};

}  // namespace DWFPackaging
