/*
 * Picks the scheme of a compressed section and marks where one begins. In writing, the target
 * version decides both the kind in the moniker and the compressor, so the two agree. In reading,
 * the kind found in the stream picks the decompressor.
 */
#include "dwf/duzizu/stream/compression.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/stream/lz_compression.h"
#include "dwf/duzizu/stream/zlib_compression.h"

using namespace w2d;
using Moniker = WT_Compressed_Data_Moniker;

WT_Result Moniker::default_callback(Moniker& moniker, WT_File& file) {
    // The bytes already fetched behind the moniker are coded, so they go back to the raw queue for
    // the decompressor.
    return file.input().begin_section(moniker.compression_kind());
}

WT_Result Moniker::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    // The size is not known yet, and stays 0.
    const char head[] = {'{', 0, 0, 0, 0, static_cast<char>(kind_for_version(file.options.target_version)), 0};
    return file.write_uncompressed({head, sizeof head});
}

std::unique_ptr<WT_Compressor> WT_Compressor::create(const WT_File& file, WT_Output& output) {
    const WT_File_Options& options = file.options;
    if (Moniker::kind_for_version(options.target_version) == Moniker::ZLib) {
        return std::make_unique<WT_ZLib_Compressor>(output, options.dictionary);
    }
    return std::make_unique<WT_LZ_Compressor>(output, options.dictionary, options.target_version);
}

std::unique_ptr<WT_Decompressor> WT_Decompressor::create(int32_t kind, WT_File& file) {
    if (kind == Moniker::ZLib) return std::make_unique<WT_ZLib_Decompressor>(file.input(), file.options.dictionary);
    // `Other_LZ` ends up here too.
    return std::make_unique<WT_LZ_Decompressor>(file.input(), file.options.dictionary, file.stream_version());
}
