/*
 * Merges, compares and writes line styles, which are option values with a mask of those present.
 * The file's current style stands for what is in force: outside a macro, writing emits the present
 * options that differ from it, and then merges the style into it.
 */
#include "dwf/duzizu/attributes/line_style.h"

using namespace w2d;

WT_Line_Style& WT_Line_Style::operator=(const WT_Line_Style& other) {
    m_options.take(other.m_options, other.m_options.present);
    m_options.present |= other.m_options.present;
    return *this;
}

void WT_Line_Style::replace(const WT_Line_Style& other) {
    // Has to come before the assignment, which overwrites the old values and mask. With 0x040
    // present here, 0x010 present in `other` and a difference in 0x080, the result is 0x0D0.
    const uint16_t present = m_options.present | m_options.differences(other.m_options);
    m_options = other.m_options;
    m_options.present |= present;
}

bool WT_Line_Style::equals(const WT_Line_Style& other) const {
    return m_options.present == other.m_options.present && m_options.differences(other.m_options) == 0;
}

WT_Result WT_Line_Style::read(const WT_Opcode& opcode, WT_File& file) {
    return m_options.read_text(*this, opcode, file);
}

WT_Result WT_Line_Style::sync(WT_File& file) const {
    return equals(current<WT_Line_Style>(file)) ? WT_Result() : serialize(file);
}

WT_Result WT_Line_Style::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    WT_Line_Style& last = current<WT_Line_Style>(file);
    // A macro may be drawn under any style.
    const uint16_t needed = file.in_macro ? m_options.present : m_options.differences(last.m_options);
    if (const uint16_t mask = m_options.present & needed) {
        // Collected first, so that an option that is refused leaves no torn opcode.
        std::string options;
        WT_TRY(m_options.for_each(mask, [&](const WT_Option& option) {
            options += ' ';
            return file.capture(options, [&] { return option.serialize(*this, file); });
        }));
        // This method is const, so these accessors pick the overloads that leave `present` alone.
        // The other options need no preamble.
        if (mask & (adapt_patterns().bit() | pattern_scale().bit())) WT_TRY(preamble(file));
        WT_TRY(write_ascii(file, new_line, "(LineStyle", options, ')'));
    }
    // Merges, so options absent here keep their value in the current style. It happens even when
    // the mask was empty and nothing was written.
    last = *this;
    return WT_Result::Success;
}
