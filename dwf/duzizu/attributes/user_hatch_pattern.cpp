/*
 * Reads and writes fills made of parallel line families: an id and, where there are definitions,
 * two sizes, a count and the definitions. `serialize` picks one form for the whole opcode: binary
 * with fixed-point numbers when the file allows it and every number fits, otherwise text. `read`
 * follows the form of the opcode it is given, so the read and write helpers of a form must keep
 * the same order of fields. `m_patterns` holds no null pointer, and the helpers rely on that.
 */
#include "dwf/duzizu/attributes/user_hatch_pattern.h"

#include "dwf/duzizu/attributes/user_pattern.h"

using namespace w2d;
using namespace w2d::user_pattern;

namespace {

using Hatch = WT_User_Hatch_Pattern::Hatch_Pattern;

bool all_numbers(const std::vector<WT_User_Hatch_Pattern::Shared_Pattern>& hatches, auto&& test) {
    return std::ranges::all_of(hatches, [&](const auto& hatch) {
        return std::ranges::all_of(std::array{hatch->x, hatch->y, hatch->angle, hatch->spacing, hatch->skew}, test) &&
               std::ranges::all_of(hatch->dashes, test);
    });
}

// Rounding to single precision may carry a number over the limit.
bool has_binary_form(double value) { return fits_fixed(value) && fits_fixed(static_cast<float>(value)); }

// 1.5 becomes 98,304, and `fixed_into` divides by 65,536 to get 1.5 back. The value must have
// passed `has_binary_form`, since 32,768 would give 2^31, one more than an int32_t holds.
int32_t to_fixed(double value) { return trunc_i32(static_cast<float>(value) * fixed_one); }

auto fixed_into(double& value) {
    return [&value](WT_File& file) -> WT_Result {
        int32_t fixed = 0;
        WT_TRY(file.read(fixed));
        value = fixed / fixed_one;
        return WT_Result::Success;
    };
}

WT_Result read_binary_hatch(WT_File& file, Hatch& hatch) {
    uint32_t count = 0;
    WT_TRY(read_binary(file, fixed_into(hatch.x), fixed_into(hatch.y), fixed_into(hatch.angle),
                       fixed_into(hatch.spacing), fixed_into(hatch.skew), count));
    std::vector<int32_t> dashes;
    WT_TRY(read_items<Form::Binary>(file, dashes, count));
    // The loop below charges nothing to the budget, and a vector that grows may hold its old and
    // new buffers at once. So three doubles a dash must be free: 24,000 bytes for 1,000 dashes.
    if (3 * sizeof(double) * dashes.size() > file.budget.left()) return WT_Result::Out_Of_Memory;
    for (int32_t dash : dashes) hatch.dashes.push_back(dash / fixed_one);
    return WT_Result::Success;
}

WT_Result write_binary_hatch(WT_File& file, const Hatch& hatch) {
    WT_TRY(write_binary(file, to_fixed(hatch.x), to_fixed(hatch.y), to_fixed(hatch.angle), to_fixed(hatch.spacing),
                        to_fixed(hatch.skew), static_cast<uint32_t>(hatch.dashes.size())));
    for (double dash : hatch.dashes) WT_TRY(file.write(to_fixed(dash)));
    return WT_Result::Success;
}

WT_Result read_text_hatch(WT_File& file, Hatch& hatch) {
    uint8_t next = 0;
    WT_TRY(read_ascii(file, '(', hatch.x, hatch.y, hatch.angle, hatch.spacing, blanks));
    WT_TRY(file.peek(next));
    // A bracket right after the spacing means no dashes, and `skew` then keeps its 0. Otherwise
    // the count may not be 0, because the writer leaves out skew and count together when there are
    // no dashes.
    if (next != ')') {
        uint32_t count = 0;
        WT_TRY(read_ascii(file, hatch.skew, count, text_array(hatch.dashes, count), blanks));
        if (count == 0) return WT_Result::Corrupt_Data;
    }
    return read_ascii(file, ')', blanks);
}

WT_Result write_text_hatch(WT_File& file, const Hatch& hatch) {
    WT_TRY(write_ascii(file, " (", hatch.x, ' ', hatch.y, ' ', hatch.angle, ' ', hatch.spacing));
    if (hatch.dashes.empty()) return file.write(')');
    return write_ascii(file, ' ', hatch.skew, ' ', hatch.dashes.size(), ' ', joined(hatch.dashes, ' '), ')');
}

}  // namespace

