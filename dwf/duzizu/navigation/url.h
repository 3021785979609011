#pragma once

// Hyperlinks. Within a stream each distinct link has a number, its index: the first use defines it, and later uses
// give the index alone. The register of indexes is `WT_Rendition::url_list`.

#include <map>
#include <memory>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/item_list.h"
#include "dwf/duzizu/object.h"

// One link. Copies share their texts, so a stream may refer to a long link any number of times at little cost.
class WT_URL_Item {
public:
    WT_URL_Item(int32_t index = -1, const WT_Counted_String& address = {}, const WT_Counted_String& friendly_name = {});
    void set(int32_t index, const WT_Counted_String& address, const WT_Counted_String& friendly_name) {
        *this = {index, address, friendly_name};
    }

    // -1 for none.
    int32_t index() const { return m_index; }
    const WT_Counted_String& address() const { return m_texts->address; }
    const WT_Counted_String& friendly_name() const { return m_texts->friendly_name; }
    WT_URL_Item with_index(int32_t index) const;

    // Only the texts count.
    bool operator==(const WT_URL_Item& other) const;
    struct Hash {
        size_t operator()(const WT_URL_Item& item) const noexcept { return item.m_texts->hash; }
    };

private:
    struct Texts {
        WT_Counted_String address, friendly_name;
        size_t hash;
    };
    int32_t m_index;
    std::shared_ptr<const Texts> m_texts;
};

// Links in order. Where several fit a lookup, the first is meant. Not thread-safe, even for reading.
class WT_URL_List : public w2d::List_Object<WT_Object::URL_List_ID> {
public:
    WT_URL_List() = default;
    // In a copy no link counts as emitted.
    WT_URL_List(const WT_URL_List& other) : List_Object(other), m_items(other.m_items) {}
    WT_URL_List& operator=(const WT_URL_List& other);

    size_t count() const { return m_items.size(); }
    bool is_empty() const { return m_items.empty(); }
    const WT_URL_Item& operator[](size_t position) const { return m_items[position]; }
    std::span<const WT_URL_Item> items() const { return m_items; }
    bool operator==(const WT_URL_List& other) const { return m_items == other.m_items; }

    void add_url(const WT_URL_Item& item) { m_items.push_back(item); }
    void remove_all();

    // Null, or the item until the list changes.
    const WT_URL_Item* find_index(int32_t index) const;
    // The index that stands for a link with the same texts, or -1.
    int32_t index_from_url(const WT_URL_Item& item) const;
    // The same, but a link that has no index yet is added with the next free one.
    int32_t register_url(const WT_URL_Item& item);

    // Whether the definition of that index has been written.
    bool index_exists(int32_t index) const;
    void set_emitted(int32_t index);
    // For another stream: all definitions are to be written again.
    void forget_written();

    // The links as the operand of an opcode, numbered by the register of the file's wanted rendition.
    WT_Result serialize(WT_File& file) const override;

private:
    struct Numbered {
        size_t position;
        bool emitted = false;
    };
    // Filled by the lookups: most lists hold a single link and are never searched, and a reader never asks by texts.
    struct Lookup {
        size_t indexes_covered = 0, texts_covered = 0;
        int32_t next_free = 0;
        std::map<int32_t, Numbered> by_index;
        std::unordered_map<WT_URL_Item, int32_t, WT_URL_Item::Hash> by_texts;
    };
    Lookup& lookup() const;

    std::vector<WT_URL_Item> m_items;
    mutable std::unique_ptr<Lookup> m_lookup;
};

// What the two attributes that carry links have in common.
class WT_Links {
public:
    const WT_URL_List& url_list() const { return m_links; }
    // Appends the link under its index in the register of the file's wanted rendition.
    void add_url(const WT_URL_Item& item, WT_File& file);

    int32_t incarnation() const { return m_incarnation; }
    void set_incarnation(WT_File& file);

protected:
    WT_Links() = default;
    explicit WT_Links(const WT_URL_Item& item) { m_links.add_url(item); }

    // With an `attribute_id`, the operand may hold one.
    WT_Result read_links(const WT_Opcode& opcode, WT_File& file, int32_t* attribute_id);
    WT_Result write_links(WT_File& file, std::string_view token, int32_t attribute_id) const;

    WT_URL_List m_links;
    int32_t m_incarnation = -1;
};

// The links of the drawables that follow.
class WT_URL : public WT_Attribute_Of<WT_URL>, public WT_Links {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(URL"}};

    WT_URL() = default;
    explicit WT_URL(const WT_URL_Item& item) : WT_Links(item) {}
    WT_URL(int32_t index, const WT_Counted_String& address, const WT_Counted_String& friendly_name)
        : WT_Links({index, address, friendly_name}) {}

    virtual void clear() { m_links.remove_all(); }

    auto fields() const { return std::tie(m_links); }
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override { return read_links(opcode, file, nullptr); }
};

// The links of an attribute, such as a layer. Synchronisation writes them just before that attribute.
class WT_Attribute_URL : public WT_Attribute_Of<WT_Attribute_URL>, public WT_Links {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(AttributeURL"}};

    WT_Attribute_URL() = default;
    explicit WT_Attribute_URL(const WT_Attribute& attribute) : m_attribute_id(attribute.class_id()) {}
    WT_Attribute_URL(const WT_Attribute& attribute, const WT_URL_Item& item)
        : WT_Links(item), m_attribute_id(attribute.class_id()) {}
    WT_Attribute_URL(const WT_Attribute& attribute, int32_t index, const WT_Counted_String& address,
                     const WT_Counted_String& friendly_name)
        : WT_Attribute_URL(attribute, {index, address, friendly_name}) {}

    // The class id of the attribute, or -1.
    int32_t attribute_id() const { return m_attribute_id; }
    int32_t& attribute_id() { return m_attribute_id; }
    // No links, and no attribute.
    virtual void clear();

    auto fields() const { return std::tie(m_incarnation, m_attribute_id, m_links); }
    WT_Result serialize(WT_File& file) const override { return write_links(file, opcodes.tokens[0], m_attribute_id); }

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    int32_t m_attribute_id = -1;
};
