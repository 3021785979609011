/*
 * Reads, writes, compares, copies and measures block references, whose fields depend on the format
 * of the block. `field_table` alone tells which format carries which field, and in what order;
 * `each_field` walks it for copying and comparing, and `each_stream_field` puts offset and size in
 * front for reading, writing and measuring. A block that is read, or written for the first time,
 * outside the directory is registered there, while the directory's own entries carry the offset as
 * well. Numbers are padded in the text form, because a block reference must keep its length when
 * it is written again in place.
 */
#include "dwf/duzizu/blocks/blockref.h"

#include "dwf/duzizu/blocks/directory.h"
#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/keywords.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

using Block = WT_BlockRef;
using enum Block::WT_BlockRef_Format;

constexpr Keyword format_words[] = {{Graphics_Hdr, "Graphics_Hdr"},
                                    {Overlay_Hdr, "Overlay_Hdr"},
                                    {Redline_Hdr, "Redline_Hdr"},
                                    {Thumbnail, "Thumbnail"},
                                    {Preview, "Preview"},
                                    {Overlay_Preview, "Overlay_Preview"},
                                    {EmbedFont, "EmbedFont"},
                                    {Graphics, "Graphics"},
                                    {Overlay, "Overlay"},
                                    {Redline, "Redline"},
                                    {User, "User"},
                                    {Null, "Null"},
                                    {Global_Sheet, "Global_Sheet"},
                                    {Global, "Global"},
                                    {Signature, "Signature"}};

// A set of formats. Only those with a keyword can be in one.
constexpr uint32_t formats(auto... each) {
    // Each format gets the bit of its distance from `Graphics_Hdr`. `Bare`, and whatever else lies
    // outside the range, adds nothing, so a block of such a format has no fields.
    return ((each >= Graphics_Hdr && each < Bare ? 1u << (each - Graphics_Hdr) : 0) | ...);
}
// All bits up to that of `Signature`: a format numbered above it would be missing here and in
// `not_null`.
constexpr uint32_t all = (formats(Signature) << 1) - 1;
constexpr uint32_t not_null = all & ~formats(Null);
constexpr uint32_t headers = formats(Graphics_Hdr, Overlay_Hdr, Redline_Hdr);
constexpr uint32_t pictures = formats(Thumbnail, Preview, Overlay_Preview);

// The fields behind offset and size, in the order of the stream, each with the formats that carry it.
constexpr std::tuple field_table{
    std::pair{&Block::block_guid, not_null},
    std::pair{&Block::time_3, not_null},
    std::pair{&Block::time_4, not_null},
    std::pair{&Block::encryption, headers | pictures},
    std::pair{&Block::flag_6, all},
    std::pair{&Block::flag_7, headers | formats(Null)},
    std::pair{&Block::block_meaning, formats(Overlay_Hdr)},
    std::pair{&Block::guid_9, pictures | formats(Overlay_Hdr, Redline_Hdr, User, Signature)},
    std::pair{&Block::guid_10, formats(Overlay_Preview)},
    std::pair{&Block::int_11, formats(Global_Sheet)},
    std::pair{&Block::time_12, formats(Global_Sheet)},
    std::pair{&Block::guid_13, formats(Global)},
    std::pair{&Block::time_14, formats(Global)},
    std::pair{&Block::flag_15, formats(Global)},
    std::pair{&Block::time_16, formats(Global)},
    std::pair{&Block::guid_17, formats(Global)},
    std::pair{&Block::time_18, formats(Global)},
    std::pair{&Block::guid_19, formats(Global)},
    std::pair{&Block::time_20, formats(Global)},
    std::pair{&Block::int_21, headers | pictures},
    std::pair{&Block::flag_22, headers},
    std::pair{&Block::flag_23, headers},
    std::pair{&Block::flag_24, headers},
    std::pair{&Block::real_25, headers},
    std::pair{&Block::orientation, headers},
    std::pair{&Block::short_27, headers},
    std::pair{&Block::alignment, headers},
    std::pair{&Block::reals_29, headers},
    std::pair{&Block::short_30, headers},
    std::pair{&Block::reals_31, headers},
    std::pair{&Block::points_32, headers},
    std::pair{&Block::password, formats(Overlay_Hdr, Redline_Hdr)},
    std::pair{&Block::ints_34, pictures},
    std::pair{&Block::matrix_35, pictures},
};

// Calls `visit` with a pointer to each of those members that `format` carries.
void each_field(Block::WT_BlockRef_Format format, auto&& visit) {
    const uint32_t bit = formats(format);
    // The comma fold goes through the table from first to last, which makes its order that of the
    // stream. `Null`, for one, gets `flag_6` and `flag_7` only.
    std::apply([&](auto... field) { ((field.second & bit ? void(visit(field.first)) : void()), ...); }, field_table);
}

