#pragma once

// The base of the classes that stand on a page. Each is its class of the 2D stream, and knows besides how to write
// itself into a `WT_XAML_File` and how to read its element of the side file. Any other file gets its opcode.
//
// A class has a row in classes.def. Most only state their `element` and its `side_attributes`, a tuple of `Field`s;
// attributes/state.h has small examples. One that has more to do declares its own of these:
//
//     WT_Result write(WT_XAML_File&) const                                  all that it puts on the page
//     WT_Result write_content(WT_XAML_File&) const                          the inside of its element
//     WT_Result parseAttributeList(const Attribute_Map&, WT_XAML_File&)     a failure drops the object
//
// and, for an element with content, one of these two. It is then queued when it ends.
//
//     static constexpr std::string_view child = "Item";
//     WT_Result parseChild(const Attribute_Map&, WT_XAML_File&)             for each child of that name
//     WT_Result parseCData(std::string_view text, WT_XAML_File&)            once, with all its text

#include <tuple>

#include "dwf/XAML/field.h"
#include "dwf/XAML/file.h"
#include "dwf/duzizu/rendition.h"

#define XAML_CLASS(Name) class WT_XAML_##Name;
#include "dwf/XAML/classes.def"

namespace xaml {

template <class Plain>
struct Counterpart {
    using type = Plain;
};
template <>
struct Counterpart<WT_File> {
    using type = WT_XAML_File;
};
#define XAML_CLASS(Name)             \
    template <>                      \
    struct Counterpart<WT_##Name> {  \
        using type = WT_XAML_##Name; \
    };
#include "dwf/XAML/classes.def"

// The class that stands for `Plain` on a page; that class itself if there is none.
template <class Plain>
using Class_For = typename Counterpart<Plain>::type;

// The rendition's member of an attribute's class, which is marked as changed.
#define WT_MEMBER(Name, field, id, bit) \
    inline WT_##Name& member_like(const WT_##Name&, WT_Rendition& rendition) { return rendition.field(); }
#define WT_PAGE_MEMBER(Name, field, id, bit) \
    inline WT_##Name& member_like(const WT_##Name&, WT_Rendition& rendition) { return rendition.page_group().field; }
#include "dwf/duzizu/classes.def"

template <class Self, class Plain>
class Object_Base : public Plain {
public:
    using Plain::Plain;
    Object_Base() = default;
    Object_Base(const Plain& other) : Plain(other) {}

    static constexpr Element element{};
    static constexpr std::tuple<> side_attributes{};

    // Nothing that is thrown on the way passes through it.
    WT_Result serialize(WT_File& file) const final {
        WT_XAML_File* const page = WT_XAML_File::of(file);
        if (!page) return Plain::serialize(file);
        return page->guarded([&]() -> WT_Result {
            WT_TRY(self().write(*page));
            self().enter_renditions(*page);
            return WT_Result::Success;
        });
    }

    WT_Result write(WT_XAML_File& file) const { return write_element(file); }

    // The element in its place in the side file; nothing for a class that has none.
    WT_Result write_element(WT_XAML_File& file) const {
        if (Self::element.name.empty()) return WT_Result::Success;
        return file.write_element(Self::element, [&] { return self().write_content(file); });
    }

    WT_Result write_content(WT_XAML_File& file) const {
        std::apply([&](const auto&... field) { (field.write(self(), file.w2x(), file), ...); }, Self::side_attributes);
        return WT_Result::Success;
    }

    WT_Result parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
        if (map.empty()) return Self::element.may_be_empty ? WT_Result::Success : WT_Result::Internal_Error;
        WT_Result result;
        std::apply(
            [&](const auto&... field) { (result.keep_first(field.read(static_cast<Self&>(*this), map, file)), ...); },
            Self::side_attributes);
        this->materialized = result == WT_Result::Success && !Self::element.waits_for_page;
        return result;
    }

    void enter_renditions(WT_XAML_File&) const {}

protected:
    const Self& self() const { return static_cast<const Self&>(*this); }
};

// The markup of a drawable is made from the rendition, so an attribute that was written is in force from then on, be
// it by `sync` or by its own `serialize`. In the second case it also becomes the wanted one, unless that insists.
template <class Self, class Plain>
class Attribute_Base : public Object_Base<Self, Plain> {
public:
    using Object_Base<Self, Plain>::Object_Base;

    // While this is written, the file's current rendition still holds the attribute before it.
    WT_Result sync(WT_File& file) const override {
        if (!WT_XAML_File::of(file)) return Plain::sync(file);
        return this->equals(w2d::current<Plain>(file)) ? WT_Result() : this->serialize(file);
    }

    void enter_renditions(WT_XAML_File& file) const {
        const bool insists = file.wanted_rendition().insists(*this, file.rendition());
        end_link(file);
        if (Plain& member = member_like(*this, file.rendition()); &member != this) member = *this;
        Plain& wanted = member_like(*this, file.wanted_rendition());
        if (&wanted != this && !insists) wanted = *this;
        if (!insists) file.wanted_rendition().settle(*this);
    }

protected:
    // By its own `serialize`, and not because it is wanted.
    bool is_written_directly(WT_XAML_File& file) const { return &member_like(*this, file.wanted_rendition()) != this; }

private:
    // The link of an attribute holds until the next of its class. One that is still wanted is for this one.
    void end_link(WT_XAML_File& file) const {
        for (WT_Rendition* rendition : {&file.wanted_rendition(), &file.rendition()}) {
            if (std::as_const(*rendition).attribute_url().attribute_id() != this->class_id()) continue;
            return rendition->clear_attribute_url();
        }
    }
};

template <class Self, class Plain>
using Base_For =
    std::conditional_t<std::derived_from<Plain, WT_Attribute>, Attribute_Base<Self, Plain>, Object_Base<Self, Plain>>;

template <class Self, class Plain>
class Object : public Base_For<Self, Plain> {
    using Base = Base_For<Self, Plain>;

public:
    using Base::Base;
};

}  // namespace xaml
