#pragma once

// Compressed sections: a moniker, the coded opcodes with the scheme's own end, and a "}". They lie below the reading
// and writing of values, so no other class knows of them.

#include <cstdint>
#include <memory>

#include "dwf/duzizu/object.h"

namespace w2d {

// Readers of older versions understand the matches of neither scheme as we write them.
constexpr int32_t first_version_compressed = 23;

}  // namespace w2d

// Begins a section. A file writes it by itself while `allow_data_compression` is on.
class WT_Compressed_Data_Moniker : public WT_Class<WT_Compressed_Data_Moniker> {
public:
    enum : uint16_t { LZ = 0x0010, ZLib = 0x0011, Other_LZ = 0x0123 };
    static constexpr WT_Opcodes opcodes{.numbers = {LZ, ZLib, Other_LZ}};

    explicit WT_Compressed_Data_Moniker(int32_t kind = ZLib) : m_kind(kind) {}
    explicit WT_Compressed_Data_Moniker(const WT_Opcode& opcode) : m_kind(opcode.number()) {}

    // As it was read. What is written follows from the target version.
    int32_t compression_kind() const { return m_kind; }
    static uint16_t kind_for_version(int32_t version) { return version >= 39 ? ZLib : LZ; }

    // From here on the file decompresses. `Corrupt_Data` when it does so already.
    static WT_Result default_callback(WT_Compressed_Data_Moniker& moniker, WT_File& file);
    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override { return read_operands(opcode, file); }
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode&, WT_File&) override { return WT_Result::Success; }

private:
    int32_t m_kind;
};

class WT_Output;

// Codes the bytes of one section.
class WT_Compressor {
public:
    // Of the scheme that the file's target version asks for. The coded bytes go to `output`.
    static std::unique_ptr<WT_Compressor> create(const WT_File& file, WT_Output& output);
    virtual ~WT_Compressor() = default;

    // REQUIRES: the moniker has been written.
    virtual WT_Result start() = 0;
    virtual bool is_started() const = 0;
    // Writes all that it has held back, and the "}".
    virtual WT_Result stop() = 0;
    virtual WT_Result compress(size_t count, const void* bytes) = 0;
};

// Decodes one section out of the raw bytes of a file's input, and leaves there what follows it.
class WT_Decompressor {
public:
    static std::unique_ptr<WT_Decompressor> create(int32_t kind, WT_File& file);
    virtual ~WT_Decompressor() = default;

    virtual WT_Result start() = 0;
    // Fills `buffer`, or answers why it gave less: `Decompression_Ended` or a failure, which later calls repeat.
    virtual WT_Result decompress(size_t wanted, size_t& got, void* buffer) = 0;
};
