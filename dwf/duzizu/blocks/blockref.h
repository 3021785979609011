#pragma once

#include <array>
#include <optional>

#include "dwf/duzizu/blocks/block_definitions.h"
#include "dwf/duzizu/info/timestamp.h"
#include "dwf/duzizu/item_list.h"
#include "dwf/duzizu/matrix.h"
#include "dwf/duzizu/object.h"

// Opens a block: a run of opcodes that a reader can reach through the stream's directory. Only streams below version
// 6.00 have blocks; writing one into another is a `Usage_Error`. It is never compressed, and its length does not depend
// on the block's size, which is filled in when the file is closed.
//
// The format decides which fields are read, written, compared and assigned. Fields that are named by their place in
// the operand mean nothing to this library.
class WT_BlockRef : public WT_Attribute_Of<WT_BlockRef> {
public:
    // Each is also the number of the binary opcode.
    enum WT_BlockRef_Format : uint16_t {
        Graphics_Hdr = 0x014F,
        Overlay_Hdr,
        Redline_Hdr,
        Thumbnail,
        Preview,
        Overlay_Preview,
        EmbedFont,
        Graphics,
        Overlay,
        Redline,
        User,
        Null,
        Global_Sheet,
        Global,
        Signature,
        Bare,  // no fields, and no text form
    };
    static constexpr WT_Opcodes opcodes{
        .tokens = {"(BlockRef"},
        .numbers = {Graphics_Hdr, Overlay_Hdr, Redline_Hdr, Thumbnail, Preview, Overlay_Preview, EmbedFont, Graphics,
                    Overlay, Redline, User, Null, Global_Sheet, Global, Signature, Bare}};

    explicit WT_BlockRef(WT_BlockRef_Format format = Null) : m_format(format) {}
    explicit WT_BlockRef(const WT_Opcode& opcode) { take_format(opcode); }
    WT_BlockRef(const WT_BlockRef& other) : WT_Attribute_Of(other) { *this = other; }
    WT_BlockRef& operator=(const WT_BlockRef& other);

    WT_BlockRef_Format format() const { return m_format; }
    void set_format(WT_BlockRef_Format format) { m_format = format; }

    // Neither counts in a comparison. A stream gives the offset only in its directory.
    mutable uint32_t file_offset = 0;  // set by `serialize`
    uint32_t block_size = 0;

    WT_Guid block_guid;  // signatures name the block by it
    WT_FileTime time_3, time_4;
    WT_Encryption encryption;
    bool flag_6 = false, flag_7 = false;
    WT_Block_Meaning block_meaning;
    WT_Guid guid_9, guid_10;
    int32_t int_11 = 0;
    WT_FileTime time_12;
    WT_Guid guid_13;
    WT_FileTime time_14;
    bool flag_15 = false;
    WT_FileTime time_16;
    WT_Guid guid_17;
    WT_FileTime time_18;
    WT_Guid guid_19;
    WT_FileTime time_20;
    int32_t int_21 = 0;
    bool flag_22 = false, flag_23 = false, flag_24 = false;
    double real_25 = 0;
    WT_Orientation orientation;
    int16_t short_27 = 0;
    WT_Alignment alignment;
    std::array<double, 2> reals_29{};
    int16_t short_30 = 0;
    std::array<double, 2> reals_31{};
    std::array<WT_Logical_Point, 2> points_32{};
    WT_Password password;
    std::array<int32_t, 3> ints_34{};
    WT_Matrix matrix_35;

    // For an entry of a file's directory: how its opcode stands in the stream, so that it can be written over.
    // An entry that no longer has this length is left in the stream as it is.
    struct Layout {
        bool binary;
        int tab_level;
        size_t length;
    };
    std::optional<Layout> layout;

    // Of the binary form: its size field, and its whole length.
    uint32_t compute_size(bool with_offset) const;
    uint32_t binary_length(bool with_offset) const { return compute_size(with_offset) + 5; }

    bool equals(const WT_BlockRef& other) const;

    // Also lists the block in the file's directory and makes it the wanted one, unless `in_directory`.
    WT_Result materialize(const WT_Opcode& opcode, WT_File& file, bool in_directory);
    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override {
        return materialize(opcode, file, false);
    }

    // With both flags off a new block begins: the one before gets its size, and this one is listed in the directory.
    WT_Result serialize_fields(WT_File& file, bool with_offset, bool in_place) const;
    WT_Result serialize(WT_File& file) const override { return serialize_fields(file, false, false); }

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override { return read_fields(opcode, file, false); }

private:
    void take_format(const WT_Opcode& opcode);
    WT_Result read_fields(const WT_Opcode& opcode, WT_File& file, bool with_offset);
    WT_Result write_opcode(WT_File& file, bool with_offset) const;

    WT_BlockRef_Format m_format = Null;
};

using WT_BlockRef_List = WT_Item_List<WT_BlockRef>;

namespace w2d {

// The file's position as an offset of the format: `Write_Failed` beyond 4 GB.
WT_Result tell_offset(WT_File& file, uint32_t& offset);

// Reads a whole opcode inside another into `object`, whichever class it names.
WT_Result read_nested(WT_File& file, WT_Object& object);

}  // namespace w2d
