#pragma once

#include "dwf/duzizu/blocks/blockref.h"
#include "dwf/duzizu/object.h"

// The block references of a stream, each with its offset and size. A file with a target version from 0.55 to below
// 6.00 writes its own when it is closed. The last operand is the directory's own offset, so that a reader finds it
// from the end of the stream.
class WT_Directory : public WT_Class<WT_Directory>, public WT_BlockRef_List {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Directory"}, .numbers = {0x0160}};

    // Where the directory begins in the stream that it was read from or last written to.
    uint32_t file_offset() const { return m_file_offset; }

    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override;
    // Ends the last block of the file.
    WT_Result serialize(WT_File& file) const override;
    // The file's directory becomes a copy of this one.
    static WT_Result default_callback(WT_Directory& directory, WT_File& file);

protected:
    // Appends to the entries.
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    mutable uint32_t m_file_offset = 0;
};
