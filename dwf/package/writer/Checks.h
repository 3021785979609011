#pragma once

// What a writer makes sure of before it touches its file. Each check throws a DWFUnexpectedException that names the
// part. The sections are the real ones, not those that stand for them under a password. Not thread-safe.

#include <span>

#include "dwf/package/Manifest.h"

namespace DWFPackaging {

class OPCPackage;

// By title too, because a writer makes up the names.
DWFString nameInMessages(const DWFSection& section);
DWFString nameInMessages(const DWFSection& section, const DWFResource& resource);

[[noreturn]] void refuseSecondContent(const DWFString& id);

// No attached stream serves twice, nor one that others read through. One that several resources own is left to the
// first, so that it is deleted once.
void requireOwnStreams(std::span<DWFSection* const> sections);

// No package that a section was read from had to drop its presentations, which would be missing without a word.
void requirePresentations(std::span<DWFSection* const> sections);

// No two content definitions have the same object id, under which a content would mix their instances.
void requireDistinctDefinitions(std::span<DWFSection* const> sections);

// Every content definition has its content in the manifest, with all that its instances name. Brings those instances
// up to date, and leaves attached streams attached.
void requireContents(const DWFManifest& manifest, std::span<DWFSection* const> sections);

// Every resource has bytes to give, and the parts that stored markup names go with it.
void requireBytes(std::span<DWFSection* const> sections);

// Every document can be written, and parsed again. Not so the fixed pages, which use up the streams of their graphics.
void requireReadable(const OPCPackage& package);

}  // namespace DWFPackaging
