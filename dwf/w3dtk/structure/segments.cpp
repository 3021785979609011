/*
 * Codes the opcodes that open, close and reopen segments and that include, repeat or delete what
 * is in them. Each `fields` puts its members through the coder in one order for both directions,
 * and some log them afterwards. They share the toolkit's state: opening and reopening raise
 * `segment_depth`, closing lowers it, and the two geometry attribute opcodes keep flags there
 * about the group they enclose.
 */
#include "dwf/w3dtk/structure/segments.h"

#include <utility>

using namespace w3d;

namespace {

constexpr int first_conditional_version = 1150;
constexpr std::string_view conditional_tag = "Has_Condition_Length_Flag";

void log_index(Coder& io, int32_t index) {
    io.log(Log_Indices, [&] { return printed("[%d]", index); });
}

void log_name(Coder& io, const std::string& name) {
    if (!name.empty()) io.log(Log_Segments, [&] { return '<' + name + '>'; });
}

// Runs under `once`, so that an opcode resumed after `TK_NeedMoreData` does not change the depth
// twice.
void deepen(Coder& io, int levels) {
    io.once([&] { io.toolkit().state.segment_depth += levels; });
}

}  // namespace

void TK_Open_Segment::fields(Coder& io) {
    io.optional_text<uint8_t>("Length", "String", name);
    io.log(Log_Segments, [&] { return '(' + name + ')'; });
    deepen(io, 1);
}

void TK_Close_Segment::fields(Coder& io) { deepen(io, -1); }

TK_Status TK_Close_Segment::write_tags(BStreamFileToolkit& toolkit) {
    // If the tag does not succeed, this returns early and the object offset is kept for the next
    // try.
    if (TaggingEnabled(toolkit)) TK_TRY(toolkit.Tag(0));
    toolkit.state.object_offset.reset();  // it was said of this segment
    return TK_Ok;
}

void TK_Reopen_Segment::fields(Coder& io) {
    io.field("Index", index);
    log_index(io, index);
    deepen(io, 1);
}

// In binary, a first length of 0 announces the form with a condition. So an empty name needs that form too.
void TK_Referenced_Segment::fields(Coder& io) {
    // In binary, "wheel" alone goes out as 5 and the name. With the condition "far" it becomes 0,
    // 5, the name, 3 and the condition. The version is asked for only where the longer form is
    // wanted.
    const bool wanted = io.writing() && (!condition.empty() || (io.binary() && name.empty()));
    bool conditional = wanted && io.needs(first_conditional_version);
    size_t length = 0;
    if (io.binary()) {
        length = io.length<uint8_t>("Length", conditional ? 0 : name.size());
        io.check(io.reading() || conditional || length > 0, "a segment without a name needs a newer version");
        // This is where a reader learns the form. For a writer it changes nothing, since the check
        // above has ruled out a length of 0 in the short form.
        conditional = length == 0;
    } else {
        conditional = io.comes(conditional_tag, conditional);
        io.check(conditional || io.comes("Length", true),
                 "TK_Referenced_Segment::expected Has_Condition_Length_Flag: or Length");
        length = io.length(conditional ? conditional_tag : "Length", conditional ? 0 : name.size());
    }
    // The first length was only the mark of this form; the name's real length follows.
    if (conditional) length = io.length<uint8_t>("Length", name.size());
    io.text("String", name, length);
    log_name(io, name);
    if (!conditional) return;
    io.counted_text<uint8_t>("Condition_Length", "Condition", condition);
    log_name(io, condition);
}

void TK_Reference::fields(Coder& io) {
    io.field("Index", index);
    log_index(io, index);
    io.optional_text<uint8_t>("Condition_Length", "Condition", condition);
    log_name(io, condition);
}

TK_Instance::TK_Instance(int from_index, int from_variant, int to_index, int to_variant, int options,
                         const float* matrix)
    : Handler(TKE_Repeat_Object),
      from_index(from_index),
      from_variant(from_variant),
      to_index(to_index),
      to_variant(to_variant),
      options(uint8_t(options)) {
    // The caller's array must hold as many floats as the member. Without one the member keeps its
    // initial value, which is not an identity matrix.
    if (matrix) std::copy_n(matrix, this->matrix.size(), this->matrix.begin());
}

void TK_Instance::fields(Coder& io) {
    io.field("From_Index", from_index);
    io.field("From_Variant", from_variant);
    io.field("To_Index", to_index);
    io.field("To_Variant", to_variant);
    io.field("Options", options);
    io.matrix({"Matrix_0", "Matrix_4", "Matrix_8", "Matrix_12"}, matrix);
    io.log(Log_Indices, [&] { return printed("[%d:%d - %d:%d]", from_index, from_variant, to_index, to_variant); });
}

// The tag is made for the variant that the repeat brings about, not for the one it is taken from.
TK_Status TK_Instance::write_tags(BStreamFileToolkit& toolkit) {
    const OutdentScope beside_element(toolkit);
    return toolkit.Tag(to_variant);
}

void TK_Delete_Object::fields(Coder& io) {
    io.field("Index", index);
    log_index(io, index);
}

// A writer must know too: the Termination of the group does not end the document.
void TK_Geometry_Attributes::fields(Coder& io) {
    // A reader leaves the state alone here, as `Execute` sets the open flag for it.
    if (!io.writing()) return;
    io.toolkit().state.geometry_attributes_open = true;
    io.toolkit().state.geometry_attributes_closed = false;
}

TK_Status TK_Geometry_Attributes::Execute(BStreamFileToolkit& toolkit) {
    // The exchange sets the flag and tells whether it was set already. A group within a group is
    // reported, yet reading goes on. `TK_Continue` keeps the parser from stopping between a
    // geometry and its attributes.
    if (std::exchange(toolkit.state.geometry_attributes_open, true)) toolkit.Error("recursive geometry open");
    return TK_Continue;
}

// Opcodes that are only passed on, without a header, still bring the Termination of the group.
void TK_Close_Geometry_Attributes::fields(Coder& io) {
    // `geometry_attributes_open` stays as it is here, for readers and writers alike.
    Stream_State& state = io.toolkit().state;
    if (io.writing()) state.geometry_attributes_closed = state.header_seen;
}
