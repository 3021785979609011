/*
 * Gives typed members to what the XML attributes of graphics, images and fonts say, so that
 * callers can set and query them without handling text. An image is a graphic with facts about its
 * pixels, while a font derives from the plain resource. Objects are filled by
 * parseAttributeList(), or by a constructor and the configure methods, and written through the
 * overridden writeAttributes() and writeChildren().
 */
#pragma once

// The resources that are drawn, and the fonts that they are drawn with. The manifest lists all of them as plain
// resources; they take these classes when the descriptor of their section is read.

#include <array>

#include "dwf/package/Resource.h"

namespace DWFPackaging {

class DWFCoordinateSystem;

// A new graphic is shown, at z order 0, with an identity transform. The writer leaves out several
// of these defaults, so they must stay as they are for a document to read back with the same
// meaning.
class DWFGraphicResource : public DWFResource {
public:
    // Codes from 1 on are places in the word table of the source file, so a new value needs its
    // word at the matching place. 0 has no word and stands for an attribute that is not written.
    enum eOrientation : int { eNotSet = 0, eAlwaysInSync = 1, eAlwaysDifferent = 2, eDecoupled = 3 };
    // Row by row; the last row holds the translation.
    using Matrix = std::array<double, 16>;
    using Rectangle = std::array<double, 4>;

    explicit DWFGraphicResource(DWFPackageReader* reader);
    // The href stays empty until a container gives it one.
    DWFGraphicResource(DWFString title, DWFString role, DWFString mime, DWFString author = {},
                       DWFString description = {}, DWFString creationTime = {}, DWFString modificationTime = {});
    ~DWFGraphicResource() override;

    // The pointers lead to 16, 4 and 4 values. A null one leaves its member alone.
    void configureGraphic(const double* transform, const double* extents = nullptr, const double* clip = nullptr,
                          bool show = true, int zOrder = 0, int effectiveResolution = 0, int orientation = eNotSet);

    // From the resource's own coordinates to the paper's.
    const Matrix& transform() const { return m_transform; }
    const Rectangle& extents() const { return m_extents; }
    const Rectangle& clip() const { return m_clip; }
    bool show() const { return m_show; }
    int zOrder() const { return m_zOrder; }
    int effectiveResolution() const { return m_effectiveResolution; }
    eOrientation orientation() const { return m_orientation; }
    const DWFString& author() const { return m_author; }
    const DWFString& description() const { return m_description; }
    const DWFString& creationTime() const { return m_creationTime; }
    const DWFString& modificationTime() const { return m_modificationTime; }

    virtual IteratorPtr<DWFCoordinateSystem*> getCoordinateSystems() const { return snapshotOf(m_coordinateSystems); }
    // Takes ownership.
    void addCoordinateSystem(DWFCoordinateSystem* system);
    // With `deleteSystem` the object is destroyed even if this resource did not hold it; otherwise
    // the caller has to dispose of it.
    virtual void removeCoordinateSystem(DWFCoordinateSystem* system, bool deleteSystem);

    void parseAttributeList(const char** attributes) override;
    using DWFResource::parseAttributeList;

protected:
    const char* elementName() const override { return DWFXML::Element::GraphicResource; }
    void writeAttributes(DWFXMLSerializer& serializer) override;
    void writeChildren(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    // The identity. A shift by 5 and 7 would be 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 7, 0, 1,
    // with the offsets from index 12 on.
    Matrix m_transform = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    Rectangle m_extents = {};
    Rectangle m_clip = {};
    bool m_show = true;
    int32_t m_zOrder = 0;
    int32_t m_effectiveResolution = 0;
    eOrientation m_orientation = eNotSet;
    DWFString m_author;
    DWFString m_description;
    DWFString m_creationTime;
    DWFString m_modificationTime;
    DWFHeldList<DWFCoordinateSystem> m_coordinateSystems;
};

// Coordinate systems, properties and relationships are written by the inherited writeChildren();
// this class adds attributes and its own element name.
class DWFImageResource : public DWFGraphicResource {
public:
    using DWFGraphicResource::DWFGraphicResource;

    // `originalExtents` leads to 4 values, or is null to leave them alone.
    void configureImage(uint8_t colorDepth, bool invertColors = false, bool scanned = false, int scannedResolution = 0,
                        const double* originalExtents = nullptr);

    uint8_t colorDepth() const { return m_colorDepth; }
    bool invertColors() const { return m_invertColors; }
    bool scanned() const { return m_scanned; }
    int scannedResolution() const { return m_scannedResolution; }
    const Rectangle& originalExtents() const { return m_originalExtents; }

    void parseAttributeList(const char** attributes) override;
    using DWFResource::parseAttributeList;

protected:
    const char* elementName() const override { return DWFXML::Element::ImageResource; }
    void writeAttributes(DWFXMLSerializer& serializer) override;

private:
    // Parsing clamps it to 0 to 255. At 0 the attribute is left out.
    uint8_t m_colorDepth = 0;
    bool m_invertColors = false;
    bool m_scanned = false;
    // Zero and negative values are not written.
    int32_t m_scannedResolution = 0;
    Rectangle m_originalExtents = {};
};

// Has no setters: the members come from the constructor or from parseAttributeList().
class DWFFontResource : public DWFResource {
public:
    enum ePrivilege : int { ePreviewPrint = 1, eEditable = 2, eInstallable = 3, eNoEmbedding = 4 };
    // The order must match the word table in the source file, and the last entry also serves for
    // codes outside the enum when they are written.
    enum eCharacterCode : int { eUnicode = 1, eSymbol = 2, eGlyphIdx = 3 };

    explicit DWFFontResource(DWFPackageReader* reader) : DWFResource(reader) {}
    DWFFontResource(int request, int privilege, int characterCode, DWFString canonicalName, DWFString logfontName);

    int request() const { return m_request; }
    ePrivilege privilege() const { return m_privilege; }
    eCharacterCode characterCode() const { return m_characterCode; }
    const DWFString& canonicalName() const { return m_canonicalName; }
    const DWFString& logfontName() const { return m_logfontName; }

    void parseAttributeList(const char** attributes) override;
    using DWFResource::parseAttributeList;

protected:
    const char* elementName() const override { return DWFXML::Element::FontResource; }
    void writeAttributes(DWFXMLSerializer& serializer) override;

private:
    int32_t m_request = 0;
    // A font object made for reading starts out as not to be embedded, until its attributes say
    // otherwise.
    ePrivilege m_privilege = eNoEmbedding;
    eCharacterCode m_characterCode = eUnicode;
    DWFString m_canonicalName;
    DWFString m_logfontName;
};

}  // namespace DWFPackaging
