/*
 * Carries an opcode through from reading to writing without interpreting it. `read` joins the
 * opcode's head and its skipped operand in `m_bytes`, and `serialize` writes them back as they
 * are.
 */
#include "dwf/duzizu/stream/unknown.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

WT_Result WT_Unknown::set(size_t length, const uint8_t* bytes) {
    return guarded([&] {
        // The copy is complete before the old bytes go, so `bytes` may point into them.
        m_bytes = std::vector(bytes, bytes + length);
        return WT_Result();
    });
}

WT_Result WT_Unknown::read(const WT_Opcode& opcode, WT_File& file) {
    // Cleared first, so after a refused opcode `serialize` has no bytes to write.
    m_bytes.clear();
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    if (!binary && opcode.type() != WT_Opcode::Extended_ASCII) return WT_Result::Wrong_Opcode_Form;
    if (binary && opcode.binary_size() == 0) return WT_Result::Unsupported_Data;
    if (binary && opcode.binary_size() > INT32_MAX) return WT_Result::Corrupt_Data;

    const int64_t start = file.bytes_consumed();
    WT_TRY(skip_option(file, opcode));
    // `skip_option` has moved past the operand, so its bytes are the last ones consumed since
    // `start`.
    const auto operand = file.input().since_mark().last(file.bytes_consumed() - start);

    std::string head(opcode.token());
    // A binary head is written anew from the size and number in the opcode.
    if (binary) WT_TRY(file.capture(head, [&] { return write_binary(file, opcode.binary_size(), opcode.number()); }));
    m_bytes.assign(head.begin(), head.end());
    m_bytes.insert(m_bytes.end(), operand.begin(), operand.end());
    return WT_Result::Success;
}

WT_Result WT_Unknown::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    // Inside a list no section may end, since a reader would not begin the next one there.
    const Override uncompressed(file.options.allow_data_compression,
                                file.options.allow_data_compression && file.list_depth > 0);
    return m_bytes.empty() ? WT_Result() : write_binary(file, all_of(m_bytes));
}
