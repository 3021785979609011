/*
 * Runs the system's unzip and xmllint on a finished package, so that tests judge the bytes on disk
 * with tools independent of the writer. Unpacked extracts the file once, in its constructor, and
 * remembers the entry names with a leading slash, the form in which content types and references
 * name parts. Its queries read from the extracted folder and pull attributes out of the XML
 * through elementsWith. A package therefore has to be written completely before an Unpacked is
 * made from it.
 */
#pragma once

// A written package as other programs see it: unpacked by unzip.

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "dwf/package/writer/DWFXPackageWriter.h"
#include "tests/dwfx/sheets.h"
#include "tests/support/scratch.h"

namespace testing_support {

inline void write(DWFPackageWriter& writer, int level = 9) {
    writer.write(u"vendor", u"product", u"1.2", u"dwf vendor", u"3.4", level);
}

using Element = std::map<std::string, std::string>;

// The attributes of every element that has the attribute `key`.
inline std::vector<Element> elementsWith(std::string_view key, std::string xml) {
    struct Collector : DWFXMLCallback {
        void notifyStartElement(const char*, const char** attributes) override {
            if (!XMLAttributes(attributes).find(key)) return;
            Element& element = found.emplace_back();
            for (const auto [name, value] : XMLAttributes(attributes)) element.emplace(name, value);
        }
        std::string_view key;
        std::vector<Element> found;
    } collector;
    // The collector holds only a view of the key, which suffices because parsing ends before this
    // function returns.
    collector.key = key;
    parseInto(collector, std::move(xml));
    return collector.found;
}

inline Texts valuesOf(const std::string& key, std::string xml) {
    Texts values;
    for (Element& element : elementsWith(key, std::move(xml))) values.push_back(element[key]);
    return values;
}

class Unpacked {
public:
    explicit Unpacked(const DWFFile& package) {
        const std::string file = shellWord(package.name().utf8());
        // With -o unzip overwrites without asking, so two entries of one name do not stall the
        // test here; expectSound reports them.
        const CommandResult unpacking = runCommand("unzip -qo " + file + " -d " + shellWord(m_folder.path()));
        EXPECT_EQ(unpacking.status, 0) << unpacking.output;
        std::istringstream listing(runCommand("unzip -Z1 " + file).output);
        for (std::string entry; std::getline(listing, entry);) m_parts.push_back("/" + entry);
    }

    const std::filesystem::path& folder() const { return m_folder.path(); }
    // The slash is cut off to make the path relative to the folder: "/a/b.xml" is read from
    // a/b.xml inside it.
    std::string bytes(const std::string& part) const { return readFile(m_folder / part.substr(1)); }

    // In the order of the archive.
    Texts parts(std::string_view suffix = {}) const {
        Texts found;
        for (const std::string& part : m_parts)
            if (part.ends_with(suffix)) found.push_back(part);
        return found;
    }

    // An entry for the exact part name wins, so extensions are searched second. "/a/b.png" matches
    // the extension "png" by its suffix ".png"; a part that neither covers gets an empty string.
    std::string contentType(const std::string& part) const {
        for (Element& entry : elementsWith("PartName", bytes("/[Content_Types].xml")))
            if (entry["PartName"] == part) return entry["ContentType"];
        for (Element& entry : elementsWith("Extension", bytes("/[Content_Types].xml")))
            if (part.ends_with("." + entry["Extension"])) return entry["ContentType"];
        return {};
    }

    // Every entry is there once and has a content type, XML is well-formed, and every reference has its target.
    void expectSound() const {
        EXPECT_EQ(std::set(m_parts.begin(), m_parts.end()).size(), m_parts.size());
        std::string documents;
        for (const std::string& part : m_parts) {
            const std::string type = contentType(part);
            EXPECT_NE(type, "") << part;
            // Fixed pages skip both the reference check and the lint below.
            if (!type.ends_with("xml") || type == DWFString(DWFXXML::kFixedPageMIME).utf8()) continue;

            documents += " '." + part + "'";
            // An href is followed only if it contains dwf/documents; a value of the other three
            // keys must name a part.
            for (const char* key : {"Target", "Source", "ImageSource", "href"})
                for (const std::string& reference : valuesOf(key, bytes(part)))
                    if (key[0] != 'h' || reference.find("dwf/documents") != reference.npos) expectTarget(reference);
        }
        const CommandResult lint =
            runCommand("cd " + shellWord(folder()) + " && xmllint --noout --nowarning" + documents);
        EXPECT_EQ(lint.status, 0) << lint.output;
    }

private:
    // "/a.xml?n" asks for exactly one part "/a.xml" and, inside it, exactly one element whose Name
    // is "n".
    void expectTarget(const std::string& reference) const {
        const size_t mark = reference.find('?');
        const std::string part = reference.substr(0, mark);
        EXPECT_EQ(std::ranges::count(m_parts, part), 1) << reference;
        if (mark == reference.npos) return;
        EXPECT_EQ(std::ranges::count(valuesOf("Name", bytes(part)), reference.substr(mark + 1)), 1) << reference;
    }

    Scratch m_folder;
    Texts m_parts;
};

}  // namespace testing_support
