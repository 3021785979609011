#include "dwf/duzizu/stream/header.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

constexpr int32_t first_version_with_default_font = 42;

WT_Font old_font(const char* name) { return {name, false, false, false, 0, 0, 0, 1024, 0, 1024, 1024, 0, 0}; }

std::string two_digits(int32_t number) { return {char('0' + number / 10 % 10), char('0' + number % 10)}; }

}  // namespace

WT_Result WT_DWF_Header::read(const WT_Opcode&, WT_File& file) {
    char text[6];
    WT_TRY(file.read(sizeof text, text));
    const bool digits = is_digit(text[0]) && is_digit(text[1]) && is_digit(text[3]) && is_digit(text[4]);
    if (!digits || text[2] != '.' || text[5] != ')') return WT_Result::Not_A_W2D_Stream;

    const auto number_at = [&](int i) { return (text[i] - '0') * 10 + (text[i + 1] - '0'); };
    file.rendition().drawing_info().set_version(number_at(0), number_at(3));
    const int32_t version = file.stream_version();
    if (version < WT_Color_Map::current_palette_version) file.rendition().color_map() = WT_Color_Map(version);
    if (version >= first_package_version && !file.options.w2d_stream) return WT_Result::Package_Not_Stream;
    // The font that the stream begins with follows the file's transform as those do that it names.
    if (file.options.apply_transform) {
        const auto height = WT_Font().height().value();
        file.rendition().font().height().set(trunc_i32(height * std::abs(file.options.transform.y_scale)));
    }
    return WT_Result::Success;
}

WT_Result WT_DWF_Header::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    const int32_t version = file.options.target_version;
    if (version < first_version_with_default_font) {
        // The two differ, so that the first text is preceded by a font.
        file.rendition().font() = old_font("undefined_font");
        // Readers do not agree on the font that such a stream begins with.
        file.rendition().font().doubt(WT_Font());
        file.wanted_rendition().font() = old_font("courier");
    }
    const std::string token(opcodes.tokens[version >= first_package_version]);
    return file.write_uncompressed(token + two_digits(version / 100) + '.' + two_digits(version) + ')');
}

WT_Result WT_End_Of_DWF::serialize(WT_File& file) const {
    return write_ascii(file, preamble, new_line, "(EndOfDWF)\r\n");
}
