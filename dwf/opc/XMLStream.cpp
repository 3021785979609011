/*
 * Runs a serializer into a sink and hands the finished document back as an input stream. The sink
 * collects in memory and moves everything to a temporary file once a block would exceed its limit;
 * later blocks then go straight to the file.
 */
#include "dwf/opc/XMLStream.h"

#include <utility>

#include "dwf/opc/limits.h"
#include "dwfcore/BufferStream.h"

namespace DWFPackaging {

using namespace DWFCore;

size_t SpillingOutputStream::write(const void* buffer, size_t bytes) {
    const std::string_view block(static_cast<const char*>(buffer), bytes);
    // Memory never holds more than the limit, so the subtraction cannot wrap, as a sum could. With
    // a limit of 16 and 10 bytes held, 6 more stay in memory and 7 cause the move.
    if (!m_file && bytes > m_memoryLimit - m_memory.size()) {
        m_file.reset(DWFTempFile::Create(u"TKOPCXMLTempStream", true));
        m_file->hide();
        writeAll(*m_file->getOutputStream(), std::exchange(m_memory, {}));
    }
    if (m_file)
        writeAll(*m_file->getOutputStream(), block);
    else
        m_memory += block;
    return bytes;
}

std::unique_ptr<DWFInputStream> SpillingOutputStream::finish() {
    if (m_file) return std::unique_ptr<DWFInputStream>(m_file->getInputStream());
    return std::make_unique<DWFBufferInputStream>(std::move(m_memory));
}

std::unique_ptr<DWFInputStream> serializeToStream(const std::function<void(DWFXMLSerializer&)>& write,
                                                  bool useTempFile) {
    // No block can exceed SIZE_MAX, so without useTempFile no file is made.
    SpillingOutputStream output(useTempFile ? limits::kXMLPartMemoryBytes : SIZE_MAX);
    DWFUUID uuid;
    DWFXMLSerializer serializer(uuid);
    serializer.attach(output);
    write(serializer);
    // The serializer lets go of the sink before finish() moves the bytes out of it.
    serializer.detach();
    return output.finish();
}

void startDocument(DWFXMLSerializer& serializer, XMLText root, XMLText xmlns) {
    serializer.emitXMLHeader();
    serializer.startElement(root);
    serializer.addAttribute("xmlns", xmlns);
}

}  // namespace DWFPackaging
