#include "dwf/w3dtk/attributes/references.h"

using namespace w3d;

namespace {

// `path` up to and including its last separator.
std::string_view folder_of(std::string_view path) { return path.substr(0, path.find_last_of("/\\") + 1); }

// Whether `path` begins with that part and a separator.
bool begins_with_part(std::string_view path, std::string_view part) {
    return path.starts_with(part) && path.find_first_of("/\\") == part.size();
}

// Takes the last part off a folder, unless that would not lead to its parent.
bool leave(std::string_view& folder) {
    const std::string_view path = folder.substr(0, folder.size() - 1);
    const std::string_view parent = folder_of(path), last = path.substr(parent.size());
    if (last.empty() || last == "." || last == ".." || last.ends_with(':')) return false;
    folder = parent;
    return true;
}

std::string resolved(std::string_view reference, std::string_view referrer) {
    if (reference.find(':') != reference.npos || reference.starts_with('/')) return std::string(reference);
    std::string_view folder = folder_of(referrer);
    while (!folder.empty()) {
        if (begins_with_part(reference, ".")) {
            reference.remove_prefix(2);
        } else if (begins_with_part(reference, "..") && leave(folder)) {
            reference.remove_prefix(3);
        } else {
            break;
        }
    }
    return std::string(folder).append(reference);
}

}  // namespace

// A file name ends at a zero byte.
TK_Status TK_External_Reference::Execute(BStreamFileToolkit& toolkit) {
    return toolkit.AddExternalReference(resolved(string.c_str(), toolkit.GetCurrentFile()), toolkit.GetContext());
}

void W3D_Image::Reset() {
    name.clear();
    Handler::Reset();
}

void W3D_Image::fields(Coder& io) {
    const OutdentScope beside_tags(io.toolkit());
    if (io.binary() || io.comes("Name_Length", !name.empty())) io.optional_text<uint8_t>("Name_Length", "Name", name);
    io.field("Width", width);
    io.field("Height", height);
    io.field("Bits_Per_Pixel", bits_per_pixel);
}