// Calls `step` with each field that the block has in a stream, up to the first failure.
WT_Result each_stream_field(auto& block, bool with_offset, auto&& step) {
    if (formats(block.format()) == 0) return WT_Result::Success;
    if (with_offset) WT_TRY(step(block.file_offset));
    WT_Result result = step(block.block_size);
    each_field(block.format(), [&](auto member) {
        // `each_field` cannot be stopped, so after a failure the remaining calls do nothing and
        // the first failure is kept.
        if (result == WT_Result::Success) result = step(block.*member);
    });
    return result;
}

// A field that is an opcode of its own. The binary form of any other, but for a flag, is its bytes in memory.
template <class Field>
concept Nested = std::derived_from<Field, WT_Object>;
// The binary form reads and writes the matrix as its bytes in memory, so it must consist of 16
// doubles and nothing else.
static_assert(sizeof(WT_Matrix) == 16 * sizeof(double));

// A nested opcode adds 8 bytes to its operand: 2 + 8 = 10 for a keyword value, 16 + 8 = 24 for a
// GUID, 32 + 8 = 40 for a password. A nested type of another size needs its own specialization, or
// `compute_size` comes out wrong.
template <class Field>
constexpr uint32_t binary_width = Nested<Field> ? 10 : sizeof(Field);
template <>
constexpr uint32_t binary_width<WT_FileTime> = 16;
template <>
constexpr uint32_t binary_width<WT_Guid> = 24;
template <>
constexpr uint32_t binary_width<WT_Password> = 40;

template <class Field>
WT_Result read_value(WT_File& file, bool binary, Field& field) {
    if constexpr (Nested<Field>) {
        return read_nested(file, field);
    } else if constexpr (std::is_same_v<Field, bool>) {
        char digit = 0;
        uint16_t number = 0;
        WT_TRY(binary ? file.read(digit) : file.read_text(number));
        const int value = binary ? digit - '0' : number;
        // A number other than 0 and 1 is no error; the field just keeps the value it had.
        if (value == 0 || value == 1) field = value;
        return WT_Result::Success;
    } else if (binary) {
        return file.read(sizeof field, &field);
    } else if constexpr (!std::ranges::range<Field>) {
        return read_ascii(file, field);
    } else if constexpr (std::tuple_size_v<Field> == 2) {
        return read_ascii(file, field[0], ' ', field[1]);
    } else {
        return read_ascii(file, field[0], field[1], field[2]);
    }
}

template <class Field>
WT_Result write_binary_value(WT_File& file, const Field& field) {
    if constexpr (std::is_same_v<Field, WT_FileTime>) {
        return field.serialize_nested(file);
    } else if constexpr (Nested<Field>) {
        return field.serialize(file);
    } else if constexpr (std::is_same_v<Field, bool>) {
        return file.write(field ? '1' : '0');
    } else {
        return file.write_bytes(std::as_bytes(std::span(&field, 1)));
    }
}

template <class Field>
WT_Result write_text_value(WT_File& file, const Field& field) {
    // These two choose their form themselves.
    const auto itself = [&](WT_File& to) { return write_binary_value(to, field); };
    if constexpr (Nested<Field>) {
        return write_ascii(file, ' ', itself, ' ');
    } else if constexpr (std::is_same_v<Field, bool>) {
        return write_ascii(file, itself, ' ');
    } else if constexpr (std::is_same_v<Field, WT_Matrix>) {
        return write_ascii(
            file, ' ', [&](WT_File& to) { return field.serialize_padded(to); }, ' ');
    } else if constexpr (std::ranges::range<Field>) {
        for (const auto& element : field) WT_TRY(write_ascii(file, padded(element), ' '));
        return WT_Result::Success;
    } else {
        // Readers refuse the least 16-bit number as text.
        if (std::is_same_v<Field, int16_t> && field == Field(INT16_MIN)) return WT_Result::Usage_Error;
        return write_ascii(file, padded(field), std::is_same_v<Field, double> ? "" : " ");
    }
}

}  // namespace

WT_Result w2d::tell_offset(WT_File& file, uint32_t& offset) {
    int64_t position = 0;
    WT_TRY(file.tell(position));
    // An offset has 32 bits, so a position past 4,294,967,295 cannot be told, and `offset` is left
    // as it was.
    if (position > UINT32_MAX) return WT_Result::Write_Failed;
    offset = static_cast<uint32_t>(position);
    return WT_Result::Success;
}

