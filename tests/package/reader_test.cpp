/*
 * Builds DWF and DWFx packages as byte strings or scratch files, reads them through
 * DWFPackageReader and checks the reported type and version, the extracted bytes and the failures.
 * The usual path runs from a set of named entries through zipOf to a Package, and then through
 * firstResource, which follows manifest, section and resource down to a stream. Helpers such as
 * dwfx and protectedDWFx start from a working package, so that each test states just what it
 * changes. Tests that count temporary files set up their folder before the first copy is made.
 */
#include <gmock/gmock.h>

#include <thread>

#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/opc/CoreProperties.h"
#include "dwfcore/CipherStream.h"
#include "dwfcore/CompressionStream.h"
#include "tests/package/packages.h"
#include "tests/support/scratch.h"

namespace DWFPackaging::test {
namespace {

using namespace testing_support;
using testing::StartsWith;
using Info = DWFPackageReader::tPackageInfo;

// 5022 bytes in all: 12 for the header, 5000 spaces and 10 for the trailer. The spaces shrink to
// very little when compressed, so stored and real size differ widely.
const std::string kPage = "(W2D V06.00)" + std::string(5000, ' ') + "(EndOfDWF)";

// The resources go in as raw markup, so the caller must pass well-formed elements unless the test
// wants the manifest to fail.
std::string manifestWith(const std::string& resources) {
    return R"(<Manifest><Sections><Section type="com.rovuzoda.dwf.ePlot"><Toc>)" + resources +
           "</Toc></Section></Sections></Manifest>";
}

// The href has a backslash while the archive entry has a slash. Each test that reads this sheet
// therefore also relies on the reader matching the two spellings.
const Entries kSheet = {{"manifest.xml", manifestWith(R"(<Resource href="sheet\page.w2d"/>)")},
                        {"sheet/page.w2d", kPage}};

// Reading the manifest, finding the part and unpacking it all happen in this one call, so a
// failure at any of these stages surfaces here as an exception.
std::string firstResource(DWFPackageReader& reader) {
    return readAll(*reader.getManifest()->getSections()->get()->resources().front()->getInputStream());
}

// Sends temporary files into a folder where they can be counted.
class TemporaryFolder {
public:
    // The member is built before this body runs, so the folder's path is known when the variable
    // is set. The variable belongs to the whole process and affects later temporary files, not
    // ones that already exist.
    TemporaryFolder() { setenv("TMP", m_folder.path().c_str(), 1); }
    ~TemporaryFolder() { unsetenv("TMP"); }

