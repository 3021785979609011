#pragma once

#include "dwf/duzizu/attributes/line_style_options.h"

// How lines are joined and capped, and how patterns are fitted to them. Each option is present or absent; an opcode
// changes the ones that it holds and leaves the rest as they were.
class WT_Line_Style : public WT_Attribute_Of<WT_Line_Style> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(LineStyle"}};

    WT_Line_Style() = default;
    WT_Line_Style(const WT_Line_Style&) = default;

    // The form that is not const makes the option present.
    const WT_Line_Style_Option_Adapt_Patterns& adapt_patterns() const {
        return m_options.get<WT_Line_Style_Option_Adapt_Patterns>();
    }
    WT_Line_Style_Option_Adapt_Patterns& adapt_patterns() {
        return m_options.change<WT_Line_Style_Option_Adapt_Patterns>();
    }
    const WT_Fill_Pattern_Scale& pattern_scale() const { return m_options.get<WT_Fill_Pattern_Scale>(); }
    WT_Fill_Pattern_Scale& pattern_scale() { return m_options.change<WT_Fill_Pattern_Scale>(); }
    const WT_Line_Style_Option_Line_Join& line_join() const { return m_options.get<WT_Line_Style_Option_Line_Join>(); }
    WT_Line_Style_Option_Line_Join& line_join() { return m_options.change<WT_Line_Style_Option_Line_Join>(); }
    const WT_Line_Style_Option_Dash_Start_Cap& dash_start_cap() const {
        return m_options.get<WT_Line_Style_Option_Dash_Start_Cap>();
    }
    WT_Line_Style_Option_Dash_Start_Cap& dash_start_cap() {
        return m_options.change<WT_Line_Style_Option_Dash_Start_Cap>();
    }
    const WT_Line_Style_Option_Dash_End_Cap& dash_end_cap() const {
        return m_options.get<WT_Line_Style_Option_Dash_End_Cap>();
    }
    WT_Line_Style_Option_Dash_End_Cap& dash_end_cap() { return m_options.change<WT_Line_Style_Option_Dash_End_Cap>(); }
    const WT_Line_Style_Option_Line_Start_Cap& line_start_cap() const {
        return m_options.get<WT_Line_Style_Option_Line_Start_Cap>();
    }
    WT_Line_Style_Option_Line_Start_Cap& line_start_cap() {
        return m_options.change<WT_Line_Style_Option_Line_Start_Cap>();
    }
    const WT_Line_Style_Option_Line_End_Cap& line_end_cap() const {
        return m_options.get<WT_Line_Style_Option_Line_End_Cap>();
    }
    WT_Line_Style_Option_Line_End_Cap& line_end_cap() { return m_options.change<WT_Line_Style_Option_Line_End_Cap>(); }
    const WT_Line_Style_Option_Miter_Angle& miter_angle() const {
        return m_options.get<WT_Line_Style_Option_Miter_Angle>();
    }
    WT_Line_Style_Option_Miter_Angle& miter_angle() { return m_options.change<WT_Line_Style_Option_Miter_Angle>(); }
    const WT_Line_Style_Option_Miter_Length& miter_length() const {
        return m_options.get<WT_Line_Style_Option_Miter_Length>();
    }
    WT_Line_Style_Option_Miter_Length& miter_length() { return m_options.change<WT_Line_Style_Option_Miter_Length>(); }
    // The `bit()` of each option that is present.
    uint16_t fields_defined() const { return m_options.present; }

    // Takes the options that are present in `other`, and keeps those that are not.
    WT_Line_Style& operator=(const WT_Line_Style& other);
    // Takes all values of `other`. The options that were present or change by that are present afterwards.
    void replace(const WT_Line_Style& other);
    // Makes the options present whose values are others in `in_force`, so that writing this style undoes that one.
    void cover(const WT_Line_Style& in_force) { m_options.present |= m_options.differences(in_force.m_options); }
    // The same options are present, and all values are equal, those of absent options too.
    bool equals(const WT_Line_Style& other) const;

    WT_Result sync(WT_File& file) const override;
    // Writes the present options that differ from the file's current style, if any, and merges them into that.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    w2d::Option_Set<WT_Line_Style_Option_Adapt_Patterns, WT_Fill_Pattern_Scale, WT_Line_Style_Option_Line_Join,
                    WT_Line_Style_Option_Dash_Start_Cap, WT_Line_Style_Option_Dash_End_Cap,
                    WT_Line_Style_Option_Line_Start_Cap, WT_Line_Style_Option_Line_End_Cap,
                    WT_Line_Style_Option_Miter_Angle, WT_Line_Style_Option_Miter_Length>
        m_options;
};
