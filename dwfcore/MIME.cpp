#include "dwfcore/MIME.h"

namespace DWFCore {
namespace {

constexpr struct {
    std::u16string_view type;
    const char16_t* extension;
} kExtensions[] = {
    {DWFMIME::kDWF, u"dwf"},
    {u"application/x-dwf", u"dwf"},
    {u"drawing/x-dwf", u"dwf"},
    {DWFMIME::kW2D, u"w2d"},
    {DWFMIME::kW3D, u"w3d"},
    {u"application/x-dsd", u"dsd"},
    {u"application/x-dwg-state", u"pia"},
    {u"image/bmp", u"bmp"},
    {u"image/cals", u"cals"},
    {u"image/flic", u"flc"},
    {u"image/gif", u"gif"},
    {u"image/ig4", u"ig4"},
    {DWFMIME::kJPEG, u"jpg"},
    {u"image/pcx", u"pcx"},
    {u"image/pict", u"pct"},
    {DWFMIME::kPNG, u"png"},
    {u"image/rlc", u"rlc"},
    {u"image/targa", u"tga"},
    {DWFMIME::kTIFF, u"tif"},
    {u"text/plain", u"txt"},
    {DWFMIME::kXML, u"xml"},
    {DWFMIME::kFont, u"ef_"},
    {DWFMIME::kRelationships, u"rels"},
    {DWFMIME::kDWFDocumentSequence, u"dwfseq"},
    {DWFMIME::kFixedDocumentSequence, u"fdseq"},
    {DWFMIME::kFixedDocument, u"fdoc"},
    {DWFMIME::kFixedPage, u"fpage"},
    {DWFMIME::kOpenType, u"ttf"},
    {DWFMIME::kResourceDictionary, u"xml"},
    {DWFMIME::kObfuscatedOpenType, u"odttf"},
    {u"application/x-w2d-s", u"w2d_s"},
    {u"application/x-w3d-s", u"w3d_s"},
    {u"application/x-dsd-s", u"dsd_s"},
    {u"application/x-dwg-state-s", u"pia_s"},
    {u"image/bmp-s", u"bmp_s"},
    {u"image/cals-s", u"cals_s"},
    {u"image/flic-s", u"flc_s"},
    {u"image/gif-s", u"gif_s"},
    {u"image/ig4-s", u"ig4_s"},
    {u"image/jpeg-s", u"jpg_s"},
    {u"image/pcx-s", u"pcx_s"},
    {u"image/pict-s", u"pct_s"},
    {u"image/png-s", u"png_s"},
    {u"image/rlc-s", u"rlc_s"},
    {u"image/targa-s", u"tga_s"},
    {u"image/tiff-s", u"tif_s"},
    {u"text/plain-s", u"txt_s"},
    {u"text/xml-s", u"xml_s"},
    {u"application/x-font-s", u"ef__s"},
    {u"application/vnd.ms-package.xps-fixedpage+xml-s", u"fpage_s"},
    {u"application/vnd.ms-opentype-s", u"ttf_s"},
    {u"application/vnd.ms-package.xps-resourcedictionary+xml-s", u"xml_s"},
    {u"application/vnd.ms-package.obfuscated-opentype-s", u"odttf_s"},
};

}  // namespace

const char16_t* DWFMIME::GetExtension(const DWFString& type) {
    for (const auto& row : kExtensions)
        if (type == row.type) return row.extension;
    return nullptr;
}

}  // namespace DWFCore
