#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "dwf/duzizu/object.h"

// A small bitmap of the application's own that shapes are filled with. Copies share the bitmap, and may be destroyed
// on different threads. Without a bitmap, the opcode carries the id alone.
class WT_User_Fill_Pattern : public WT_Attribute_Of<WT_User_Fill_Pattern> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(UserFillPattern"}, .numbers = {0x017E}};

    struct Fill_Pattern {
        uint16_t rows = 0, columns = 0;
        std::vector<uint8_t> data;  // of any length: nothing checks it against the rows and columns

        // Copies the bytes; a null pointer is none.
        static std::shared_ptr<const Fill_Pattern> Construct(uint16_t rows, uint16_t columns, uint32_t size,
                                                             const uint8_t* bytes);
        bool operator==(const Fill_Pattern&) const = default;
    };
    using Shared_Pattern = std::shared_ptr<const Fill_Pattern>;

    WT_User_Fill_Pattern() = default;
    explicit WT_User_Fill_Pattern(int16_t id, Shared_Pattern pattern = nullptr)
        : m_id(id), m_pattern(std::move(pattern)) {}
    WT_User_Fill_Pattern(int16_t id, uint16_t rows, uint16_t columns, uint32_t size, const uint8_t* bytes)
        : WT_User_Fill_Pattern(id, Fill_Pattern::Construct(rows, columns, size, bytes)) {}

    int16_t pattern_id() const { return m_id; }
    void set_pattern_id(int16_t id) { m_id = id; }
    // May be null.
    const Shared_Pattern& fill_pattern() const { return m_pattern; }
    void set_fill_pattern(Shared_Pattern pattern) { m_pattern = std::move(pattern); }
    bool has_scale() const { return m_scale.has_value(); }
    // 0 when there is none. The binary form keeps it to 1 / 65,536.
    double scale() const { return m_scale.value_or(0); }
    void set_scale(std::optional<double> scale) { m_scale = scale; }

    // The same id, `scale()` and content of the bitmap.
    bool equals(const WT_User_Fill_Pattern& other) const;

    // As text, in a binary stream too, when the scale is negative or 32,768 or more.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result read_binary_form(Fill_Pattern& pattern, WT_File& file);
    WT_Result read_text_form(Fill_Pattern& pattern, WT_File& file);
    WT_Result read_scale_option(WT_File& file);
    WT_Result write_text_form(WT_File& file) const;

    int16_t m_id = -1;
    std::optional<double> m_scale;
    Shared_Pattern m_pattern;
};