    // A default-made iterator marks the end, so this counts the direct entries of the folder and
    // does not descend into subfolders.
    long files() const { return std::distance(std::filesystem::directory_iterator(m_folder.path()), {}); }

private:
    Scratch m_folder;
};

// The version is the major number times 100 plus the minor one, so V12.34 gives 1234. A
// well-formed header of an unsupported kind still reports its version, as W2D V05.99 gives 599
// with an unknown type, while a malformed one gives 0.
TEST(PackageReader, ClassifiesByTheHeader) {
    const std::string archive = zipOf(kSheet);
    const std::tuple<std::string, Info::eType, unsigned> cases[] = {
        {"(DWF V06.00)", Info::eDWFPackage, 600}, {"(DWF V12.34)", Info::eDWFPackage, 1234},
        {"(DWF V05.50)", Info::eDWFStream, 550},  {"(W2D V06.01)", Info::eW2DStream, 601},
        {"(W2D V05.99)", Info::eUnknown, 599},    {"(DWF V6.000)", Info::eUnknown, 0},
        {"(DWF V06.0x)", Info::eUnknown, 0},      {"(DWF V06.00 ", Info::eUnknown, 0},
        {"(dwf V06.00)", Info::eUnknown, 0},      {"", Info::eZIPFile, 0}};
    for (const auto& [header, type, version] : cases) {
        // The same archive follows each header, so only the header can cause a different answer.
        // With the empty header the file begins with the zip's own bytes.
        Package package(header + archive);
        EXPECT_EQ(package.info().type, type) << header;
        EXPECT_EQ(package.info().version, version) << header;
    }
}

TEST(PackageReader, OpensWhatAPlainZipToolMakes) {
    Scratch folder;
    for (const auto& [name, bytes] : kSheet) writeFile(folder / "in" / name, bytes);
    // The options cover stored entries, deflated entries and entries under a zip password.
    for (const std::string options : {"-0", "-9", "-9 -P secret"}) {
        // Putting the header in front shifts the archive, so its recorded offsets are short by the
        // header's length. With zip -A they are rewritten to count it, and the reader must cope
        // with both.
        for (const bool offsetsCountHeader : {false, true}) {
            // The old archive is removed first because zip would otherwise update it, and entries
            // from the previous options could remain.
            ASSERT_EQ(runCommand("cd " + shellWord(folder.path()) + "/in && rm -f ../a.zip && zip -qrD " + options +
                                 " ../a.zip . && printf '" + kHeader + "' | cat - ../a.zip > ../a.dwf" +
                                 (offsetsCountHeader ? " && zip -qA ../a.dwf" : ""))
                          .status,
                      0);
            // The wrong password is given from the start. It must not disturb the unencrypted
            // archives, and for the encrypted one the same reader must recover once the right
            // password is set.
            DWFPackageReader reader(DWFFile((folder / "a.dwf").c_str()), u"wrong");
            Info info;
            reader.getPackageInfo(info);
            EXPECT_EQ(info.type, options.ends_with("secret") ? Info::eDWFPackageEncrypted : Info::eDWFPackage);
            if (info.type == Info::eDWFPackageEncrypted) {
                EXPECT_THROW(reader.getManifest(), DWFException);
            }
            reader.setPassword(u"secret");
            EXPECT_EQ(firstResource(reader), kPage);
        }
    }
}

TEST(PackageReader, NoNameReachesTheFileSystem) {
    Scratch folder;
    const std::string outside = writeFile(folder / "outside", "secret");
    // The entry name points out of its folder, which would matter if the name were used to build
    // the path of a temporary copy.
    const std::string file = writeFile(folder / "a.dwf", kHeader + zipOf({{"../escaped", "inside"}}));
    DWFPackageReader reader(DWFFile(file.c_str()));
    // Both the full path and the bare name of a file that exists on disk are tried. Neither is an
    // entry of the archive, so both must fail as missing.
    for (const std::string& name : {outside, std::string("outside")})
        EXPECT_EQ(failureOf([&] { reader.extract(name); }),
                  "DWFDoesNotExistException: Requested archive not found in DWF package");

    const TemporaryFolder temporary;
    EXPECT_EQ(readAll(*reader.extract(u"../escaped", true)), "inside");
    // The one file lies inside the temporary folder. A copy named after the entry would have
    // landed beside that folder and left the count at 0.
    EXPECT_EQ(temporary.files(), 1);
}

// The declared size is close to 4 GiB but stays below 0xFFFFFFFF, which the zip format reserves as
// the sign for ZIP64 sizes. The read must end with the 5022 bytes of the page.
TEST(PackageReader, SizesThatLieYieldOnlyTheBytesThatAreThere) {
    Package package(kHeader + zipOf(kSheet, 0xFFFFFFF0));
    EXPECT_EQ(firstResource(package.reader), kPage);
}

TEST(PackageReader, ACopyServesOnlyOnceItIsWhole) {
    struct CountingReader : DWFPackageReader {
        using DWFPackageReader::DWFPackageReader;
        // Counts how often the archive is opened and leaves the work to the base class, which lets
        // the test tell a read from the archive from a read of a temporary copy.
        std::unique_ptr<DWFZipFileDescriptor> _open() override {
            ++openings;
            return DWFPackageReader::_open();
        }
        int openings = 0;
    };
    const TemporaryFolder temporary;
    DWFBufferInputStream bytes(kHeader + zipOf(kSheet));
    auto reader = std::make_unique<CountingReader>(bytes);

    char start[10];
    // At most 10 of the 5022 bytes are read before the stream is dropped at the end of the
    // statement. The partial copy must neither serve the next extraction nor stay on disk.
    reader->extract(u"sheet/page.w2d", true)->read(start, sizeof start);
    EXPECT_EQ(readAll(*reader->extract(u"sheet/page.w2d")), kPage);
    EXPECT_EQ(temporary.files(), 0);

    EXPECT_EQ(readAll(*reader->extract(u"sheet/page.w2d", true)), kPage);
    // The copy is whole by now, so the count starts again at 0. If it is still 0 after the next
    // extraction, the page came from the copy, although that call did not ask for one.
    reader->openings = 0;
    EXPECT_EQ(readAll(*reader->extract(u"sheet/page.w2d")), kPage);
    EXPECT_EQ(reader->openings, 0);
    EXPECT_EQ(temporary.files(), 1);

    // This stream is read only after its reader is gone, so it must keep what it needs alive. Once
    // it goes too, the folder has to be empty.
    auto survivor = reader->extract(u"manifest.xml", true);
    reader.reset();
    EXPECT_EQ(readAll(*survivor), kSheet.at("manifest.xml"));
    survivor.reset();
    EXPECT_EQ(temporary.files(), 0);
}

TEST(PackageReader, SeveralThreadsExtractFromOneFile) {
    Scratch folder;
    DWFPackageReader reader(DWFFile(writeFile(folder / "a.dwf", kHeader + zipOf(kSheet)).c_str()));
    // Declared after the reader, so it is destroyed first. A jthread joins in its destructor,
    // which keeps the reader alive until the last extraction ends.
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([&] {
            // Each thread asks for a temporary copy once, halfway through its 40 rounds, so that
            // making the copy can overlap with plain extractions by the others.
            for (int i = 0; i < 40; ++i) EXPECT_EQ(readAll(*reader.extract(u"sheet/page.w2d", i == 20)), kPage);
        });
}

// Callers give only the path of a type. The host is made up, so a reader finds these parts only if
// it does not insist on a particular host.
std::string relationships(std::initializer_list<std::pair<std::string, std::string>> targets) {
    std::string document = "<Relationships>";
    for (const auto& [type, target] : targets)
        document += R"(<Relationship Type="http://any.host)" + type + R"(" Target=")" + target + R"("/>)";
    return document + "</Relationships>";
}

std::string dwfProperties(const std::string& name, const std::string& value) {
    return R"(<DWFProperties><Property name=")" + name + R"(" value=")" + value + R"("/></DWFProperties>)";
}

const std::string kTypes = "/dwfx/2007/relationships/";

// A DWFx package with some parts changed. A part that is given as empty is left out.
std::string dwfx(Entries changes = {}) {
    // Inserting keeps the keys that are already there, so the caller's parts win over these
    // defaults. The defaults form a chain: the root relationships name the sequence, its first
    // reference names the manifest, and the manifest's own relationships name the properties. The
    // second reference leads to a part that does not exist, so following it would fail.
    changes.insert({
        {"_rels/.rels", relationships({{kTypes + "documentsequence", "/sequence"},
                                       {"/package/2006/relationships/metadata/core-properties", "/core"}})},
        {"sequence", R"(<DWFDocumentSequence><ManifestReference Source="/dwf/manifest.xml"/>)"
                     R"(<ManifestReference Source="/second"/></DWFDocumentSequence>)"},
        {"dwf/manifest.xml", manifestWith(R"(<Resource href="/page?dwfresource_1"/>)")},
        {"dwf/_rels/manifest.xml.rels",
         relationships({{kTypes + "dwfproperties", "/properties"}, {kTypes + "customproperties", "/custom"}})},
        {"properties", dwfProperties("SourceProductName", "maker")},
        {"custom", R"(<Properties><Property name="n" value="v"/></Properties>)"},
        {"core", "<coreProperties><dc:title>T</dc:title></coreProperties>"},
        {"page", R"(<FixedPage><Canvas Name="dwfresource_1"><Path Data="M0,0"/></Canvas></FixedPage>)"},
    });
    // This has to come after the insertion. An empty entry first blocks the default of the same
    // name and is then dropped; erased earlier, it would let the default back in.
    std::erase_if(changes, [](const auto& entry) { return entry.second.empty(); });
    return zipOf(changes);
}

TEST(PackageReader, FindsThePartsOfADWFxPackage) {
    Package package(dwfx());
    DWFPackageReader& reader = package.reader;
    EXPECT_EQ(reader.getDWFProperties()->getSourceProductName(), u"maker");
    EXPECT_EQ(reader.getCustomProperties()->findProperty(u"n")->value(), u"v");
    EXPECT_EQ(reader.getCoreProperties()->getTitle(), u"T");
    EXPECT_EQ(package.info().type, Info::eDWFXPackage);
    // No DWFFormatVersion property is present here, so 700 is the default. With the value 8.03 the
    // last check of this test gets 803.
    EXPECT_EQ(package.info().version, 700u);
    // The part of the href after the question mark names a Canvas on the page, and only the markup
    // inside that element comes back.
    EXPECT_EQ(firstResource(reader), R"(<Path Data="M0,0"/>)");
    // A missing part or Canvas gives null here, whereas a missing name in a plain DWF package
    // throws.
    for (const char16_t* missing : {u"/missing", u"/page?unknown", u"/missing?dwfresource_1"})
        EXPECT_EQ(reader.extract(missing, true), nullptr);

    // Without these parts the package must still open. The root relationships go on naming the
    // core part, so a dangling target counts as absent properties and not as an error.
    Package bare(dwfx({{"dwf/_rels/manifest.xml.rels", ""}, {"core", ""}}));
    EXPECT_EQ(bare.reader.getDWFProperties(), nullptr);
    EXPECT_EQ(bare.reader.getCoreProperties(), nullptr);
    EXPECT_EQ(firstResource(bare.reader), R"(<Path Data="M0,0"/>)");

    EXPECT_EQ(Package(kSheet).reader.getCoreProperties(), nullptr);
    EXPECT_EQ(Package(dwfx({{"properties", dwfProperties("DWFFormatVersion", "8.03")}})).info().version, 803u);
}

TEST(PackageReader, ABrokenPackageFailsAndFailsAgain) {
    const std::string archive = zipOf(kSheet);
    const auto version = [](const char* text) {
        return dwfx({{"properties", dwfProperties("DWFFormatVersion", text)}});
    };
    // The expected texts are prefixes, so a bare exception name accepts any message. Cutting an
    // archive to 100 bytes removes the central directory at its end, without which a zip cannot be
    // opened. The entry Manifest.xml shows that names are matched by case, and 1e+30 that a
    // version far too large is refused like one below 7.
    const std::pair<std::string, const char*> cases[] = {
        {"(DWF V06", "DWFIOException: Invalid DWF stream"},
        {"(DWF V00.55)(EndOfDWF)", "DWFUnexpectedException: Not a package file format"},
        {archive, "DWFUnexpectedException: Not a package file format"},
        {archive.substr(0, 100), "DWFInvalidTypeException: Bad zip file"},
        {kHeader + archive.substr(0, 100), "DWFInvalidTypeException: Bad zip file"},
        {kHeader + zipOf({{"Manifest.xml", "<Manifest/>"}}), "DWFDoesNotExistException: Requested archive not found"},
        {kHeader + zipOf({{"manifest.xml", "<Manifest><Sections><Section>"}}), "DWFIOException"},
        {kHeader + zipOf({{"manifest.xml", kSheet.at("manifest.xml")}}), "DWFDoesNotExistException"},
        {kHeader + zipOf(kSheet, 20), "DWFIOException"},
        {dwfx({{"_rels/.rels", "<Relationships/>"}}),
         "DWFUnexpectedException: Unable to locate document sequence part"},
        {dwfx({{"sequence", ""}}), "DWFDoesNotExistException"},
        {dwfx({{"sequence", "<DWFDocumentSequence/>"}}), "DWFDoesNotExistException: No more elements"},
        {dwfx({{"sequence", R"(<ManifestReference Source="m"/>)"}}),
         "DWFUnexpectedException: Unable to parse manifest"},
        {dwfx({{"dwf/manifest.xml", ""}}), "DWFDoesNotExistException"},
        {dwfx({{"properties", "<DWFProperties><Property"}}), "DWFIOException"},
        {dwfx({{"page", R"(<FixedPage><Canvas Name="dwfresource_1"/>)"}}), "DWFIOException"},
        {version("6.5"), "DWFUnexpectedException: Unexpected DWFx Package version < 7.00"},
        {version("1e+30"), "DWFUnexpectedException: Unexpected DWFx Package version < 7.00"},
    };
    for (const auto& [bytes, failure] : cases) {
        SCOPED_TRACE(&failure - &cases[0].second);
        Package package(bytes);
        // The second call must fail just like the first. It would not if a failed attempt left a
        // half-read manifest behind.
        for (int call = 0; call < 2; ++call)
            EXPECT_THAT(failureOf([&] { firstResource(package.reader); }), StartsWith(failure));
    }
    EXPECT_EQ(failureOf([] { Package("(W2D V06.00)").reader.extract(u"a"); }),
              "DWFIllegalStateException: Not a package format");
}

TEST(PackageReader, OnlySignaturesOtherThanThoseOfXPSCount) {
    const std::string folder = "package/services/digital-signature/";
    const std::string xps = "http://schemas.microsoft.com/xps/2005/06";
    // The origin part holds a space because dwfx drops empty parts. Passing an empty origin or
    // signature uses that same rule to leave out the relationships or the signature part.
    const auto isSigned = [&](const std::string& origin, const std::string& signature) {
        return Package(dwfx({{folder + "origin.psdsor", " "},
                             {folder + "_rels/origin.psdsor.rels", origin},
                             {"a.psdsxs", signature}}))
            .info()
            .dwfSigned;
    };
    // The first target has the signature extension only in the middle of its path, so it must not
    // be taken for a signature. The second one does end with it.
    const std::string origin = relationships({{"/s", "/b.psdsxs/other"}, {"/s", "/a.psdsxs"}});
    EXPECT_TRUE(isSigned(origin, "<Signature/>"));
    // A signature that is named but absent still counts, and so does the lone target in the next
    // check, which leaves the XPS signature part unreferenced.
    EXPECT_TRUE(isSigned(origin, ""));
    EXPECT_TRUE(isSigned(relationships({{"/s", "/other"}}), xps));
    EXPECT_FALSE(isSigned(origin, xps));
    // The text starts 10 bytes before the end of a stream block, so its other 30 bytes fall into
    // the next. A search that looks at each block alone would miss it.
    EXPECT_FALSE(isSigned(origin, std::string(kStreamBlockBytes - 10, ' ') + xps));
    EXPECT_FALSE(isSigned("<Relationships/>", "<Signature/>"));
    EXPECT_FALSE(isSigned("", "<Signature/>"));
}

// The bytes are compressed first and encrypted second, so a reader has to decrypt before it
// inflates. Only this part is encrypted; the properties and the manifest stay readable without the
// password.
std::string protectedDWFx(const std::string& resources, const std::string& bytes) {
    DWFEncryptingInputStream stored(new DWFCompressingInputStream(new DWFBufferInputStream(bytes), -1, true),
                                    u"secret");
    return dwfx({{"properties", dwfProperties("_PasswordEncryptedDocument", "TRUE")},
                 {"dwf/manifest.xml", manifestWith(resources)},
                 {"stored", readAll(stored)}});
}

std::string storedAs(const std::string& role) {
    return R"(<Resource mime="m-p" href="/stored" role=")" + role + R"("/>)";
}

TEST(PackageReader, OnlyTheRightPasswordOpensAProtectedDWFxPackage) {
    const std::string graphics = storedAs("2d streaming graphics");
    const std::string withRights = storedAs("object definition") + R"(<Resource role="Rights Document" href="/r"/>)" +
                                   R"(<Resource role="2d streaming graphics" href="/page"/>)";
    // The cases vary what the right password uncovers, from known drawing starts to bytes that
    // resemble no drawing. In the last one a rights document names a part that does not exist and
    // the graphics resource an unencrypted page, and neither may lead to a wrong verdict on the
    // password.
    const std::pair<std::string, std::string> cases[] = {
        {graphics, kPage},
        {graphics, "\xEF\xBB\xBF\n<Path Data=\"" + std::string(2000, '1') + "\"/>"},
        {storedAs("3d streaming graphics"), ";; HSF V14.50"},
        {graphics, "inflates, but is no drawing"},
        {storedAs("font"), "any bytes"},
        {withRights, "x<Objects/>"}};
    for (const auto& [resources, bytes] : cases) {
        Package package(protectedDWFx(resources, bytes), u"wrong");
        EXPECT_EQ(package.info().type, Info::eDWFXPackageEncrypted);
        EXPECT_EQ(package.reader.getDWFProperties(), nullptr);
        // A manifest reader supplied by the caller must be refused just like the built-in one, and
        // the first refusal must not make the second call succeed.
        DWFManifestReader callers(nullptr, 0);
        EXPECT_THROW(package.reader.getManifest(callers), DWFInvalidPasswordException);
        EXPECT_THROW(package.reader.getManifest(), DWFInvalidPasswordException);

        package.reader.setPassword(u"secret");
        EXPECT_EQ(firstResource(package.reader), bytes);
        // The size written is that of the plain bytes, not of the compressed and encrypted part in
        // the archive.
        EXPECT_THAT(written(*package.firstSection().resources().front(), kInDescriptor),
                    testing::HasSubstr("size=\"" + std::to_string(bytes.size()) + '"'));
    }

    // This resource points to the unencrypted properties, so it cannot be decrypted sensibly even
    // with the right password. One such resource must not condemn the password while another opens
    // with it.
    const std::string damaged = R"(<Resource mime="m-p" href="/properties" role="2d streaming graphics"/>)";
    EXPECT_NO_THROW(Package(protectedDWFx(damaged + graphics, kPage), u"secret").reader.getManifest());
}

}  // namespace
}  // namespace DWFPackaging::test
