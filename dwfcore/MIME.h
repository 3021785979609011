#pragma once

#include "dwfcore/String.h"

namespace DWFCore {

// The MIME types of what packages carry, and the file extension under which each is stored. Thread-safe.
class DWFMIME {
public:
    static constexpr const char16_t* kDWF = u"model/vnd.dwf";
    static constexpr const char16_t* kW2D = u"application/x-w2d";
    static constexpr const char16_t* kW3D = u"application/x-w3d";
    static constexpr const char16_t* kJPEG = u"image/jpeg";
    static constexpr const char16_t* kPNG = u"image/png";
    static constexpr const char16_t* kTIFF = u"image/tiff";
    static constexpr const char16_t* kXML = u"text/xml";
    static constexpr const char16_t* kFont = u"application/x-font";
    static constexpr const char16_t* kOpenType = u"application/vnd.ms-opentype";
    static constexpr const char16_t* kObfuscatedOpenType = u"application/vnd.ms-package.obfuscated-opentype";
    static constexpr const char16_t* kRelationships = u"application/vnd.openxmlformats-package.relationships+xml";
    static constexpr const char16_t* kCoreProperties = u"application/vnd.openxmlformats-package.core-properties+xml";
    static constexpr const char16_t* kDWFDocumentSequence =
        u"application/vnd.zevo-package.dwfx-dwfdocumentsequence+xml";
    static constexpr const char16_t* kFixedDocumentSequence =
        u"application/vnd.ms-package.xps-fixeddocumentsequence+xml";
    static constexpr const char16_t* kFixedDocument = u"application/vnd.ms-package.xps-fixeddocument+xml";
    static constexpr const char16_t* kFixedPage = u"application/vnd.ms-package.xps-fixedpage+xml";
    static constexpr const char16_t* kResourceDictionary = u"application/vnd.ms-package.xps-resourcedictionary+xml";

    // The extension without its dot, or null for an unknown type. Case matters.
    static const char16_t* GetExtension(const DWFString& type);
};

}  // namespace DWFCore
