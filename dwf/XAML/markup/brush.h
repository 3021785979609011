#pragma once

// The paint of a "Fill", "Stroke" or "OpacityMask". Brushes are values.
// A colour stands in the attribute itself, a gradient in a property element, and a resource, which is an image or one
// of the patterns of pattern_brushes.h, in the page's dictionary.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "dwf/duzizu/matrix.h"
#include "dwfcore/XMLSerializer.h"

struct XamlSolidColorBrush {
    WT_Color_RGBA color{0, 0, 0};

    bool operator==(const XamlSolidColorBrush&) const = default;
};

// Its points are page coordinates.
struct XamlLinearGradientBrush {
    WT_Point_Double startPoint, endPoint;
    WT_Color_RGBA startColor{0, 0, 0}, endColor{0, 0, 0};

    void serializeElement(DWFCore::DWFXMLSerializer& xml) const;
    bool operator==(const XamlLinearGradientBrush&) const = default;
};

// A brush of the dictionary.
class XamlResource {
public:
    virtual ~XamlResource() = default;

    virtual void serializeResource(std::string_view key, DWFCore::DWFXMLSerializer& xml) const = 0;
    // For one that cannot be written, the colour that is painted in its place.
    virtual std::optional<WT_Color_RGBA> substitute() const { return std::nullopt; }

    // Bytes that are equal for resources that look the same.
    const std::string& identity() const { return m_identity; }

protected:
    template <class... Values>
    void identify_by(const Values&... values) {
        (m_identity.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    }

    std::string m_identity;
};

// An image part, tiled. `transform` maps its pixels to the page.
class XamlImageBrush : public XamlResource {
public:
    // A `dpi` that is not above 0 is none.
    XamlImageBrush(std::string source, const WT_Matrix2D& transform, int32_t dpi, uint16_t width, uint16_t height);

    void serializeResource(std::string_view key, DWFCore::DWFXMLSerializer& xml) const override;

private:
    std::string m_source;
    WT_Matrix2D m_transform;
    int32_t m_dpi;
    uint16_t m_width, m_height;
};

class XamlBrush {
public:
    // What a reader makes of the key of a pattern, for the side file tells what that looks like.
    struct Reference {
        bool operator==(const Reference&) const = default;
    };

    // No paint.
    XamlBrush() = default;
    XamlBrush(WT_Color_RGBA color) : m_paint(XamlSolidColorBrush{color}) {}
    XamlBrush(const XamlLinearGradientBrush& gradient) : m_paint(gradient) {}
    XamlBrush(Reference reference) : m_paint(reference) {}
    template <std::derived_from<XamlResource> Resource>
    XamlBrush(Resource resource) {
        if (const auto color = resource.substitute()) {
            m_paint = XamlSolidColorBrush{*color};
        } else {
            m_paint = Shared_Resource{std::make_shared<const Resource>(std::move(resource))};
        }
    }

    explicit operator bool() const { return !std::holds_alternative<std::monostate>(m_paint); }
    void clear() {
        if (*this) m_paint.emplace<std::monostate>();
    }

    // Each is null for a brush of another kind.
    const XamlSolidColorBrush* solid() const { return std::get_if<XamlSolidColorBrush>(&m_paint); }
    const XamlLinearGradientBrush* gradient() const { return std::get_if<XamlLinearGradientBrush>(&m_paint); }
    const XamlResource* resource() const;
    bool is_reference() const { return std::holds_alternative<Reference>(m_paint); }

    bool operator==(const XamlBrush&) const = default;

    // "#RRGGBB" for an opaque colour, else "#AARRGGBB".
    static std::string formatColor(WT_Color_RGBA color);
    // Takes either form, whatever its first character, as far as it has digits, and "sc#" with the linear parts of a
    // colour, the alpha first if there are four. `Internal_Error`, and no change, for another length or no digit.
    static WT_Result parseColor(WT_Color_RGBA& color, std::string_view text);

private:
    struct Shared_Resource {
        std::shared_ptr<const XamlResource> pointer;

        bool operator==(const Shared_Resource& other) const { return pointer->identity() == other.pointer->identity(); }
    };

    std::variant<std::monostate, XamlSolidColorBrush, XamlLinearGradientBrush, Shared_Resource, Reference> m_paint;
};

// Writes each distinct resource of a page once.
class XamlResourceDictionary {
public:
    // REQUIRES: `xml` outlives this, and stands inside the "ResourceDictionary" element whenever a brush is inserted.
    explicit XamlResourceDictionary(DWFCore::DWFXMLSerializer& xml) : m_xml(xml) {}

    // Its key: "R0", "R1" and so on, in the order of first use.
    const std::string& insertBrush(const XamlResource& resource);

private:
    DWFCore::DWFXMLSerializer& m_xml;
    std::map<std::string, std::string> m_keys;  // by identity
};
