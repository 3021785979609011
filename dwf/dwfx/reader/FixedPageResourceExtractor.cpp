/*
 * Cuts the markup of resources out of a fixed page, and finds the parts that such markup names.
 * While parse() runs, the start and end tags inside a matching Canvas, and those of the page
 * dictionary, go to m_capture with their part names rewritten. The end tag of the Canvas moves the
 * captured text to m_resources, where getResourceStream() finds it. m_rootDepth and m_skippedDepth
 * tell an end tag whether it closes captured markup, skipped markup or the Canvas itself.
 */
#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"

#include "dwf/dwfx/reader/XML.h"
#include "dwf/package/Resource.h"
#include "dwfcore/limits.h"

namespace DWFPackaging {

using namespace DWFCore;

namespace {

constexpr std::string_view kDictionary = "Canvas.Resources", kPageDictionary = "FixedPage.Resources";

// What a caller has put in the place of a part that he removed, under the same file name.
DWFResource* successorOf(const DWFString& part, const DWFResourceContainer& resources) {
    if (!resources.wasGivenUp(part)) return nullptr;
    for (DWFResource* other : resources.resources())
        if (!other->packageReader() && other->publishedName() == OPCPartName::fileName(part)) return other;
    return nullptr;
}

}  // namespace

bool namesPart(std::string_view attribute) {
    return attribute == "ImageSource" || attribute == "FontUri" || attribute == "Source" || attribute == "Ref";
}

DWFResource* findNamedPart(const DWFResourceContainer& resources, const DWFResource& document,
                           std::u16string_view& name) {
    const DWFString folder = OPCPartName::folderOf(document.href());
    // The whole name comes first, since '#' may be part of it: "a.xaml#x" is tried before
    // "a.xaml". Without a '#' both candidates are the same.
    for (const std::u16string_view candidate : {name, name.substr(0, name.find(u'#'))}) {
        const DWFString part = resources.spellingOf(OPCPartName::resolve(candidate, folder));
        DWFResource* found = resources.findResourceByHREF(part);
        if (!found) found = resources.findResourceByHREF(resources.spellingOf(OPCPartName::entryName(part)));
        if (!found) found = successorOf(part, resources);
        // Another package may have a part of the same name. What was made to replace the part has no package.
        if (!found || (found->packageReader() && found->packageReader() != document.packageReader())) continue;
        // The caller's view shrinks to the part of the name that matched; it stays as it was when
        // nothing is found.
        name = candidate;
        return found;
    }
    return nullptr;
}

void DWFXFixedPageResourceExtractor::parse() {
    if (!hasStream()) throw DWFIllegalStateException(u"No fixed page part stream to parse");
    OPCPartExtractor::parse();
}

std::unique_ptr<DWFInputStream> DWFXFixedPageResourceExtractor::getResourceStream(const DWFString& canvasName) const {
    const auto found = m_resources.find(canvasName);
    return found == m_resources.end() ? nullptr : std::make_unique<DWFBufferInputStream>(found->second);
}

void DWFXFixedPageResourceExtractor::notifyStartElement(const char* name, const char** attributes) {
    const std::string_view element = name;
    // Counts only outside a captured Canvas, and stays set until the end tag of the dictionary.
    m_inPageDictionary |= !m_canvasName && element == kPageDictionary;
    if (m_canvasName || m_inPageDictionary) {
        // The properties of the named Canvas belong to the page like its attributes, but the markup needs its
        // dictionary, and that of the page.
        const bool isProperty = m_capture.depth() == m_rootDepth && element.find('.') != element.npos;
        // Only direct children of the Canvas are tested, so Canvas.RenderTransform is skipped but
        // Path.Data further down is kept. The counter covers descendants too: a skipped property
        // with one child goes to 1, 2 and back to 0.
        if (m_skippedDepth > 0 || (isProperty && !element.ends_with(".Resources"))) {
            ++m_skippedDepth;
            return;
        }
        const char* none = nullptr;
        // A dictionary opens a Canvas of its own, which stays open for the content that follows.
        // With one from the page and one from the named Canvas, m_rootDepth is 2 and the page's is
        // the outer.
        if (isProperty) {
            m_capture.startElement("Canvas", &none);
            ++m_rootDepth;
        }
        const auto rename = [this](std::string_view part) { return movableName(part); };
        return m_capture.startElement(isProperty ? kDictionary : element, m_renamedParts.in(attributes, rename));
    }

    if (std::string_view(name) != "Canvas") return;
    const char* canvasName = XMLAttributes(attributes).find("Name");
    if (!canvasName || !std::string_view(canvasName).starts_with(DWFXXML::kInternalIDPrefix)) return;
    budgetShare().spend(std::string_view(canvasName).size() * DWFCore::limits::kKeptTextCost);
    m_canvasName = canvasName;
}

std::string DWFXFixedPageResourceExtractor::movableName(std::string_view name) const {
    // A name without a slash is already relative to the folder of the page. For a page in
    // "/dwf/documents/1/", "/dwf/documents/1/a.png" becomes "a.png", while "../2/b.png" becomes
    // "/dwf/documents/2/b.png".
    if (name.find('/') == name.npos) return std::string(name);
    const DWFString part = OPCPartName::resolve(DWFString(name), m_folder);
    return OPCPartName::folderOf(part) == m_folder ? DWFString(OPCPartName::fileName(part)).utf8() : part.utf8();
}

void DWFXFixedPageResourceExtractor::notifyEndElement(const char* name) {
    if (!m_canvasName && !m_inPageDictionary) return;
    if (m_skippedDepth > 0) {
        --m_skippedDepth;
        return;
    }
    if (m_capture.depth() > m_rootDepth) {
        // The page dictionary was started under the name kDictionary, so its end tag must be
        // written under that name too.
        const bool endsPageDictionary = m_inPageDictionary && m_capture.depth() == m_rootDepth + 1;
        if (endsPageDictionary) m_inPageDictionary = false;
        return m_capture.endElement(endsPageDictionary ? kDictionary : name);
    }

    // The end tag is that of the named Canvas, which is not captured itself; the Canvases added
    // for dictionaries are closed instead.
    for (; m_rootDepth > 0; --m_rootDepth) m_capture.endElement("Canvas");
    // For a repeated name the first markup stays. take() runs all the same, so the next capture
    // does not begin with leftovers.
    m_resources.try_emplace(*m_canvasName, std::make_shared<const std::string>(m_capture.take()));
    m_canvasName.reset();
}

}  // namespace DWFPackaging