WT_Result w2d::read_nested(WT_File& file, WT_Object& object) {
    WT_Opcode opcode;
    WT_TRY(opcode.read_opcode(file));
    return object.read_operands(opcode, file);
}

// The format is copied first, as it selects the fields to copy. Fields of the table that the
// format does not carry keep what this block had before, except `matrix_35`, which is copied for
// every format. `materialized` is not touched.
WT_BlockRef& WT_BlockRef::operator=(const WT_BlockRef& other) {
    m_format = other.m_format;
    file_offset = other.file_offset;
    block_size = other.block_size;
    layout = other.layout;
    matrix_35 = other.matrix_35;
    each_field(m_format, [&](auto member) { this->*member = other.*member; });
    return *this;
}

// Offset, size and layout take no part, nor do fields that the format does not carry. With
// different formats `equal` is false from the start, and no field is compared.
bool WT_BlockRef::equals(const WT_BlockRef& other) const {
    bool equal = m_format == other.m_format;
    each_field(m_format, [&](auto member) { equal = equal && this->*member == other.*member; });
    return equal;
}

uint32_t WT_BlockRef::compute_size(bool with_offset) const {
    // The opcode number and the closing bracket.
    uint32_t size = sizeof m_format + 1;
    each_stream_field(*this, with_offset, [&]<class Field>(const Field&) {
        size += binary_width<Field>;
        // Has to equal `Success`, or `each_stream_field` would stop counting here.
        return WT_Result();
    });
    return size;
}

void WT_BlockRef::take_format(const WT_Opcode& opcode) {
    if (opcode.type() == WT_Opcode::Extended_Binary) m_format = WT_BlockRef_Format(opcode.number());
}

WT_Result WT_BlockRef::read_fields(const WT_Opcode& opcode, WT_File& file, bool with_offset) {
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    // The format has to be known before the fields, since it selects them. The binary form has it
    // as the opcode number, the text form as a keyword before the first field.
    take_format(opcode);
    if (!binary) WT_TRY(read_ascii(file, keyword_into(m_format, format_words)));
    WT_TRY(each_stream_field(*this, with_offset, [&](auto& field) { return read_value(file, binary, field); }));
    return closing(opcode)(file);
}

WT_Result WT_BlockRef::materialize(const WT_Opcode& opcode, WT_File& file, bool in_directory) {
    if (!opcodes.has_form_of(opcode)) return WT_Result::Internal_Error;
    WT_TRY(file.all_or_nothing([&] { return read_fields(opcode, file, in_directory); }));
    materialized = true;
    // An entry of the directory is not added from here. Any other block is charged to the budget
    // before the directory takes it.
    if (in_directory) return WT_Result::Success;
    WT_TRY(file.budget.keep(sizeof(WT_BlockRef)));
    file.wanted_rendition().blockref() = file.directory().add(*this);
    return WT_Result::Success;
}

WT_Result WT_BlockRef::write_opcode(WT_File& file, bool with_offset) const {
    const bool binary = file.options.allow_binary_data;
    const auto fields = [&](WT_File& to) {
        return each_stream_field(*this, with_offset, [&](const auto& field) {
            return binary ? write_binary_value(to, field) : write_text_value(to, field);
        });
    };
    if (binary) return write_extended(file, m_format, fields);
    const auto keyword = word_for(format_words, m_format);
    if (!keyword) return WT_Result::Internal_Error;
    return write_ascii(file, new_line, "(BlockRef '", *keyword, "' ", fields, ')');
}

WT_Result WT_BlockRef::serialize_fields(WT_File& file, bool with_offset, bool in_place) const {
    if (targets_package(file)) return WT_Result::Usage_Error;
    WT_TRY(file.flush_deferred_drawable());
    // Stays in force to the end of the function, over the capture as well as the write.
    const Override uncompressed(file.options.allow_data_compression, false);
    // Put together first: a field that has no form must not leave a part of the opcode in the stream.
    std::string opcode;
    WT_TRY(file.capture(opcode, [&] { return write_opcode(file, with_offset); }));
    // An entry of the directory, or a block written over its earlier self, is neither registered
    // nor given a new offset. For the latter the caller must have moved the file to the old
    // position.
    if (with_offset || in_place) return file.write(opcode);

    // Taken before the write, so it is where the opcode begins, including the new line that the
    // text form puts first.
    WT_TRY(tell_offset(file, file_offset));
    WT_TRY(file.set_block_size(file_offset));
    WT_TRY(file.write(opcode));
    // An opcode that is to cover the same bytes later has to match this form, tab level and
    // length.
    file.directory().add(*this).layout = {file.options.allow_binary_data, file.tab_level, opcode.size()};
    return WT_Result::Success;
}
