/*
 * Parses one XML part from a stream and copies chosen elements of it back out as markup text. For
 * a fragment, the calls come in document order: startElement(), then texts and nested elements,
 * then endElement(), until depth() is back at 0 and take() hands the text over. The text is
 * charged to the budget of the callback as it grows; closing tags are charged with whatever comes
 * next.
 */
#include "dwf/opc/reader/PartExtractor.h"

#include <utility>

#include "dwf/opc/limits.h"
#include "dwfcore/XMLBuildable.h"
#include "dwfcore/XMLSerializer.h"

namespace DWFPackaging {

using namespace DWFCore;

void OPCPartExtractor::parse() {
    if (!m_stream) throw DWFIllegalStateException(u"No part stream to parse");
    DWFXMLParser(this).parseDocument(*m_stream);
    m_stream.reset();
}

void OPCMarkupCapture::startElement(std::string_view name, const char** attributes) {
    // depth() counts this element too, hence the 1. If the fragment starts at the third open
    // element, m_outerDepth is 2: declarations at depths 1 and 2 need repeating, those at depth 3
    // are in the fragment already.
    if (m_depth == 0 && m_callback.namespaces()) m_outerDepth = m_callback.namespaces()->depth() - 1;
    // The start tag stays open until content or the end comes, so that an empty element can end in
    // "/>".
    m_markup.append(m_startTagOpen ? "><" : "<").append(name);
    m_startTagOpen = true;
    ++m_depth;

    for (const auto [attribute, value] : XMLAttributes(attributes)) appendAttribute(attribute, value);
    repeatDeclarationOf(name);
    for (const auto [attribute, value] : XMLAttributes(attributes)) repeatDeclarationOf(attribute);
    payForMarkup();
}

void OPCMarkupCapture::payForMarkup() {
    using namespace limits;
    const size_t bytes = m_bytesTaken + m_markup.size();
    const size_t repeatable = kRepeatedDeclarationBytes + kRepeatedDeclarationsPerByte * (bytes - m_repeatedBytes);
    if (bytes > kPageMarkupBytes || m_repeatedBytes > repeatable)
        throw refused(DWFOverflowException(u"The markup of the page is too large",
                                           "DWFPackaging::OPCMarkupCapture::startElement"));
    // m_bytesPaid is a running total, so just the growth is charged: with 100 bytes paid and 130
    // now, 30 are spent.
    m_callback.budgetShare().spend(bytes - std::exchange(m_bytesPaid, bytes));
}

void OPCMarkupCapture::repeatDeclarationOf(std::string_view qualifiedName) {
    const XMLNamespaces* const namespaces = m_callback.namespaces();
    const XMLNamespaces::Declaration* const outer = namespaces ? namespaces->declarationOf(qualifiedName) : nullptr;
    if (!outer || outer->depth > m_outerDepth) return;
    // Elements inside the one that repeated a declaration inherit it, so they do not write it
    // again.
    const auto [entry, isNew] = m_repeated.insert(outer->attribute);
    if (!isNew) return;
    m_scopes.emplace_back(m_depth, entry);
    const size_t before = m_markup.size();
    appendAttribute(outer->attribute, outer->xmlns);
    m_repeatedBytes += m_markup.size() - before;
}

void OPCMarkupCapture::appendAttribute(std::string_view name, std::string_view value) {
    m_markup.append(" ").append(name).append("=\"");
    // Escaping makes a text up to six times as long, so a long one is paid for piece by piece.
    while (value.size() > kStreamBlockBytes) {
        size_t length = kStreamBlockBytes;
        while (length < value.size() && (value[length] & 0xC0) == 0x80) ++length;  // to the end of a character
        appendEscapedXML(m_markup, value.substr(0, length));
        value.remove_prefix(length);
        payForMarkup();
    }
    appendEscapedXML(m_markup, value);
    m_markup += '"';
}

void OPCMarkupCapture::addText(std::string_view text) {
    if (std::exchange(m_startTagOpen, false)) m_markup += '>';
    appendEscapedXML(m_markup, text);
    payForMarkup();
}

void OPCMarkupCapture::endElement(std::string_view name) {
    if (std::exchange(m_startTagOpen, false))
        m_markup.append("/>");
    else
        m_markup.append("</").append(name).append(">");
    // Runs before the depth drops, since the entries carry the depth of the element that closes
    // now. A later sibling has to repeat the declaration for itself.
    for (; !m_scopes.empty() && m_scopes.back().first == m_depth; m_scopes.pop_back())
        m_repeated.erase(m_scopes.back().second);
    --m_depth;
}

std::string OPCMarkupCapture::take() {
    m_callback.budgetShare().spend(limits::kKeptItemCost);
    m_bytesTaken += m_markup.size();
    return std::exchange(m_markup, {});
}

}  // namespace DWFPackaging
