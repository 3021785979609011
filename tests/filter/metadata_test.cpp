#include "tests/filter/support.h"

namespace filter_test {
namespace {

using Metadata = Filter;

TEST_F(Metadata, ItemsComeInTheirOrderFromAnywhereInTheStream) {
    setFile(
        stream("(Title old)(Subject 'caf\xE9 \x80')(Comments c)(Created 0 '1/1/2001 1:01:01 AM' '') L 0,0 1,1 "
               "(SourceModified 0 '12/31/1999 11:59:58 PM' '')(SourceCreated 0 '3/5/1960 2:05:09 AM' '')"
               "(Keywords k)(Title \"03A9\")(Title '')(Author a)"));
    EXPECT_EQ(readProperties(), 1);
    EXPECT_EQ(properties,
              "author=a;create_date=03/05/1960 02:05:09 AM;modified_date=12/31/1999 11:59:58 PM;keywords=k;"
              "subject=café €;title=Ω;");
}

TEST_F(Metadata, LongTextsAreCutBetweenCharacters) {
    std::string units;
    for (int i = 0; i < 126; ++i) units += "0061";
    setFile(stream("(Author " + std::string(500, 'b') + ")(Title \"" + units + "D83DDE00\")"));
    EXPECT_EQ(readProperties(), 1);
    EXPECT_EQ(properties, "author=" + std::string(127, 'b') + ";title=" + std::string(126, 'a') + ";");
}

TEST_F(Metadata, DatesKeepTheirClockTimeInEveryZone) {
    const std::pair<std::string, std::string> cases[] = {
        {"01/15/2006 12:05:09 PM", "01/15/2006 12:05:09 PM"},
        {"07/15/2006 12:05:09 AM", "07/15/2006 12:05:09 AM"},
        {"03/26/2006 02:30:00 AM", "03/26/2006 02:30:00 AM"},  // an hour that the zone below skips
        {"3/15/2006 14:05:09", "03/15/2006 02:05:09 PM"},
        {"3/15/2006 2:05 PM", "03/15/2006 02:05:00 PM"},
        {"2/29/2004", "02/29/2004 12:00:00 AM"},
        {"2/29/2005", ""},
        {"257/1/2005", ""},
        {"1/1/99999999999 1:1:1", ""},
        {"last Tuesday", ""},
        {"", ""},
    };
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    for (const auto& [text, date] : cases) {
        setFile(stream("(SourceCreated 5 '" + text + "' '')"));
        EXPECT_EQ(readProperties(), 1);
        EXPECT_EQ(properties, date.empty() ? "" : "create_date=" + date + ";") << text;
    }
    unsetenv("TZ");
}

TEST_F(Metadata, ABrokenFileGivesNoItems) {
    setFile("(W2D V06.01)(Title t) L 0,0 1,1 P 3 0,");
    EXPECT_EQ(readProperties(), -7);
    EXPECT_EQ(properties, "");
    setFile("(Something else altogether)");
    EXPECT_EQ(readProperties(), -9);
}

TEST_F(Metadata, TheHostMayRefuseTheItems) {
    setFile(stream("(Title t)(Author a)"));
    MetadataItemList list{};
    MetadataRequest request{fileName.c_str(), &list, [](MetadataItemList*, int32_t count) { return -100 * count; }};
    EXPECT_EQ(fltReadFileMetaDataItems(&request), -200);
}

// ---- DWFx ----

class Dwfx : public Filter {
protected:
    using Properties = std::vector<std::pair<std::string, std::string>>;

    static std::string relationships(const std::string& type, const std::string& target) {
        return "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'>"
               "<Relationship Id='r' Type='http://example.org/dwfx/2007/relationships/" +
               type + "' Target='" + target + "'/></Relationships>";
    }

    std::string package(const std::vector<Properties>& sheets) {
        std::vector<std::pair<std::string, std::string>> parts = {
            {"_rels/.rels", relationships("documentsequence", "/sequence.dwfseq")},
            {"[Content_Types].xml", "<Types xmlns='http://schemas.openxmlformats.org/package/2006/content-types'/>"},
            {"sequence.dwfseq",
             "<DWFDocumentSequence><ManifestReference Source='/manifest.xml'/></DWFDocumentSequence>"},
            {"_rels/sequence.dwfseq.rels", relationships("document", "/manifest.xml")},
        };
        std::string manifest = "<dwf:Manifest xmlns:dwf='DWF-Manifest:6.0' version='6.0'><dwf:Sections>";
        for (const Properties& sheet : sheets) {
            const std::string name = "sheet" + std::to_string(parts.size()) + ".xml";
            manifest += "<dwf:Section type='com.rovuzoda.dwf.ePlot' name='" + name + "'><dwf:Toc><dwf:Resource " +
                        "role='descriptor' mime='text/xml' href='/" + name + "'/></dwf:Toc></dwf:Section>";
            std::string descriptor = "<ePlot:Page xmlns:ePlot='DWF-ePlot:1.2' version='1.2'><ePlot:Properties>";
            for (const auto& [key, value] : sheet)
                descriptor += "<ePlot:Property name='" + key + "' value='" + value + "'/>";
            parts.emplace_back(name, descriptor + "</ePlot:Properties></ePlot:Page>");
        }
        parts.emplace_back("manifest.xml", manifest + "</dwf:Sections></dwf:Manifest>");
        return zip(parts, "-9");
    }
};

TEST_F(Dwfx, PropertiesComeFromTheFirstSheetThatHasAny) {
    setFile(package({{{"author", "lower case"}, {"Colour", "red"}},
                     {{"CREATOR", "Zoë"},
                      {"Title", "t"},
                      {"Subject", "s"},
                      {"Keywords", "k"},
                      {"Creation Time", "2006-03-15T14:05:09Z"},
                      {"MODIFICATIONTIME", "2007-12-01T00:00:59.75-05:00"}},
                     {{"Title", "third"}}}));
    EXPECT_EQ(readProperties(), 1);
    EXPECT_EQ(properties,
              "author=Zoë;create_date=03/15/2006 02:05:09 PM;modified_date=12/01/2007 12:00:59 AM;keywords=k;"
              "subject=s;title=t;");
}

TEST_F(Dwfx, IsKnownByHowItsFirstEntryIsPacked) {
    const std::string good = package({{{"Title", "t"}}});
    // The flags, the method and the time of the first entry.
    const std::pair<std::string, bool> cases[] = {
        {"\2\0\x08\0\x52\x84"s, true}, {"\2\0\x08\0\x53\x84"s, false}, {"\2\0\x08\0\xB0\x84"s, false},
        {"\0\0\x08\0\xC7\x84"s, true}, {"\0\0\x08\0\xC7\x85"s, false}, {"\x08\0\x08\0\0\0"s, false},
    };
    for (const auto& [fields, known] : cases) {
        setFile(std::string(good).replace(6, 6, fields));
        EXPECT_EQ(readProperties() == 1, known) << testing::PrintToString(fields);
    }
}

TEST_F(Dwfx, ABrokenSheetIsRefused) {
    setFile(package({{{"Title", "'<"}}}));
    EXPECT_EQ(readProperties(), -9);
}

}  // namespace
}  // namespace filter_test
