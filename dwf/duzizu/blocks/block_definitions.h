#pragma once

// The small opcodes that describe a block. They stand inside a block reference, or alone.

#include <array>
#include <span>
#include <string_view>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/object.h"

// One of a class's keywords: the first has the value 1, and each further one the next bit. Their padding is a part of
// them, because a block reference must keep its length. A value without a keyword is an `Internal_Error`.
template <class Self>
class WT_Block_Keyword : public WT_Class<Self> {
public:
    // Whether the text form may lack a known keyword, which then leaves the value as it is.
    static constexpr bool keyword_is_optional = false;
    static constexpr uint32_t initial = 1;

    WT_Block_Keyword() = default;
    WT_Block_Keyword(uint32_t value) : m_value(value) {}

    uint32_t get() const { return m_value; }
    void set(uint32_t value) { m_value = value; }
    friend bool operator==(const Self& a, const Self& b) { return a.get() == b.get(); }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    uint32_t m_value = Self::initial;
};

class WT_Block_Meaning : public WT_Block_Keyword<WT_Block_Meaning> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(BlockMeaning"}, .numbers = {0x0142}};
    enum : uint32_t { None = 1, Seal = 2, Stamp = 4, Label = 8, Redline = 16, Reserved1 = 32, Reserved2 = 64 };
    static constexpr std::string_view keywords[] = {"None     ", "Seal     ", "Stamp    ", "Label    ",
                                                    "Redline  ", "Reserved1", "Reserved2"};
    static constexpr bool keyword_is_optional = true;
    using WT_Block_Keyword::WT_Block_Keyword;
};

class WT_Encryption : public WT_Block_Keyword<WT_Encryption> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Encryption"}, .numbers = {0x0143}};
    enum : uint32_t { None = 1, Reserved1 = 2, Reserved2 = 4, Reserved3 = 8 };
    static constexpr std::string_view keywords[] = {"None     ", "Reserved1", "Reserved2", "Reserved3"};
    using WT_Block_Keyword::WT_Block_Keyword;
};

class WT_Orientation : public WT_Block_Keyword<WT_Orientation> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Orientation"}, .numbers = {0x0145}};
    enum : uint32_t { Always_In_Sync = 1, Always_Different = 2, Decoupled = 4 };
    static constexpr std::string_view keywords[] = {"Always_In_Sync  ", "Always_Different", "Decoupled       "};
    using WT_Block_Keyword::WT_Block_Keyword;
};

class WT_Alignment : public WT_Block_Keyword<WT_Alignment> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Alignment"}, .numbers = {0x0147}};
    enum : uint32_t {
        Align_Center = 1,
        Align_Title_Block = 2,
        Align_Top = 4,
        Align_Bottom = 8,
        Align_Left = 16,
        Align_Right = 32,
        Align_Top_Left = 64,
        Align_Top_Right = 128,
        Align_Bottom_Left = 256,
        Align_Bottom_Right = 512,
        Align_None = 1024,
    };
    static constexpr std::string_view keywords[] = {"Align_Center      ", "Align_Title_Block ", "Align_Top         ",
                                                    "Align_Bottom      ", "Align_Left        ", "Align_Right       ",
                                                    "Align_Top_Left    ", "Align_Top_Right   ", "Align_Bottom_Left ",
                                                    "Align_Bottom_Right", "Align_None        "};
    static constexpr uint32_t initial = Align_None;
    using WT_Block_Keyword::WT_Block_Keyword;
};

// The stream holds it in clear. One that begins with a zero byte is empty, and is written as all zeros.
class WT_Password : public WT_Class<WT_Password> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Psswd"}, .numbers = {0x014B}};
    static constexpr size_t length = 32;
    using Bytes = std::array<uint8_t, length>;

    WT_Password() = default;
    explicit WT_Password(const Bytes& bytes) : m_bytes(bytes) {}

    const Bytes& bytes() const { return m_bytes; }
    void set(const Bytes& bytes) { m_bytes = bytes; }
    void set(const WT_Password& other) { m_bytes = other.m_bytes; }
    // Cut or filled up with zeros. `Usage_Error` for a text that has no 8-bit form.
    WT_Result set(const WT_Counted_String& text);
    bool operator==(const WT_Password& other) const { return m_bytes == other.m_bytes; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    Bytes m_bytes{};
};

class WT_Guid : public WT_Class<WT_Guid> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Guid"}, .numbers = {0x014A}};
    struct Value {
        uint32_t data1;
        uint16_t data2, data3;
        std::array<uint8_t, 8> data4;

        auto operator<=>(const Value&) const = default;
    };

    WT_Guid() = default;
    WT_Guid(uint32_t data1, uint16_t data2, uint16_t data3, const std::array<uint8_t, 8>& data4)
        : m_value{data1, data2, data3, data4} {}

    const Value& get() const { return m_value; }
    void set(const Value& value) { m_value = value; }
    bool operator==(const WT_Guid& other) const { return m_value == other.m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    Value m_value{};
};
