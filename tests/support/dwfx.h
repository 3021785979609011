/*
 * Builds DWFx packages as a map from part name to content and can pack them into a ZIP archive.
 * For every Sheet, dwfxParts has addSheet write the sheet's own parts and then lists it twice, in
 * the DWF manifest and in the XPS document, so that both ways lead to the same page. Strings go
 * into the XML unescaped, so they must already be valid there, inside single quotes where they are
 * attributes.
 */
#pragma once

// DWFx packages by hand, which XPS viewers show too. The parts of sheet N lie in the folder "N/".

#include <map>
#include <string>
#include <vector>

#include "tests/support/scratch.h"

namespace testing_support {

using Parts = std::map<std::string, std::string>;

// Every member has a default, so a test names just what it wants to differ.
struct Sheet {
    std::string markup = {};    // inside the root Canvas
    std::string sideFile = {};  // inside its root, where names are "N" and a number; empty for none
    // 1000 units to the inch, so that the markup has y = 6000 - y.
    std::string paper = "<Paper units='in' width='8' height='6'/>";
    // A 4 by 4 matrix that takes 1000 units to 1 inch of paper. The page's 0.096 does the same for
    // XPS, where an inch is 96 units, so the two scales belong together.
    std::string transform = "0.001 0 0 0 0 0.001 0 0 0 0 1 0 0 0 0 1";
    // Names are relative to the sheet's folder, which addSheet puts in front.
    Parts parts = {};
    std::string type = "com.rovuzoda.dwf.ePlot";
};

// The target must start with a slash, which is cut off for the Id because an XML Id may not
// contain one: "/a.fdseq" gives "a.fdseq".
inline std::string relationship(const std::string& type, const std::string& target) {
    return "<Relationship Id='" + target.substr(1) + "' Type='" + type + "' Target='" + target + "'/>";
}

inline void addSheet(Parts& all, const std::string& folder, const Sheet& sheet) {
    const std::string types = "http://example.org/dwfx/2007/relationships/";
    std::string resources =
        "<GraphicResource role='2d streaming graphics' mime='application/vnd.zevo-package.dwfx-fixedpage+xml' href='/" +
        folder + "page.fpage?dwfresource_1' transform='" + sheet.transform + "'>";
    // The side file is tied to the graphics by its objectId, which must match that of the
    // extension resource below.
    if (!sheet.sideFile.empty()) {
        all[folder + "side.xml"] = "<W2X VersionMajor='7' VersionMinor='0' NamePrefix='N'>" + sheet.sideFile + "</W2X>";
        resources += "<Relationships><Relationship objectId='side' type='" + types +
                     "graphics2dextensionresource'/></Relationships>";
    }
    resources +=
        "</GraphicResource><Resource role='2d graphics extension' objectId='side' href='/" + folder + "side.xml'/>";
    for (const auto& [name, bytes] : sheet.parts) {
        all[folder + name] = bytes;
        resources += "<Resource role='raster reference' href='/" + folder + name + "'/>";
    }
    all[folder + "descriptor.xml"] =
        "<Page version='1.2'>" + sheet.paper + "<Resources>" + resources + "</Resources></Page>";
    // The outer Canvas carries the name that the descriptor's href asks for, so the two must
    // change together. The size is 8 by 6 inches at 96 units each.
    all[folder + "page.fpage"] =
        "<FixedPage xmlns='http://schemas.microsoft.com/xps/2005/06' Width='768' Height='576'>"
        "<Canvas Name='dwfresource_1' RenderTransform='0.096,0,0,0.096,0,0'><Canvas>" +
        sheet.markup + "</Canvas></Canvas></FixedPage>";
}

inline Parts dwfxParts(const std::vector<Sheet>& sheets) {
    Parts all;
    std::string sections, pages;
    // Sheets are numbered from 1, and sections and pages are listed in the same order.
    for (int number = 1; const Sheet& sheet : sheets) {
        const std::string folder = std::to_string(number++) + "/";
        addSheet(all, folder, sheet);
        sections += "<Section type='" + sheet.type + "' name='" + folder + "'><Toc><Resource role='descriptor' " +
                    "mime='text/xml' href='/" + folder + "descriptor.xml'/></Toc></Section>";
        pages += "<PageContent Source='/" + folder + "page.fpage'/>";
    }
    all["_rels/.rels"] = "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'>" +
                         relationship("http://example.org/dwfx/2007/relationships/documentsequence", "/a.dwfseq") +
                         relationship("http://schemas.microsoft.com/xps/2005/06/fixedrepresentation", "/a.fdseq") +
                         "</Relationships>";
    all["a.dwfseq"] = "<DWFDocumentSequence><ManifestReference Source='/manifest.xml'/></DWFDocumentSequence>";
    all["manifest.xml"] = "<Manifest version='6.0'><Sections>" + sections + "</Sections></Manifest>";
    all["a.fdseq"] = "<FixedDocumentSequence><DocumentReference Source='/a.fdoc'/></FixedDocumentSequence>";
    all["a.fdoc"] = "<FixedDocument>" + pages + "</FixedDocument>";
    return all;
}

// Packed so that it is taken for DWFx, which depends on the level and the time of the first entry.
inline std::string packDwfx(const Parts& parts) {
    const Scratch folder;
    for (const auto& [name, bytes] : parts) writeFile(folder / name, bytes);
    // Naming _rels first makes _rels/.rels the first entry, and -D leaves out the folder entry
    // that would otherwise precede it. The touch gives that entry a fixed time, -9 sets the level
    // and -X omits extra file attributes.
    runCommand("cd " + shellWord(folder.path()) + " && touch -t 202001011200 _rels/.rels && zip -qXD9r a.zip _rels *");
    return readFile(folder / "a.zip");
}

}  // namespace testing_support
