/*
 * Turns a list of block references into one operand and back. Each entry passes through the
 * reading and writing code of WT_BlockRef, with its offset included. Writing keeps a strict order:
 * pending output, the directory's own position, the last block's size, then the entries. What has
 * been read reaches the file through the callback.
 */
#include "dwf/duzizu/blocks/directory.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

WT_Result WT_Directory::read(const WT_Opcode& opcode, WT_File& file) {
    const auto read_number = [&](auto& number) {
        return opcode.type() == WT_Opcode::Extended_Binary ? file.read(number) : file.read_text(number);
    };
    int32_t entry_count = 0;
    WT_TRY(read_number(entry_count));
    std::vector<std::unique_ptr<WT_BlockRef>> entries;
    // The count reserves nothing by itself: each entry is charged to the budget before it is made.
    // A negative count gives no entries.
    for (WT_Opcode nested; std::ssize(entries) < entry_count;) {
        WT_TRY(nested.read_opcode(file));
        WT_TRY(file.budget.hold(sizeof(WT_BlockRef)));
        WT_TRY(entries.emplace_back(std::make_unique<WT_BlockRef>())->materialize(nested, file, true));
    }
    WT_TRY(read_number(m_file_offset));
    WT_TRY(closing(opcode)(file));
    // Not before the closing bracket has been read, so a failed read adds no entries.
    for (auto& entry : entries) adopt(std::move(entry));
    return WT_Result::Success;
}

// By reading, because a password in an entry may hold any byte.
WT_Result WT_Directory::skip_over(const WT_Opcode& opcode, WT_File& file) {
    return WT_Directory().read_operands(opcode, file);
}

WT_Result WT_Directory::serialize(WT_File& file) const {
    if (targets_package(file)) return WT_Result::Usage_Error;
    WT_TRY(file.flush_deferred_drawable());
    const Override uncompressed(file.options.allow_data_compression, false);
    WT_TRY(tell_offset(file, m_file_offset));
    // The last block ends where the directory begins. This precedes the capture because entries
    // carry block sizes.
    if (!is_empty()) WT_TRY(file.set_block_size(m_file_offset));

    const bool binary = file.options.allow_binary_data;
    std::string entries;
    WT_TRY(file.capture(entries, [&]() -> WT_Result {
        for (const WT_BlockRef& entry : items()) {
            if (!binary && !entries.empty()) WT_TRY(file.write(' '));
            WT_TRY(entry.serialize_fields(file, true, false));
        }
        return WT_Result::Success;
    }));
    const auto entry_count = static_cast<int32_t>(count());
    if (binary) return write_extended(file, opcodes.numbers[0], entry_count, entries, m_file_offset);
    return write_ascii(file, new_line, "(Directory ", padded(entry_count), ' ', entries, ' ', padded(m_file_offset),
                       ')');
}

WT_Result WT_Directory::default_callback(WT_Directory& directory, WT_File& file) {
    // Charged before the copy, so a refusal leaves the file's directory as it was.
    WT_TRY(file.budget.keep(directory.count() * sizeof(WT_BlockRef)));
    file.directory() = directory;
    return WT_Result::Success;
}
