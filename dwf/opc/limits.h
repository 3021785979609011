#pragma once

// What bounds the memory that the parts of a package may take.

#include <cstddef>

namespace DWFPackaging::limits {

// An XML part that grows beyond this while it is serialised moves into a temporary file.
inline constexpr size_t kXMLPartMemoryBytes = size_t(16) << 20;

// All the markup that is copied out of one page. Deflate packs a page a thousand to one.
inline constexpr size_t kPageMarkupBytes = size_t(2) << 30;

// The namespace declarations that are repeated in that markup: the first figure, and the second for each other byte.
inline constexpr size_t kRepeatedDeclarationBytes = size_t(1) << 20;
inline constexpr size_t kRepeatedDeclarationsPerByte = 32;

// What a relationship, a URI or a fragment that is kept takes from the archive's budget, without its texts.
inline constexpr size_t kKeptItemCost = 320;

// One font that is copied out of an XPS file.
inline constexpr size_t kFontBytes = size_t(256) << 20;

}  // namespace DWFPackaging::limits
