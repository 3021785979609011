/*
 * Takes part names apart, resolves relative ones and decides which names may stand together in an
 * archive. The functions that return views point into the caller's text, which must outlive the
 * result. isSafe() is the base for the rest: escaped() leaves names alone that fail it, and
 * OPCPartNameSet refuses them.
 */
#include "dwf/opc/PartName.h"

#include <algorithm>
#include <cstdio>

#include "platform/text/ascii.h"

namespace DWFPackaging {

using namespace DWFCore;

namespace {

bool isHexDigit(char c) { return std::string_view("0123456789ABCDEFabcdef").find(c) != std::string_view::npos; }

}  // namespace

namespace OPCPartName {

// Without a "/", rfind() gives npos, and npos + 1 wraps to 0, which keeps the whole name.
std::u16string_view fileName(std::u16string_view name) { return name.substr(name.rfind(u'/') + 1); }

std::u16string_view extension(std::u16string_view name) {
    const std::u16string_view file = fileName(name);
    // Searching only the file name keeps a dot in a folder out of it: "/a.b/c" has no extension.
    const size_t dot = file.rfind(u'.');
    return dot == file.npos ? std::u16string_view() : file.substr(dot + 1);
}

std::u16string_view entryName(std::u16string_view name) { return name.substr(name.starts_with(u'/') ? 1 : 0); }

DWFString folderOf(std::u16string_view name) {
    const std::u16string_view entry = entryName(name);
    // The search for "/" starts at the "?", so a slash behind it does not count:
    // "/a/page.fpage?x/y" gives "/a/".
    return u"/" + DWFString(entry.substr(0, entry.rfind(u'/', entry.find(u'?')) + 1));
}

DWFString resolve(std::u16string_view name, std::u16string_view folder) {
    if (name.find_first_of(u":{") != name.npos) return name;

    if (name.starts_with(u'/')) folder = {};
    for (;;) {
        if (name.starts_with(u"./")) {
            name.remove_prefix(2);
        } else if (name.starts_with(u"../")) {
            name.remove_prefix(3);
            // "/a/b/" has size 5, so the search starts at index 3, finds the "/" at 2 and leaves
            // "/a/". This needs a folder that ends in "/". At "/" the folder stays, so "../"
            // cannot climb above the root.
            if (folder.size() > 1) folder = folder.substr(0, folder.rfind(u'/', folder.size() - 2) + 1);
        } else {
            // Only leading dots are resolved; "a/../b" keeps its middle segment.
            return DWFString(folder) + name;
        }
    }
}

DWFString relationshipsOf(std::u16string_view name) {
    const std::u16string_view file = fileName(name);
    const std::u16string_view folder = name.substr(0, name.size() - file.size());
    // "/a/b.xml" gives "/a/_rels/b.xml.rels".
    return DWFString(folder.empty() ? u"/" : folder) + u"_rels/" + file + u".rels";
}

bool isSafe(std::u16string_view name) {
    const auto forbidden = [](char16_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F) || c == u'\\' || c == u'?'; };
    if (std::ranges::any_of(name, forbidden)) return false;

    for (std::u16string_view rest = entryName(name);;) {
        const size_t slash = rest.find(u'/');
        const std::u16string_view segment = rest.substr(0, slash);
        // A trailing "/" leaves an empty last segment, so "/a/" fails, as does an empty name.
        if (segment.empty() || segment == u"." || segment == u"..") return false;
        if (slash == rest.npos) return true;
        rest.remove_prefix(slash + 1);
    }
}

DWFString escaped(std::u16string_view name) {
    if (!isSafe(name)) return name;

    const std::string bytes = DWFString(name).utf8();
    const auto isAllowed = [&](size_t at) {
        const char c = bytes[at];
        // "%20" stays, but "50%" becomes "50%25". Escaping a result again therefore changes
        // nothing.
        if (c == '%') return at + 2 < bytes.size() && isHexDigit(bytes[at + 1]) && isHexDigit(bytes[at + 2]);
        return c > ' ' && c <= '~' && std::string_view("\"#<>[]^`{|}").find(c) == std::string_view::npos;
    };
    std::string result;
    for (size_t at = 0; at < bytes.size(); ++at) {
        char escape[4] = {bytes[at]};
        // Each UTF-8 byte is escaped by itself: C3 A9 becomes "%C3%A9". Without the cast, a signed
        // char would print as a negative number with too many digits.
        if (!isAllowed(at)) std::snprintf(escape, sizeof escape, "%%%02X", static_cast<uint8_t>(bytes[at]));
        result += escape;
    }
    return result;
}

bool isPortable(std::u16string_view fileName) {
    // isSafe() must be asked separately, since escaped() returns an unsafe name unchanged and the
    // comparison would succeed.
    return isSafe(fileName) && !fileName.ends_with(u'.') && escaped(fileName) == fileName;
}

}  // namespace OPCPartName

bool OPCPartNameSet::tryClaim(std::u16string_view name) {
    if (!OPCPartName::isSafe(name)) return false;

    // "/A/b.xml" and "a/B.XML" both become "a/b.xml", so the second is refused.
    return m_names.insert(ascii::lowered(OPCPartName::entryName(name))).second;
}

void OPCPartNameSet::claim(std::u16string_view name) {
    if (tryClaim(name)) return;
    // tryClaim() does not say why it failed, so isSafe() is asked again to choose the message.
    const DWFString problem = OPCPartName::isSafe(name) ? u"Two parts have the same name [" : u"Invalid part name [";
    throw DWFUnexpectedException(problem + name + u"]");
}

}  // namespace DWFPackaging
