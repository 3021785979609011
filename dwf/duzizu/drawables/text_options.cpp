#include "dwf/duzizu/drawables/text_options.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/keywords.h"

using namespace w2d;

namespace {
constexpr int32_t corner_count = 4;
}

int WT_Text_Option_Opcode::option_id_from_token() const {
    static constexpr Keyword options[] = {{Overscore_Option, "(Overscore"},
                                          {Underscore_Option, "(Underscore"},
                                          {Bounds_Option, "(Bounds"},
                                          {Char_Pos_Option, "(CharPos"}};
    return value_for(options, token()).value_or(Unknown_Option);
}

WT_Result Text_List_Option::set(const uint16_t* first, const uint16_t* last) {
    if (last - first > UINT16_MAX) return WT_Result::Usage_Error;
    return guarded([&] {
        m_values = std::vector(first, last);
        return WT_Result();
    });
}

WT_Result Text_List_Option::read_operands(WT_Object&, const WT_Option_Opcode& opcode, WT_File& file) {
    m_values.clear();
    WT_TRY(opcode.type() == WT_Opcode::Extended_ASCII ? read_text_form(opcode, file) : read_binary_form(file));
    materialized = true;
    return WT_Result::Success;
}

// The count form has no 0, so the count and each value stand there one higher.
WT_Result Text_List_Option::read_binary_form(WT_File& file) {
    int32_t count = 0;
    WT_TRY(file.read_count(count));
    if (--count > UINT16_MAX) return WT_Result::Corrupt_Data;
    for (int32_t i = 0, value = 0; i < count; ++i) {
        WT_TRY(file.read_count(value));
        m_values.push_back(static_cast<uint16_t>(value - 1));
    }
    return WT_Result::Success;
}

WT_Result Text_List_Option::read_text_form(const WT_Opcode& opcode, WT_File& file) {
    uint16_t count = 0;
    WT_TRY(read_ascii(file, opening, count));
    for (uint16_t i = 0; i < count; ++i) {
        if (i > 0) WT_TRY(expect(file, ','));
        WT_TRY(file.read_text(m_values.emplace_back()));
    }
    return opcode.skip_past_matching_paren(file);
}

WT_Result Text_List_Option::serialize(const WT_Object&, WT_File& file) const {
    if (!file.options.allow_binary_data) {
        if (m_values.empty()) return WT_Result::Success;
        return write_ascii(file, ' ', token(), " (", count(), ' ', joined(m_values, ','), "))");
    }
    WT_TRY(file.write_count(count() + 1));
    for (const uint16_t value : m_values) WT_TRY(file.write_count(value + 1));
    return WT_Result::Success;
}

WT_Result WT_Text_Option_Bounds::set(const WT_Logical_Point* points) {
    return guarded([&] {
        m_points = std::vector(points, points ? points + corner_count : nullptr);
        return WT_Result();
    });
}

std::span<const WT_Logical_Point> WT_Text_Option_Bounds::box() const {
    return m_points.empty() || m_points[0] == m_points[1] ? std::span<const WT_Logical_Point>() : points();
}

void WT_Text_Option_Bounds::transform(const WT_Transform& transform) {
    for (WT_Logical_Point& point : m_points) point = point.transform(transform);
}

void WT_Text_Option_Bounds::relativize(WT_File& file) {
    for (WT_Logical_Point& point : m_points) point = file.to_relative(point);
}

void WT_Text_Option_Bounds::de_relativize(WT_File& file) {
    for (WT_Logical_Point& point : m_points) point = file.from_relative(point);
}

WT_Result WT_Text_Option_Bounds::read_operands(WT_Object&, const WT_Option_Opcode& opcode, WT_File& file) {
    if (opcode.type() == WT_Opcode::Extended_ASCII) {
        WT_TRY(read_ascii(file, text_array(m_points, corner_count), closing(opcode)));
    } else {
        WT_TRY(read_binary(file, array(m_points, corner_count)));
    }
    materialized = true;
    return WT_Result::Success;
}

WT_Result WT_Text_Option_Bounds::serialize(const WT_Object&, WT_File& file) const {
    const bool binary = file.options.allow_binary_data;
    if (m_points.empty()) return binary ? WT_Result::Usage_Error : WT_Result::Success;
    return binary ? write_binary(file, all_of(m_points)) : write_ascii(file, " (Bounds ", joined(m_points, ' '), ')');
}
