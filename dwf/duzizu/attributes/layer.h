#pragma once

#include <map>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/item_list.h"

// The layer of the drawables that follow. The first opcode with a number gives the name; later ones carry the number
// alone and are read with an empty name, which `WT_File::layer_list` can supply.
class WT_Layer : public WT_Attribute_Of<WT_Layer> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\xAC", .tokens = {"(Layer"}};

    WT_Layer() = default;
    WT_Layer(WT_File& file, int32_t number, const WT_Counted_String& name = {}) : m_number(number) { set(name, file); }

    // Renames the layer, which takes a new incarnation from the file.
    void set(const WT_Counted_String& name, WT_File& file);

    int32_t layer_number() const { return m_number; }
    void set_layer_number(int32_t number) { m_number = number; }
    const WT_Counted_String& layer_name() const { return m_name; }
    // For the application; no stream carries it.
    bool flag() const { return m_flag; }
    void set_flag(bool flag) { m_flag = flag; }
    int32_t incarnation() const { return m_incarnation; }
    auto fields() const { return std::tie(m_number, m_name); }

    // Also enters the layer in the file's list.
    static WT_Result default_callback(WT_Layer& layer, WT_File& file);
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    int32_t m_number = 0;
    WT_Counted_String m_name;
    bool m_flag = true;
    int32_t m_incarnation = -1;
};

// The layers that a stream has defined so far, one for each number. They keep their addresses.
class WT_Layer_List : public w2d::List_Object<WT_Object::Layer_List_ID> {
public:
    // Keeps a copy in place of any layer of that number, unless that would lose a name to a nameless reference.
    // Returns the layer in the list.
    WT_Layer* add_layer(const WT_Layer& layer);
    // The layer of that number, or null.
    WT_Layer* layer_at_index(int32_t number);

    size_t count() const { return m_layers.size(); }
    bool is_empty() const { return m_layers.empty(); }
    const std::map<int32_t, WT_Layer>& by_number() const { return m_layers; }
    void remove_all() { m_layers.clear(); }

private:
    std::map<int32_t, WT_Layer> m_layers;  // not hashed, since a stream could choose numbers that collide
};
