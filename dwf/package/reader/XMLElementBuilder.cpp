// The elements of manifests and descriptors. The others are built beside their classes.

#include "dwf/package/reader/XMLElementBuilder.h"

#include "dwf/package/DocumentResources.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/Metadata.h"
#include "dwf/package/content/CoordinateSystem.h"
#include "dwf/package/reader/Build.h"

namespace DWFPackaging {

using Builder = DWFXMLElementBuilder;

// The template argument fixes the class that is made. The resource builders here pass on the
// package reader as well as the attributes.
std::unique_ptr<DWFResource> Builder::buildResource(const char** attributes, DWFPackageReader* reader) {
    return _build<DWFResource>(attributes, reader);
}

std::unique_ptr<DWFFontResource> Builder::buildFontResource(const char** attributes, DWFPackageReader* reader) {
    return _build<DWFFontResource>(attributes, reader);
}

std::unique_ptr<DWFImageResource> Builder::buildImageResource(const char** attributes, DWFPackageReader* reader) {
    return _build<DWFImageResource>(attributes, reader);
}

// DescriptorEngine adds coordinate systems to the result afterwards, as their elements come in.
std::unique_ptr<DWFGraphicResource> Builder::buildGraphicResource(const char** attributes, DWFPackageReader* reader) {
    return _build<DWFGraphicResource>(attributes, reader);
}

// DescriptorEngine calls this after buildResource() has shown the role to be a content definition,
// with the same attributes.
std::unique_ptr<DWFSectionContentResource> Builder::buildSectionContentResource(const char** attributes,
                                                                                DWFPackageReader* reader) {
    return _build<DWFSectionContentResource>(attributes, reader);
}

std::unique_ptr<DWFContentPresentationResource> Builder::buildContentPresentationResource(const char** attributes,
                                                                                          DWFPackageReader* reader) {
    return _build<DWFContentPresentationResource>(attributes, reader);
}

std::unique_ptr<DWFSignatureResource> Builder::buildSignatureResource(const char** attributes,
                                                                      DWFPackageReader* reader) {
    return _build<DWFSignatureResource>(attributes, reader);
}

// The package reader is not used here, but an override receives it.
std::unique_ptr<DWFResourceRelationship> Builder::buildRelationship(const char** attributes, DWFPackageReader*) {
    return _build<DWFResourceRelationship>(attributes);
}

// Makes a single bookmark without children; DescriptorEngine links the tree together.
std::unique_ptr<DWFBookmark> Builder::buildBookmark(const char** attributes) { return _build<DWFBookmark>(attributes); }

// Covers the attributes alone. The properties of the coordinate system are separate elements and
// are added by the reader.
std::unique_ptr<DWFCoordinateSystem> Builder::buildCoordinateSystem(const char** attributes) {
    return _build<DWFCoordinateSystem>(attributes);
}

// The attributes have no effect on the result, as DWFDependency ignores them.
std::unique_ptr<DWFDependency> Builder::buildDependency(const char** attributes) {
    return _build<DWFDependency>(attributes);
}

std::unique_ptr<DWFInterface> Builder::buildInterface(const char** attributes) {
    return _build<DWFInterface>(attributes);
}

std::unique_ptr<DWFPaper> Builder::buildPaper(const char** attributes) { return _build<DWFPaper>(attributes); }

// Serves the properties of a section, of a resource and of a coordinate system alike; the reader
// decides who receives the result.
std::unique_ptr<DWFProperty> Builder::buildProperty(const char** attributes) { return _build<DWFProperty>(attributes); }

std::unique_ptr<DWFSource> Builder::buildSource(const char** attributes) { return _build<DWFSource>(attributes); }

// DescriptorEngine provides the result at once, so whatever an override wants to set must be set
// before it returns.
std::unique_ptr<DWFUnits> Builder::buildUnits(const char** attributes) { return _build<DWFUnits>(attributes); }

}  // namespace DWFPackaging
