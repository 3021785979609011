#pragma once

// Packages and documents for tests, put together by hand so that they owe nothing to the writers.

#include <initializer_list>
#include <string>
#include <vector>

#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwfcore/BufferStream.h"
#include "tests/core/failure.h"
#include "tests/support/zip.h"

namespace DWFPackaging::test {

inline constexpr unsigned kInManifest = DWFXMLSerializable::eManifest;
inline constexpr unsigned kInDescriptor = DWFXMLSerializable::eDescriptor;
inline const std::string kHeader = "(DWF V06.00)";

using testing_support::Entries;
using testing_support::zipOf;

// A reader over bytes in memory.
struct Package {
    explicit Package(std::string bytes, DWFString password = {})
        : stream(std::move(bytes)), reader(stream, std::move(password)) {}
    explicit Package(const Entries& entries) : Package(kHeader + zipOf(entries)) {}

    DWFPackageReader::tPackageInfo info() {
        DWFPackageReader::tPackageInfo info;
        reader.getPackageInfo(info);
        return info;
    }
    DWFSection& firstSection() { return *reader.getManifest()->getSections()->get(); }

    DWFBufferInputStream stream;
    DWFPackageReader reader;
};

inline void parse(DWFXMLReader& reader, std::string document) {
    DWFBufferInputStream stream(std::move(document));
    reader.parse(stream);
}

// Name, value, name, value ... as the parser hands them over.
struct AttributeList : std::vector<const char*> {
    AttributeList(std::initializer_list<const char*> texts) : vector(texts) { push_back(nullptr); }
    operator const char**() { return data(); }
};

inline std::string written(DWFXMLSerializable& element, unsigned flags) {
    DWFUUID ids;
    DWFBufferOutputStream output(256);
    DWFXMLSerializer serializer(ids);
    serializer.attach(output);
    element.serializeXML(serializer, flags);
    serializer.detach();
    return output.release();
}

// Without the ids that "Properties" elements are given when they are written.
inline std::string withoutNewIds(std::string document) {
    for (size_t at; (at = document.find("Properties id=\"")) != document.npos;)
        document.erase(at + 10, document.find('"', at + 15) - at - 9);
    return document;
}

// One text of each element, such as &DWFResource::href, with blanks between them.
template <class Elements, class Text>
std::string listed(const Elements& elements, Text text) {
    std::string list;
    for (auto* element : elements) list += (list.empty() ? "" : " ") + (element->*text)().utf8();
    return list;
}

}  // namespace DWFPackaging::test
