#pragma once

// The limits that keep hostile files from exhausting stack or memory. No genuine package comes near any of them.

#include <cstddef>

namespace DWFCore::limits {

// How deeply XML elements may nest. What is built from them is written and destroyed by recursion.
inline constexpr size_t kMaxXMLDepth = 1000;

// The size of one tag or comment, which the parser must hold whole. The path of a drawing can be tens of megabytes.
inline constexpr size_t kMaxXMLTokenBytes = size_t(256) << 20;

// What the 16-bit count and the 32-bit sizes and offsets of a ZIP archive can say. Other programs take a 32-bit field
// of all ones as a pointer to the 64-bit extension, which we do not write.
inline constexpr size_t kMaxZipEntries = 0xFFFF;
inline constexpr size_t kMaxZipBytes = 0xFFFFFFFE;

// The UTF-8 form of the name of a ZIP entry that is written, and of its comment or password.
inline constexpr size_t kMaxZipNameBytes = 4096;
inline constexpr size_t kMaxZipTextBytes = 1024;

}  // namespace DWFCore::limits
