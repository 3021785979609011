/*
 * Turns a face that HarfBuzz holds into the bytes of a font file, whole or cut down to some
 * characters. Loading by name asks the finder for a font and passes it to the overload for a found
 * one, which takes a collection apart if need be. Subsetting searches for no font: it parses the
 * bytes it is given, so what a load returned can be its input. Results leave through copyOut,
 * which gives the caller a copy and makes an empty blob a failure.
 */
#include "platform/text/font_file.h"

#include <hb-subset.h>
#include <hb.h>

#include <string_view>

#include "platform/text/font_finder.h"
#include "platform/text/limits.h"
#include "platform/text/owned.h"
#include "platform/text/unicode.h"

namespace {

using Blob = text::Owned<hb_blob_t, hb_blob_destroy>;
using Face = text::Owned<hb_face_t, hb_face_destroy>;

std::string_view bytesOf(const Blob& blob) {
    unsigned length;
    const char* bytes = hb_blob_get_data(blob.get(), &length);
    return {bytes, length};
}

bool copyOut(const Blob& blob, std::vector<uint8_t>& file) {
    const std::string_view bytes = bytesOf(blob);
    file.assign(bytes.begin(), bytes.end());
    return !file.empty();
}

// A file with the tables of one face of a collection.
Blob separate(hb_face_t* face) {
    // Without room for tags the call just returns their number; the second call fills the vector.
    unsigned count = hb_face_get_table_tags(face, 0, nullptr, nullptr);
    std::vector<hb_tag_t> tags(count);
    hb_face_get_table_tags(face, 0, &count, tags.data());
    const Face builder(hb_face_builder_create());
    for (const hb_tag_t tag : tags) {
        // The builder takes its own reference to the table, so the temporary blob may go at once.
        hb_face_builder_add_table(builder.get(), tag, Blob(hb_face_reference_table(face, tag)).get());
    }
    return Blob(hb_face_reference_blob(builder.get()));
}

}  // namespace

bool LoadFontFile(const char16_t* face, std::vector<uint8_t>& file) {
    const text::Font* font = text::findFont({.name = face ? face : u""});
    return font && LoadFontFile(*font, file);
}

bool LoadFontFile(const text::Font& font, std::vector<uint8_t>& file) {
    hb_face_t* tables = hb_font_get_face(font.shaper());
    const Blob whole(hb_face_reference_blob(tables));
    return bytesOf(whole).starts_with("ttcf") ? copyOut(separate(tables), file) : copyOut(whole, file);
}

bool SubsetFont(const std::vector<uint8_t>& file, const std::u16string& characters, std::vector<uint8_t>& subset) {
    // The blob borrows the vector's bytes, which must outlive the faces made from them.
    const Blob blob(hb_blob_create(reinterpret_cast<const char*>(file.data()), static_cast<unsigned>(file.size()),
                                   HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    const Face face(hb_face_create(blob.get(), 0));
    const text::Owned<hb_subset_input_t, hb_subset_input_destroy> request(hb_subset_input_create_or_fail());
    // Bytes that cannot be parsed give an empty face and not null, hence the count of glyphs.
    if (!request || hb_face_get_glyph_count(face.get()) == 0) return false;

    hb_subset_input_set_flags(request.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    hb_set_t* kept = hb_subset_input_unicode_set(request.get());
    for (std::u16string_view rest = characters; !rest.empty();) hb_set_add(kept, unicode::take(rest));
    // A set that runs out of memory drops additions silently, so one check after the loop covers
    // them all.
    if (!hb_set_allocation_successful(kept)) throw std::bad_alloc();
    // The subsetter does not survive every failed allocation, so it is not started without room to spare.
    ::operator delete(::operator new(2 * file.size() + text::limits::kSubsetterBytes));
    const Face cut(hb_subset_or_fail(face.get(), request.get()));
    return cut && copyOut(Blob(hb_face_reference_blob(cut.get())), subset);
}
