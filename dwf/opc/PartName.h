#pragma once

// Part names as text. A part name is absolute ("/a/b.xml"); its ZIP entry is the same without the first "/".
// Only escaped() changes a name. All others take names as they are.

#include <string>
#include <string_view>

#include "dwfcore/Hash.h"
#include "dwfcore/String.h"

namespace DWFPackaging {

namespace OPCPartName {

// The text behind the last "/"; all of it when there is none.
std::u16string_view fileName(std::u16string_view name);

// The text behind the last "." of the file name; empty when there is none.
std::u16string_view extension(std::u16string_view name);

std::u16string_view entryName(std::u16string_view name);

// The folder of a part, or of a piece of one ("/a/page.fpage?canvas"): "/a/". Always between two "/".
DWFCore::DWFString folderOf(std::u16string_view name);

// The part that a document in that folder means by a name: from "/a/b/", "c.png" is "/a/b/c.png", "../c.png" is
// "/a/c.png", and "/c.png" is itself. An address elsewhere and an expression in braces come back as they are.
DWFCore::DWFString resolve(std::u16string_view name, std::u16string_view folder);

// The name of the part that holds the relationships of the named one.
DWFCore::DWFString relationshipsOf(std::u16string_view name);

// False for a name that could lead out of the folder of whoever unpacks the archive, or that a reader would not find
// again: one with an empty, "." or ".." segment, a backslash, a "?" or a control character.
bool isSafe(std::u16string_view name);

// The name as it may stand in an archive, where other programs expect ASCII: blanks, "#", letters outside ASCII and the
// like become percent signs with two digits. Escapes stay as they are, and so does a name that is not safe.
DWFCore::DWFString escaped(std::u16string_view name);

// Whether every program takes the file name as it stands: it needs no escapes, and does not end in a dot.
bool isPortable(std::u16string_view fileName);

}  // namespace OPCPartName

// The names in use in one archive or folder. As in the file systems that archives are unpacked on, and as the
// packaging conventions demand, names that differ only in ASCII case are the same.
class OPCPartNameSet {
public:
    // False, and nothing is entered, for a name that is taken or not safe.
    bool tryClaim(std::u16string_view name);
    // The same, but throws DWFUnexpectedException.
    void claim(std::u16string_view name);

private:
    DWFCore::HashSet<std::u16string> m_names;
};

}  // namespace DWFPackaging
