#pragma once

// When a drawing, or the document that it was made from, was created and changed. Reading one of the four leaves it in
// the drawing information of the current rendition. All values are carried as they are, never interpreted.

#include <string_view>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/object.h"

class WT_Time_Info : public WT_Object {
public:
    WT_Time_Info() = default;
    WT_Time_Info(int32_t seconds, const WT_Counted_String& date) : m_seconds(seconds), m_date(date) {}

    int32_t seconds() const { return m_seconds; }
    // The time in the words of whoever wrote the stream.
    const WT_Counted_String& string() const { return m_date; }
    const WT_Counted_String& guid() const { return m_guid; }

    void set(int32_t seconds, const WT_Counted_String& date) {
        m_seconds = seconds;
        m_date = date;
    }
    void set_string(const WT_Counted_String& date) { m_date = date; }
    void set_guid(const WT_Counted_String& guid) { m_guid = guid; }

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
    WT_Result write(WT_File& file, std::string_view token) const;

private:
    int32_t m_seconds = 0;
    WT_Counted_String m_date;
    WT_Counted_String m_guid;
};

template <class Self>
class WT_Time_Info_Of : public WT_Class<Self, WT_Time_Info> {
public:
    using WT_Class<Self, WT_Time_Info>::WT_Class;

    WT_Result serialize(WT_File& file) const override { return this->write(file, Self::opcodes.tokens[0]); }
    static WT_Result default_callback(Self& time, WT_File& file);
};

class WT_Creation_Time : public WT_Time_Info_Of<WT_Creation_Time> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Created"}};
    static constexpr uint32_t pending_bit = 0x10;
    using WT_Time_Info_Of::WT_Time_Info_Of;
};

class WT_Modification_Time : public WT_Time_Info_Of<WT_Modification_Time> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Modified"}};
    static constexpr uint32_t pending_bit = 0x20;
    using WT_Time_Info_Of::WT_Time_Info_Of;
};

class WT_Source_Creation_Time : public WT_Time_Info_Of<WT_Source_Creation_Time> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(SourceCreated"}};
    static constexpr uint32_t pending_bit = 0x80;
    using WT_Time_Info_Of::WT_Time_Info_Of;
};

class WT_Source_Modification_Time : public WT_Time_Info_Of<WT_Source_Modification_Time> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(SourceModified"}};
    static constexpr uint32_t pending_bit = 0x100;
    using WT_Time_Info_Of::WT_Time_Info_Of;
};

// A time of 64 bits, as block references carry it.
class WT_FileTime : public WT_Class<WT_FileTime> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Time"}, .numbers = {0x014D}};

    WT_FileTime() = default;
    WT_FileTime(uint32_t low, uint32_t high) : m_low(low), m_high(high) {}

    uint32_t low() const { return m_low; }
    uint32_t high() const { return m_high; }
    bool operator==(const WT_FileTime& other) const { return m_low == other.m_low && m_high == other.m_high; }

    WT_Result serialize(WT_File& file) const override;
    // Only the opcode, with nothing synchronised before it: for a time inside another opcode.
    WT_Result serialize_nested(WT_File& file) const;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    uint32_t m_low = 0;
    uint32_t m_high = 0;
};
