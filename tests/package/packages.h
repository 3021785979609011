#pragma once

// Packages and documents for tests, put together by hand so that they owe nothing to the writers.

#include <zlib.h>

#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>
#include <vector>

#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwfcore/BufferStream.h"
#include "tests/core/failure.h"

namespace DWFPackaging::test {

inline constexpr unsigned kInManifest = DWFXMLSerializable::eManifest;
inline constexpr unsigned kInDescriptor = DWFXMLSerializable::eDescriptor;
inline const std::string kHeader = "(DWF V06.00)";

using Entries = std::map<std::string, std::string>;

// Stored entries. Unless `claimedSize` is 0, each says that it has this size.
inline std::string zipOf(const Entries& entries, uint32_t claimedSize = 0) {
    const auto words = [](size_t bytes, std::initializer_list<size_t> values) {
        std::string text;
        for (const size_t value : values) text.append(reinterpret_cast<const char*>(&value), bytes);
        return text;
    };
    std::string body, directory;
    for (const auto& [name, bytes] : entries) {
        const size_t crc = crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
        const std::string common = words(2, {20, 0, 0, 0, 0}) +
                                   words(4, {crc, bytes.size(), claimedSize ? claimedSize : bytes.size()}) +
                                   words(2, {name.size(), 0});
        directory += "PK\1\2" + words(2, {20}) + common + words(2, {0, 0, 0}) + words(4, {0, body.size()}) + name;
        body += "PK\3\4" + common + name + bytes;
    }
    return body + directory + "PK\5\6" + words(2, {0, 0, entries.size(), entries.size()}) +
           words(4, {directory.size(), body.size()}) + words(2, {0});
}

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
