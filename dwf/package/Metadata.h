#pragma once

// The small elements that describe a package and its sections.

#include <array>
#include <cstdint>

#include "dwf/package/XMLSerializable.h"
#include "dwfcore/Held.h"
#include "dwfcore/XMLBuildable.h"

namespace DWFPackaging {

// The document and the application that a section came from.
class DWFSource : public DWFXMLBuildable, public DWFXMLSerializable {
public:
    DWFSource() = default;
    DWFSource(DWFString href, DWFString provider, DWFString objectID)
        : m_href(std::move(href)), m_provider(std::move(provider)), m_objectID(std::move(objectID)) {}

    const DWFString& href() const { return m_href; }
    const DWFString& provider() const { return m_provider; }
    const DWFString& objectID() const { return m_objectID; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    DWFString m_href;
    DWFString m_provider;
    DWFString m_objectID;
};

// The sheet of an ePlot section.
class DWFPaper : public DWFXMLBuildable, public DWFXMLSerializable {
public:
    // eNone is written as inches.
    enum teUnits : int { eMillimeters = 0, eInches = 1, eNone = 2 };
    static constexpr uint32_t kWhite = 0xFFFFFF;

    DWFPaper() = default;
    // `clip` leads to four values, or is null.
    DWFPaper(double width, double height, teUnits units, uint32_t color = kWhite, const double* clip = nullptr,
             bool show = true);

    double width() const { return m_width; }
    double height() const { return m_height; }
    teUnits units() const { return m_units; }
    // 0x00RRGGBB.
    uint32_t color() const { return m_color; }
    const std::array<double, 4>& clip() const { return m_clip; }
    // Read, but never written.
    bool show() const { return m_show; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    double m_width = 0;
    double m_height = 0;
    teUnits m_units = eNone;
    uint32_t m_color = kWhite;
    std::array<double, 4> m_clip = {};
    bool m_show = false;
};

// The unit of length of an eModel section.
class DWFUnits : public DWFXMLBuildable, public DWFXMLSerializable {
public:
    enum Code : unsigned { eMillimeters, eCentimeters, eMeters, eInches, eFeet };

    DWFUnits() = default;
    // Any other code leaves the type empty.
    explicit DWFUnits(Code code);

    // "mm", "cm", "m", "in", "ft", or whatever was read.
    const DWFString& type() const { return m_type; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    DWFString m_type;
};

// Names something that a viewer must understand to show the package.
class DWFInterface : public DWFXMLBuildable, public DWFXMLSerializable {
public:
    DWFInterface() = default;
    DWFInterface(DWFString name, DWFString href, DWFString objectID)
        : m_name(std::move(name)), m_href(std::move(href)), m_objectID(std::move(objectID)) {}

    const DWFString& name() const { return m_name; }
    const DWFString& href() const { return m_href; }
    const DWFString& objectID() const { return m_objectID; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    DWFString m_name;
    DWFString m_href;
    DWFString m_objectID;
};

// A named link with further links below it. The root of a tree is only the holder of the top-level ones.
class DWFBookmark : public DWFXMLBuildable, public DWFXMLSerializable, public DWFOwnable {
public:
    DWFBookmark() = default;
    DWFBookmark(DWFString name, DWFString href) : m_name(std::move(name)), m_href(std::move(href)) {}
    ~DWFBookmark() override;

    const DWFString& name() const { return m_name; }
    const DWFString& href() const { return m_href; }
    const DWFHeldList<DWFBookmark>& children() const { return m_children; }
    // Takes ownership. Null is ignored.
    void addChildBookmark(DWFBookmark* bookmark);

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Writes this bookmark as a root: without its own name and href, and not at all without children.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    void _serializeBookmark(DWFXMLSerializer& serializer, const DWFString& prefix) const;

    DWFString m_name;
    DWFString m_href;
    DWFHeldList<DWFBookmark> m_children;
};

}  // namespace DWFPackaging
