/*
 * Reads, writes and lists layers. A layer that is read becomes the file's current one and enters
 * its list by number. The writer consults the same list to decide whether a name has to go out or
 * the number will do.
 */
#include "dwf/duzizu/attributes/layer.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

void WT_Layer::set(const WT_Counted_String& name, WT_File& file) {
    m_incarnation = file.new_incarnation();
    m_name = name;
}

WT_Result WT_Layer::default_callback(WT_Layer& layer, WT_File& file) {
    WT_Layer_List& layers = file.layer_list();
    const size_t known = layers.count();
    current<WT_Layer>(file) = layer;
    layers.add_layer(layer);
    // Writers may repeat a name any number of times, and a short one is paid for with its layer.
    const size_t name_bytes = layer.m_name.footprint();
    // The count grows only for a number that was not listed. A new number, or a name of more than
    // twice the size of a layer, is charged to the budget.
    if (layers.count() == known && name_bytes <= 2 * sizeof layer) return WT_Result::Success;
    return file.budget.keep(sizeof layer + name_bytes);
}

WT_Result WT_Layer::read(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(opcode.type() == WT_Opcode::Single_Byte ? file.read_count(m_number)
                                                   : read_ascii(file, m_number, m_name, closing(opcode)));
    m_incarnation = file.new_incarnation();
    return WT_Result::Success;
}

WT_Result WT_Layer::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    enter_force(*this, file);
    const WT_Layer* const known = file.layer_list().layer_at_index(m_number);
    if (!known || (!m_name.empty() && m_name != known->m_name)) {
        WT_TRY(write_ascii(file, new_line, "(Layer ", m_number, ' ', m_name, ')'));
        // Inside a macro the name is written but not listed, so a later use outside still writes
        // it.
        if (!file.in_macro) file.layer_list().add_layer(*this);
        return WT_Result::Success;
    }
    if (file.options.allow_binary_data && fits_count(m_number)) return write_binary(file, '\xAC', as_count(m_number));
    return write_ascii(file, new_line, "(Layer ", m_number, " )");
}

WT_Layer* WT_Layer_List::add_layer(const WT_Layer& layer) {
    WT_Layer& listed = m_layers[layer.layer_number()];
    // With 5 listed as "Walls", a nameless 5 changes nothing, while 5 as "Doors" replaces it. A
    // new number starts with an empty name here, so its layer is copied.
    if (listed.layer_name().empty() || !layer.layer_name().empty()) listed = layer;
    return &listed;
}

WT_Layer* WT_Layer_List::layer_at_index(int32_t number) {
    const auto found = m_layers.find(number);
    return found == m_layers.end() ? nullptr : &found->second;
}
