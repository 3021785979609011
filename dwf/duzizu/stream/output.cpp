/*
 * Gathers bytes in `m_block` and hands them on in `pass_on`, either to a started compressor or to
 * the file's write callback. The compressor sends its own output back through `write_to_stream`,
 * which bypasses the block. A section is opened or closed lazily, when a write finds that the
 * options no longer match `m_compressor`. The first failure sticks in `m_failure` until `reset`.
 */
#include "dwf/duzizu/stream/output.h"

#include "dwf/duzizu/file.h"
#include "dwf/duzizu/limits.h"
#include "dwf/duzizu/stream/compression.h"

WT_Output::WT_Output(WT_File& file) : m_file(file) {}

// Defined here because `WT_Compressor` is incomplete in the header. Bytes still collected are
// dropped, so `flush` has to come first.
WT_Output::~WT_Output() = default;

WT_Result WT_Output::write(std::span<const uint8_t> bytes) {
    WT_TRY(m_failure);
    // This asks whether a compressor exists, not whether it is started. Writes made while
    // `start_section` serializes the moniker are therefore just collected and do not open another
    // section.
    if (wants_compression() != (m_compressor != nullptr)) WT_TRY(m_compressor ? end_section() : start_section());
    return collect(bytes);
}

WT_Result WT_Output::write_uncompressed(std::span<const uint8_t> bytes) {
    WT_TRY(m_failure);
    if (m_compressor && m_compressor->is_started()) WT_TRY(end_section());
    return collect(bytes);
}

WT_Result WT_Output::write_to_stream(std::span<const uint8_t> bytes) {
    WT_TRY(m_failure);
    return bytes.empty() ? m_failure : note(m_file.stream_write_callback(m_file, bytes.size(), bytes.data()));
}

WT_Result WT_Output::flush() {
    WT_TRY(m_failure);
    // `end_section` passes on the collected bytes itself before it stops the compressor.
    return m_compressor && m_compressor->is_started() && !wants_compression() ? end_section() : pass_on();
}

void WT_Output::reset() {
    m_block.clear();
    m_compressor.reset();
    m_failure = WT_Result::Success;
}

bool WT_Output::wants_compression() const {
    return m_file.options.allow_data_compression && m_file.options.target_version >= w2d::first_version_compressed;
}

WT_Result WT_Output::start_section() {
    // What stands before the section and its moniker are written before there is a started compressor.
    m_compressor = WT_Compressor::create(m_file, *this);
    WT_TRY(note(WT_Compressed_Data_Moniker().serialize(m_file)));
    WT_TRY(pass_on());
    return note(m_compressor->start());
}

WT_Result WT_Output::end_section() {
    // A compressor that is created but not started has no section to end, and `start_section`
    // still needs it.
    if (!m_compressor->is_started()) return WT_Result::Success;
    WT_TRY(pass_on());
    // Moved out first, so the section counts as over even if `stop` fails.
    const auto compressor = std::move(m_compressor);
    return note(compressor->stop());
}

WT_Result WT_Output::collect(std::span<const uint8_t> bytes) {
    m_block.insert(m_block.end(), bytes.begin(), bytes.end());
    // A file without user data is never closed, so nothing may wait here.
    return m_block.size() >= w2d::limits::block_bytes || !m_file.stream_user_data() ? pass_on() : m_failure;
}

WT_Result WT_Output::pass_on() {
    const bool compressing = m_compressor && m_compressor->is_started();
    note(compressing ? m_compressor->compress(m_block.size(), m_block.data()) : write_to_stream(m_block));
    // Cleared after a failure too, so the same bytes are not sent twice.
    m_block.clear();
    return m_failure;
}

WT_Result WT_Output::note(WT_Result result) {
    m_failure.keep_first(result);
    return m_failure;
}
