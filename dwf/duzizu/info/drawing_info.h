#pragma once

#include <cstdint>
#include <tuple>

#include "dwf/duzizu/info/informational.h"
#include "dwf/duzizu/info/timestamp.h"
#include "dwf/duzizu/info/units.h"
#include "dwf/duzizu/navigation/view.h"

// What is known about a drawing as a whole: the version of its stream, and one object of each class that describes it.
// Members are named by their class, as in `info.get<WT_Author>().text()`.
class WT_Drawing_Info {
public:
    virtual ~WT_Drawing_Info() = default;

    // Of the stream being read; 0 before its header.
    int32_t major_version() const { return m_major; }
    int32_t minor_version() const { return m_minor; }
    int32_t version() const { return m_major * 100 + m_minor; }
    // A new stream begins: all members are pending.
    void set_version(int32_t major, int32_t minor);

    template <class Member>
    const Member& get() const {
        return std::get<Member>(m_members);
    }
    // Marks the member as pending.
    template <class Member>
    Member& edit() {
        pending |= Member::pending_bit;
        return std::get<Member>(m_members);
    }

    // Writes the pending members, after which none is pending. The first failure is the answer.
    virtual WT_Result serialize_pending(WT_File& file);
    // For another stream: the named views are to be written again.
    void forget_written() { std::get<WT_Named_View_List>(m_members).forget_written(); }

    // No opcode leads here.
    static WT_Result default_callback(WT_Drawing_Info&, WT_File&) { return WT_Result::Success; }

    uint32_t pending = 0;  // the `pending_bit` of each member that is still to be written

private:
    int32_t m_major = 0;
    int32_t m_minor = 0;
    // In the order in which they are written.
    std::tuple<WT_Author, WT_Comments, WT_Creator, WT_Creation_Time, WT_Description, WT_Modification_Time,
               WT_Source_Filename, WT_Source_Creation_Time, WT_Source_Modification_Time, WT_Named_View_List, WT_Units,
               WT_Copyright, WT_Keywords, WT_Title, WT_Subject>
        m_members;
};
