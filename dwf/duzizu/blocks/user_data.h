#pragma once

// Bytes that a stream carries for others. Where a constructor is told not to copy them, they are borrowed.

#include "dwf/duzizu/blocks/blockref.h"
#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/held_array.h"
#include "dwf/duzizu/item_list.h"
#include "dwf/duzizu/object.h"

class WT_Guid_List : public WT_Class<WT_Guid_List>, public WT_Item_List<WT_Guid> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(GuidList"}, .numbers = {0x0168}};

    // The whole length of the binary form.
    uint32_t binary_length() const { return static_cast<uint32_t>(12 + 24 * count()); }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

// A signature over blocks. Writing one into a stream from version 6.00 is a `Usage_Error`.
class WT_SignData : public WT_Class<WT_SignData> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(SignData"}, .numbers = {0x0166}};

    WT_SignData() = default;
    WT_SignData(const WT_Guid_List& guids, int32_t size, const uint8_t* data, bool copy)
        : m_guids(guids), m_data(size, data, copy) {}

    const WT_Guid_List& guid_list() const { return m_guids; }
    int32_t data_size() const { return m_data.size(); }
    const uint8_t* data() const { return m_data.data(); }
    // For each GUID in turn, the entries of the file's directory that have it.
    WT_BlockRef_List signed_blocks(WT_File& file) const;

    // Other writers get the size field wrong.
    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override { return read_operands(opcode, file); }
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Guid_List m_guids;
    w2d::Held_Array<uint8_t> m_data;
};

// An application's own data. The stream has one byte for each character of the description: one with a character
// above 255 cannot be written (`Usage_Error`).
class WT_UserData : public WT_Class<WT_UserData> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(UserData"}, .numbers = {0x0162}};

    WT_UserData() = default;
    explicit WT_UserData(const WT_Counted_String& description) : m_description(description) {}
    WT_UserData(const WT_Counted_String& description, int32_t size, const uint8_t* data, bool copy)
        : m_description(description), m_data(size, data, copy) {}

    const WT_Counted_String& description() const { return m_description; }
    int32_t data_size() const { return m_data.size(); }
    const uint8_t* data() const { return m_data.data(); }
    void set_description(const WT_Counted_String& description) { m_description = description; }
    // Copies the bytes.
    WT_Result set_data(int32_t size, const uint8_t* data);

    // Other writers get the size field wrong.
    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override { return read_operands(opcode, file); }
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Counted_String m_description;
    w2d::Held_Array<uint8_t> m_data;
};