WT_User_Hatch_Pattern::Shared_Pattern Hatch::Construct(double x, double y, double angle, double spacing, double skew,
                                                       uint32_t dash_count, const double* dashes) {
    return std::make_shared<Hatch>(x, y, angle, spacing, skew,
                                   std::vector(dashes, dashes ? dashes + dash_count : dashes));
}

// The number returned is one more than the index of the new definition. The search compares
// pointers, so a separate definition with equal numbers is taken. 65,535 is the most that the
// 16-bit count of the opcode can tell.
int32_t WT_User_Hatch_Pattern::add_pattern(Shared_Pattern pattern) {
    if (!pattern || m_patterns.size() == UINT16_MAX) return -1;
    // One that nobody else holds needs no search.
    if (pattern.use_count() > 1 && std::ranges::find(m_patterns, pattern) != m_patterns.end()) return -1;
    m_patterns.push_back(std::move(pattern));
    return static_cast<int32_t>(m_patterns.size());
}

WT_Result WT_User_Hatch_Pattern::read(const WT_Opcode& opcode, WT_File& file) {
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    bool has_definitions = false;
    uint16_t count = 0;
    m_patterns.clear();
    WT_TRY(read_id(opcode, file, m_id, has_definitions));
    if (has_definitions) {
        WT_TRY(binary ? read_binary(file, m_x_size, m_y_size, count)
                      : read_ascii(file, m_x_size, ',', m_y_size, count, blanks));
    }
    while (m_patterns.size() < count) {
        const auto hatch = std::make_shared<Hatch>();
        WT_TRY(binary ? read_binary_hatch(file, *hatch) : read_text_hatch(file, *hatch));
        WT_TRY(file.budget.hold(sizeof(Hatch) + sizeof(double) * hatch->dashes.capacity()));
        m_patterns.push_back(hatch);
    }
    return expect(file, binary ? '}' : ')');
}

WT_Result WT_User_Hatch_Pattern::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    if (!file.options.allow_binary_data || !all_numbers(m_patterns, has_binary_form)) return write_text_form(file);
    return write_extended(file, opcodes.numbers[0], [this](WT_File& file) { return write_binary_operand(file); });
}

WT_Result WT_User_Hatch_Pattern::write_binary_operand(WT_File& file) const {
    WT_TRY(file.write(m_id));
    // The id alone makes a binary size of 5, which `read_id` takes to mean that no sizes or count
    // follow.
    if (!m_patterns.empty()) WT_TRY(write_binary(file, m_x_size, m_y_size, static_cast<uint16_t>(m_patterns.size())));
    for (const Shared_Pattern& hatch : m_patterns) WT_TRY(write_binary_hatch(file, *hatch));
    return WT_Result::Success;
}

WT_Result WT_User_Hatch_Pattern::write_text_form(WT_File& file) const {
    const auto is_finite = [](double value) { return std::isfinite(value); };
    // Tested before the first write, so a refusal leaves nothing of the opcode in the stream. NaN
    // gets here from a binary file too, because it fails the range test of `has_binary_form`.
    if (!has_text_form(m_id) || !all_numbers(m_patterns, is_finite)) return WT_Result::Usage_Error;
    WT_TRY(write_ascii(file, new_line, "(UserHatchPattern ", m_id));
    if (!m_patterns.empty()) WT_TRY(write_ascii(file, ' ', m_x_size, ',', m_y_size, ' ', m_patterns.size()));
    for (const Shared_Pattern& hatch : m_patterns) WT_TRY(write_text_hatch(file, *hatch));
    return file.write(')');
}
