/*
 * Holds what objects of a stream share: reading or skipping an operand, the cached bounds of
 * drawables, and the answers of classes that do not override an operation. Reading and skipping
 * both go through attempt_read and put the nesting level back to that of the opcode after success,
 * but only reading marks the object as materialized.
 */
#include "dwf/duzizu/object.h"

#include <algorithm>

#include "dwf/duzizu/attributes/line_weight.h"
#include "dwf/duzizu/file.h"

using namespace w2d;

WT_Result WT_Object::attempt_read(const WT_Opcode& opcode, WT_File& file) {
    const auto attempt = [&] { return read(opcode, file); };
    return resumes(opcode) ? guarded(attempt) : file.all_or_nothing(attempt);
}

WT_Result WT_Object::read_operands(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(attempt_read(opcode, file));
    // Also for the readers that take their ")" as a plain byte.
    file.nesting_level = opcode.start_level();
    materialized = true;
    return WT_Result::Success;
}

WT_Result WT_Object::skip_over(const WT_Opcode& opcode, WT_File& file) {
    // The size includes two bytes that are not skipped again, so a size of 10 skips 8. With a size
    // of 2 or less the operand is read instead.
    if (opcode.type() == WT_Opcode::Extended_Binary && opcode.binary_size() > sizeof(uint16_t)) {
        return file.skip(opcode.binary_size() - sizeof(uint16_t));
    }
    // Reading comes first because a scan for the ")" takes the unit count of a binary text for a number of bytes.
    const WT_Result result = attempt_read(opcode, file);
    // These results concern the operand itself, and one in text form can still be passed by
    // finding its end. Any other failure goes to the caller unchanged.
    const bool refused = result == WT_Result::Corrupt_Data || result == WT_Result::Internal_Error ||
                         result == WT_Result::Wrong_Opcode_Form;
    if (refused && opcode.type() == WT_Opcode::Extended_ASCII) {
        return opcode.skip_past_matching_paren(file);
    }
    if (result == WT_Result::Success) file.nesting_level = opcode.start_level();
    return result;
}

WT_Result WT_Object::read(const WT_Opcode&, WT_File&) { return WT_Result::Usage_Error; }

WT_Logical_Box WT_Drawable::bounds(WT_File* file) {
    if (!bounds_set) {
        // The box starts inside out so that the first point sets both corners. A drawable that
        // adds no points keeps it that way. The result is cached, so the file matters only in the
        // first call.
        m_bounds = {{INT32_MAX, INT32_MAX}, {INT32_MIN, INT32_MIN}};
        update_bounds(file);
        bounds_set = true;
    }
    return m_bounds;
}

void WT_Drawable::extend_bounds(std::span<const WT_Logical_Point> points, WT_File* file) {
    // Half the line weight, halved as an integer, with negative weights taken as 0: a weight of 5
    // gives 2, and x = 10 then covers 8 to 12.
    const double margin = file ? std::max(current<WT_Line_Weight>(*file).weight(), 0) / 2 : 0;
    auto& [min, max] = m_bounds;
    for (const auto [x, y] : points) {
        min = {std::min(min.x, trunc_i32(x - margin)), std::min(min.y, trunc_i32(y - margin))};
        max = {std::max(max.x, trunc_i32(x + margin)), std::max(max.y, trunc_i32(y + margin))};
    }
}

WT_Result WT_Drawable::defer(WT_File&) const { return WT_Result::Internal_Error; }

WT_Result WT_Drawable::flush_deferred(WT_File&) const { return WT_Result::Internal_Error; }

// A bool has no room for an error, so this one is thrown.
bool WT_Drawable::merge(const WT_Drawable&) { throw WT_Result(WT_Result::Internal_Error); }

WT_Result WT_Option::read_operands(WT_Object&, const WT_Option_Opcode&, WT_File&) { return WT_Result::Usage_Error; }

WT_Result WT_Option::serialize(const WT_Object&, WT_File&) const { return WT_Result::Usage_Error; }

WT_Result WT_Option::skip_over(const WT_Option_Opcode& opcode, WT_File& file) {
    // Only the text form has a closing parenthesis to look for. For the other forms nothing is
    // consumed here.
    return opcode.type() == WT_Opcode::Extended_ASCII ? opcode.skip_past_matching_paren(file) : WT_Result();
}
