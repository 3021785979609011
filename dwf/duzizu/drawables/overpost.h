#pragma once

#include <string_view>

#include "dwf/duzizu/drawables/object_stream.h"

// A group of labels that may overlap, and the rule for which of them to keep. Its objects reach their own actions
// while it is being read.
class WT_Overpost : public WT_Class<WT_Overpost, WT_Object_Stream> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Overpost"}, .numbers = {0x0179}};

    enum Accept_Mode : int32_t { All, All_Fit, First_Fit };

    WT_Overpost() = default;
    WT_Overpost(int32_t accept_mode, bool render_entities, bool add_extents)
        : m_accept_mode(accept_mode), m_render_entities(render_entities), m_add_extents(add_extents) {}

    int32_t accept_mode() const { return m_accept_mode; }
    bool render_entities() const { return m_render_entities; }
    bool add_extents() const { return m_add_extents; }

    // "All" for a mode that has no word.
    static const char* enum_to_string(int32_t accept_mode);
    // Both answer false, and leave the value alone, for a text that is none of their words.
    static bool string_to_enum(std::string_view text, int32_t& accept_mode);
    static bool string_to_boolean(std::string_view text, bool& flag);

    // The binary form is a `Wrong_Opcode_Form`.
    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override { return read_with_head(opcode, file); }
    WT_Result accept(WT_Object& object, WT_File& file) override { return object.process(file); }
    // Calls no action.
    WT_Result process(WT_File&) override { return WT_Result::Success; }
    // `Usage_Error` for a target version below 601.
    WT_Result serialize(WT_File& file) const override;

private:
    WT_Result read_head(WT_File& file) override;
    WT_Result write_head(WT_File& file) const override;

    int32_t m_accept_mode = All;
    bool m_render_entities = true;
    bool m_add_extents = true;
};
