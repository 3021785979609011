#pragma once

#include "dwf/XAML/object.h"

namespace xaml {

// An attribute whose "Value" is a word of its class.
template <class Self, class Plain, auto get, auto set>
class Worded_Attribute : public Object<Self, Plain> {
public:
    using Object<Self, Plain>::Object;

    WT_Result write_content(WT_XAML_File& file) const {
        file.w2x().addAttribute("Value", Plain::enum_to_string((this->*get)()));
        return Object<Self, Plain>::write_content(file);
    }

    WT_Result parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
        WT_TRY(Object<Self, Plain>::parseAttributeList(map, file));
        const std::string_view word = map.find("Value").value_or("");
        if (word.empty()) return WT_Result::Corrupt_Data;
        int32_t value = 0;
        Plain::string_to_enum(word, value);
        (this->*set)(value);
        return WT_Result::Success;
    }
};

template <class Self, class Plain>
using Alignment_Attribute = Worded_Attribute<Self, Plain, &Plain::alignment, &Plain::set>;

}  // namespace xaml

class WT_XAML_Text_HAlign : public xaml::Alignment_Attribute<WT_XAML_Text_HAlign, WT_Text_HAlign> {
public:
    using Worded_Attribute::Worded_Attribute;
    static constexpr xaml::Element element{"Text_HAlign"};
};

class WT_XAML_Text_VAlign : public xaml::Alignment_Attribute<WT_XAML_Text_VAlign, WT_Text_VAlign> {
public:
    using Worded_Attribute::Worded_Attribute;
    static constexpr xaml::Element element{"Text_VAlign"};
};

class WT_XAML_Text_Background
    : public xaml::Worded_Attribute<WT_XAML_Text_Background, WT_Text_Background, &WT_Text_Background::background,
                                    &WT_Text_Background::set_background> {
    static std::optional<int32_t> positive_offset(const WT_Text_Background& background) {
        return xaml::only_if(background.offset() > 0, background.offset());
    }

public:
    using Worded_Attribute::Worded_Attribute;
    static constexpr xaml::Element element{"Text_Background"};
    static constexpr std::tuple side_attributes{
        xaml::Field{"Offset", positive_offset, &WT_Text_Background::set_offset}};

    // Whether four copies in the contrast colour go before each text.
    bool has_ghosts() const { return background() == Ghosted && offset() > 0; }
};
