/*
 * Codes a table of where the variants of tagged objects lie, with the same routines for reading
 * and writing. `fields` settles the format first, since that decides whether a pause table, a
 * compressed stretch or a single first pause is coded. `entries` then runs `entry` for each
 * object, which merges what it reads into the toolkit's `keys`. The locater only carries a size
 * and an offset between the stream and the toolkit's state.
 */
#include "dwf/w3dtk/structure/dictionary.h"

#include <utility>

using namespace w3d;

namespace {

// Each format holds what the one before it holds.
enum Format : uint8_t { Offsets = 0, Lengths_And_Boxes = 1, All_Pauses = 2, Compressed = 3 };

// Before version 710 only offsets go out. `Compressed` falls back to `All_Pauses`, which lays out
// the same entries without deflating them.
uint8_t format_to_write(const Coder& io) {
    const Options& options = io.toolkit().options;
    if (!io.since(710)) return Offsets;
    if (options.dictionary_format != Compressed) return uint8_t(options.dictionary_format);
    return !(options.write_flags & Write_Plain_Dictionary) && io.needs(1155) ? Compressed : All_Pauses;
}

// A reader adds to what it knows of the object already.
void entry(Coder& io, uint8_t format, int index) {
    BStreamFileToolkit& toolkit = io.toolkit();
    const int32_t stated = io.value<int32_t>("PlaceHolder", index);
    // A reader counts from the toolkit's first index: 5 stated with a first index of 100 means
    // 105. The sum is made in 64 bits, so a large stated number cannot overflow it.
    const int64_t position = io.reading() ? int64_t{stated} + toolkit.GetFirstIndex() : index;
    const bool held = stated >= 0 && toolkit.keys.holds(position);
    // A binary entry whose tag is unknown is still read through, to reach the next one, and then
    // dropped; in text it is an error.
    io.check(held || io.binary(), "dictionary entry without a tag");
    const KeyIndexMap::Record* known = held ? toolkit.keys.record(int(position)) : nullptr;
    KeyIndexMap::Record record = known ? *known : KeyIndexMap::Record{};

    uint8_t present = 0;
    // Bit k stands for variant k, and an offset of 0 means there is none: offsets for variants 0
    // and 1 give 1 | 2 = 3. When reading, the stream's bits replace these.
    for (int k = 0; k < KeyIndexMap::variant_count; ++k) present |= (record.variants[k].offset != 0) << k;
    io.field("Present", present);
    for (int k = 0; k < KeyIndexMap::variant_count; ++k) {
        if (!(present >> k & 1)) continue;
        std::array<int32_t, 2> place{record.variants[k].offset, format == Offsets ? 0 : record.variants[k].length};
        io.field("Extra_Variants", std::span(place).first(format == Offsets ? 1 : 2));
        if (place[0] >= 0) record.variants[k].offset = place[0];
        if (place[1] >= 0) record.variants[k].length = place[1];
    }

    uint8_t flags = 0;
    if (format != Offsets) {
        flags = io.value<uint8_t>("Extra_Options_And_Dictionary_Options",
                                  record.flags & toolkit.options.dictionary_options, Hex);
        if (flags) record.flags = flags;
        if (flags & KeyIndexMap::has_bounding) io.field("Bounds", record.bounding);
    }
    if (io.reading() && held && (present || flags)) toolkit.keys.set_record(position, record);
}

// The count goes out before the entries, so a writer first gathers the indices that are held.
void entries(Coder& io, uint8_t format) {
    const KeyIndexMap& keys = io.toolkit().keys;
    std::vector<int> indices;
    for (int index = 0; io.writing() && index < keys.size(); ++index) {
        if (keys.holds(index)) indices.push_back(index);
    }
    io.repeat(io.count("Count", indices.size()), [&](size_t i) { entry(io, format, io.writing() ? indices[i] : 0); });
}

}  // namespace

void TK_Dictionary::fields(Coder& io) {
    BStreamFileToolkit& toolkit = io.toolkit();
    Stream_State& state = toolkit.state;
    if (io.writing()) {
        io.check(std::in_range<int32_t>(state.opcode_offset), "stream too long for a dictionary");
        state.dictionary_offset = int32_t(state.opcode_offset);
    }

    const size_t format = io.count<uint8_t>("Format", io.writing() ? format_to_write(io) : 0, nullptr, Compressed);
    if (format >= All_Pauses) pauses(io);

    const bool deflated = format == Compressed && io.binary();
    if (deflated) {
        io.once([&] { io.check((io.reading() ? toolkit.StartDecompression() : toolkit.StartCompression()) == TK_Ok); });
    }
    entries(io, format);
    // The writer ends the compressed stretch here, so the closing offset lies outside it.
    if (deflated && io.writing()) io.pass(toolkit.StopCompression());

    if (format == Lengths_And_Boxes) {
        const int32_t first =
            io.value<int32_t>("First_Pause_Offset", state.pause_offsets.empty() ? 0 : state.pause_offsets.front());
        if (io.reading()) toolkit.SetInitialPause(first);
    }
    io.field("Dictionary_Offset", state.dictionary_offset);
}

void TK_Dictionary::pauses(Coder& io) {
    std::vector<int32_t>& offsets = io.toolkit().state.pause_offsets;
    const size_t count = io.count<uint16_t>("Pauses", offsets.size(), nullptr, limits::pauses);
    // A reader fills `m_pauses` and hands it over when it is whole, so the toolkit's table is not
    // replaced by half of one.
    io.array("Pause_Table", io.reading() ? m_pauses : offsets, count);
    io.decode([&] { offsets = std::move(m_pauses); });
}

void TK_Dictionary_Locater::fields(Coder& io) {
    io.field("Size", size);
    io.field("Offset", offset);
}

TK_Status TK_Dictionary_Locater::Execute(BStreamFileToolkit& toolkit) {
    toolkit.state.dictionary_size = size;
    toolkit.state.dictionary_offset = offset;
    return TK_Ok;
}

TK_Status TK_Dictionary_Locater::Interpret(BStreamFileToolkit& toolkit, int, int) {
    size = toolkit.state.dictionary_size;
    offset = toolkit.state.dictionary_offset;
    return TK_Ok;
}
