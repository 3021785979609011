#pragma once

#define XAML_INCLUDE_MEMBERS
#include "dwf/XAML/classes.def"

class XamlBrush;

// The rendition of a page: its members are of the page's classes, and so write themselves into the side file.
// Block references, markers and, but for the view, the page group have no form there and are never written.
class WT_XAML_Rendition final : public WT_Rendition {
public:
    using WT_Rendition::WT_Rendition;

#define WT_MEMBER(Name, field, id, bit)            \
    xaml::Class_For<WT_##Name>& field() override { \
        touch(Name##_Bit);                         \
        return m_members.field;                    \
    }                                              \
    const xaml::Class_For<WT_##Name>& field() const override { return m_members.field; }
#include "dwf/duzizu/classes.def"

    // A changed viewport goes first, whatever `mask` says: it opens the Canvas that the drawable lands in.
    WT_Result sync(WT_File& file, uint32_t mask) override;

    // Takes the attributes of `other` whole, and which of them have changed; the register of links stays.
    void take_attributes(const WT_XAML_Rendition& other);

    // Gives a new Path its paint and its pen, and what the next two give.
    void providePathAttributes(XamlPath& path, const xaml::Page_Transform& page) const;
    void provideLinkAndVisibility(XamlPath& path) const;
    void provideLinkAndVisibility(XamlGlyphs& glyphs) const;

    // How many families of lines an area is hatched with, and the brush of one. The Path gets the first.
    size_t shown_hatches() const;
    XamlBrush hatch_brush(size_t index) const;

    // While writing: the colour that a reader has at this point, from the markup or from the side file.
    WT_Color_RGBA readers_color = WT_Color().rgba();

private:
    struct {
#define WT_MEMBER(Name, field, id, bit) xaml::Class_For<WT_##Name> field;
#include "dwf/duzizu/classes.def"
    } m_members;
};
