#pragma once

// The limits that keep hostile files from exhausting stack or memory. No genuine package comes near any of them.

#include <cstddef>
#include <cstdint>

namespace DWFCore::limits {

// How deeply XML elements may nest. What is built from them is written and destroyed by recursion.
inline constexpr size_t kMaxXMLDepth = 1000;

// The size of one tag or comment, which the parser must hold whole. The path of a drawing can be tens of megabytes.
inline constexpr size_t kMaxXMLTokenBytes = size_t(128) << 20;

// The attributes of one tag, which the parser lists before anybody can refuse them.
inline constexpr size_t kMaxXMLAttributes = size_t(1) << 18;

// The budget of an archive (Budget.h): so many bytes for each of its own, but no less than the second figure.
inline constexpr int64_t kBudgetPerArchiveByte = 512;
inline constexpr int64_t kLeastBudgetBytes = int64_t(416) << 20;

// What parsing takes from that budget, beside one for each byte of the document.
inline constexpr size_t kXMLDocumentCost = 2048;
inline constexpr size_t kXMLElementCost = 32;
inline constexpr size_t kXMLAttributeCost = 12;
inline constexpr size_t kXMLTextRunCost = 4;        // a line break is a run of its own
inline constexpr size_t kXMLDeclarationCost = 256;  // of a prefix, while its element is open
// For each byte of a text that is kept: it becomes UTF-16, and an index or two may copy it.
inline constexpr size_t kKeptTextCost = 6;
// For each byte of deflate data that yields nothing.
inline constexpr size_t kIdleDeflateCost = 16;

// What the 16-bit count and the 32-bit sizes and offsets of a ZIP archive can say. Other programs take a 32-bit field
// of all ones as a pointer to the 64-bit extension, which we do not write.
inline constexpr size_t kMaxZipEntries = 0xFFFF;
inline constexpr size_t kMaxZipBytes = 0xFFFFFFFE;

// The UTF-8 form of the name of a ZIP entry that is written, and of its comment or password.
inline constexpr size_t kMaxZipNameBytes = 4096;
inline constexpr size_t kMaxZipTextBytes = 1024;

}  // namespace DWFCore::limits
