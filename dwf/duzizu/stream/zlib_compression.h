#pragma once

// Sections from version 0.39 on: one zlib stream, which may ask for the dictionary.

#include <span>

#include "dwf/duzizu/stream/compression.h"
#include "dwf/duzizu/stream/input.h"
#include "dwfcore/Zlib.h"

class WT_ZLib_Compressor : public WT_Compressor, DWFCore::ZlibEngine<deflate, deflateEnd> {
public:
    WT_ZLib_Compressor(WT_Output& output, std::span<const uint8_t> dictionary);

    WT_Result start() override;
    bool is_started() const override { return m_started; }
    WT_Result stop() override;
    WT_Result compress(size_t count, const void* bytes) override;

private:
    WT_Result drain(int flush);

    WT_Output& m_output;
    std::span<const uint8_t> m_dictionary;
    bool m_started = false;
};

class WT_ZLib_Decompressor : public WT_Decompressor, DWFCore::ZlibEngine<inflate, inflateEnd> {
public:
    WT_ZLib_Decompressor(WT_Input& input, std::span<const uint8_t> dictionary);

    WT_Result start() override;
    // `Internal_Error` for a section that asks for another dictionary than ours.
    WT_Result decompress(size_t wanted, size_t& got, void* buffer) override;

private:
    WT_Input& m_input;
    std::span<const uint8_t> m_dictionary;
    WT_Result m_end;
};
