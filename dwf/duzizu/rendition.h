#pragma once

// The attributes that drawables are drawn with: one of each class. A file has two of these; see file.h.

#include <cstdint>

#define WT_INCLUDE_MEMBERS
#include "dwf/duzizu/classes.def"

// The attributes of the page as a whole. Whoever changes one in the wanted rendition sets its bit in `changed`.
class WT_Rendition_Page_Group {
public:
    enum : uint32_t {
#define WT_PAGE_MEMBER(Name, field, id, bit) Name##_Bit = bit,
#include "dwf/duzizu/classes.def"
        All_Bits = 0x7FFFFF,
    };

    virtual ~WT_Rendition_Page_Group() = default;

    // Writes the changed members in the order of their bits. One that is refused doesn't keep the others back, and is
    // given up: all opcodes wait for this, the end of the stream too.
    virtual WT_Result sync(WT_File& file);

    // After an assignment of the group, all its members count as changed.
    class Changed_Bits {
    public:
        Changed_Bits() = default;
        Changed_Bits(const Changed_Bits&) = default;
        void operator=(const Changed_Bits&) { m_bits = All_Bits; }
        void operator=(uint32_t bits) { m_bits = bits; }
        void operator|=(uint32_t bits) { m_bits |= bits; }
        operator uint32_t() const { return m_bits; }

    private:
        uint32_t m_bits = 0;
    } changed;

#define WT_PAGE_MEMBER(Name, field, id, bit) WT_##Name field;
#include "dwf/duzizu/classes.def"
};

class WT_Rendition {
public:
    enum : uint32_t {
#define WT_MEMBER(Name, field, id, bit) Name##_Bit = bit,
#include "dwf/duzizu/classes.def"
        // A link on an attribute is only ever written together with that attribute.
        All_Bits = Attribute_URL_Bit - 1,
    };

    WT_Rendition() = default;
    // The wanted one of a file, which knows its copies.
    struct Wanted {
        WT_File& file;
    };
    explicit WT_Rendition(Wanted wanted) : m_original(this), m_file(&wanted.file) {}
    // A copy has no register of links.
    WT_Rendition(const WT_Rendition& other);
    // Puts back what a copy has saved, or takes over what another file has. The members that differ count as changed.
    // The register stays that of the file.
    WT_Rendition& operator=(const WT_Rendition& other);
    virtual ~WT_Rendition() = default;

    // For each member a pair, such as `color()`. The form that is not const marks the member as changed.
#define WT_MEMBER(Name, field, id, bit) \
    virtual WT_##Name& field() {        \
        touch(Name##_Bit);              \
        return m_##field;               \
    }                                   \
    virtual const WT_##Name& field() const { return m_##field; }
#include "dwf/duzizu/classes.def"

    virtual WT_Drawing_Info& drawing_info() { return m_drawing_info; }
    const WT_Drawing_Info& drawing_info() const { return m_drawing_info; }
    virtual WT_Rendition_Page_Group& page_group() { return m_page_group; }
    virtual WT_Plot_Info& plot_info() { return m_plot_info; }
    // The links that have a number in the stream.
    virtual WT_URL_List& url_list() { return m_url_list; }
    // When the link of an attribute is used up. That is no change to write.
    void clear_attribute_url() {
        attribute_url().clear();
        changed &= ~Attribute_URL_Bit;
    }

    // Writes the page group, then those changed members among `mask` that differ from the file's current ones.
    // They count as unchanged afterwards. One that is refused doesn't keep the others back, and is given up until it is
    // changed again, so it costs a caller who goes on only one drawable.
    virtual WT_Result sync(WT_File& file, uint32_t mask);

    // The bits of the members that are not equal to those of `other`.
    uint32_t differences(const WT_Rendition& other) const;
    // Makes the members that `bits` names what they are in `other`, also where their own assignment leaves some alone.
    void take(const WT_Rendition& other, uint32_t bits);

    uint32_t changed = 0;
    // Of the wanted rendition, about an attribute that a program writes by itself: whether another one has been set
    // here. That is written again before the next drawable. Otherwise what is written becomes the wanted one.
    bool insists(const WT_Attribute& attribute, const WT_Rendition& in_force);
    // In the second case, behind the assignment: the program has not set it here.
    void settle(const WT_Attribute& attribute) { m_touched &= ~bit_of(attribute.class_id()); }

protected:
    void touch(uint32_t bit) {
        changed |= bit;
        m_touched |= bit;
    }
    // The changed members among `bits`, lowest first.
    WT_Result sync_members(WT_File& file, uint32_t bits);

    uint32_t m_touched = 0;    // members that the program may have set since they were last written
    uint32_t m_insisting = 0;  // members that were set to something else than was in force

private:
    // Of a wanted rendition: whether a line pattern waits to be written that ends the dashes. A copy leaves them out.
    bool will_end_dashes() const;
    // 0 for a class that has no member.
    static uint32_t bit_of(int32_t class_id);
    const WT_Attribute& member(uint32_t bit) const;

    const WT_Rendition* m_original = nullptr;  // the wanted rendition that this is, or is a copy of
    WT_File* m_file = nullptr;                 // of the wanted rendition itself
    WT_Rendition_Page_Group m_page_group;
    WT_Drawing_Info m_drawing_info;
    WT_Plot_Info m_plot_info;
    WT_URL_List m_url_list;
#define WT_MEMBER(Name, field, id, bit) WT_##Name m_##field;
#include "dwf/duzizu/classes.def"
};
