#pragma once

// How the XML documents of a package become streams.

#include <functional>
#include <memory>

#include "dwfcore/Stream.h"
#include "dwfcore/XMLSerializer.h"

namespace DWFPackaging {

// Runs `write` on a serializer with a UUID sequence of its own. The stream owns what was written. With `useTempFile`
// a document that is too large for memory (limits.h) is kept in a temporary file.
std::unique_ptr<DWFCore::DWFInputStream> serializeToStream(const std::function<void(DWFCore::DWFXMLSerializer&)>& write,
                                                           bool useTempFile);

// Writes the XML declaration and opens the root element in its default namespace.
void startDocument(DWFCore::DWFXMLSerializer& serializer, DWFCore::XMLText root, DWFCore::XMLText xmlns);

}  // namespace DWFPackaging
