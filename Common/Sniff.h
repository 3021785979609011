#pragma once

namespace dwffilter {

enum class FileKind {
    Unknown,  // or not readable
    Stream,   // a classic DWF file or a bare W2D stream
    Dwf6,
    Dwfx,
};

// By the first 16 bytes alone; whether the rest is sound is for the readers to find.
FileKind SniffDwfHeader(const char16_t* fileName);

}  // namespace dwffilter
