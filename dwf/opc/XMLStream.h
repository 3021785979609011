#pragma once

// How the XML documents of a package become streams.

#include <functional>
#include <memory>

#include "dwfcore/Stream.h"
#include "dwfcore/TempFile.h"
#include "dwfcore/XMLSerializer.h"

namespace DWFPackaging {

// Collects bytes in memory, and in a temporary file from the moment they are too many.
class SpillingOutputStream : public DWFCore::DWFOutputStream {
public:
    explicit SpillingOutputStream(size_t memoryLimit) : m_memoryLimit(memoryLimit) {}

    void flush() override {}
    size_t write(const void* buffer, size_t bytes) override;
    // Ends the writing. The stream owns what was written.
    std::unique_ptr<DWFCore::DWFInputStream> finish();

private:
    size_t m_memoryLimit;
    std::string m_memory;
    std::unique_ptr<DWFCore::DWFTempFile> m_file;
};

// Runs `write` on a serializer with a UUID sequence of its own. The stream owns what was written. With `useTempFile`
// a document that is too large for memory (limits.h) is kept in a temporary file.
std::unique_ptr<DWFCore::DWFInputStream> serializeToStream(const std::function<void(DWFCore::DWFXMLSerializer&)>& write,
                                                           bool useTempFile);

// Writes the XML declaration and opens the root element in its default namespace.
void startDocument(DWFCore::DWFXMLSerializer& serializer, DWFCore::XMLText root, DWFCore::XMLText xmlns);

}  // namespace DWFPackaging
