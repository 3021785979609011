#pragma once

// Writes a ZIP archive, one entry after another, through a descriptor that can seek. Most callers want
// DWFZipFileDescriptor instead.
//
// The functions answer with a ZipResult; exceptions of the descriptor pass through. The first failure spoils the
// archive, so every later call, the closing one included, answers or throws the same. Only eZipBadArgument leaves
// things as they were. Texts are written as UTF-8.

#include <memory>
#include <string_view>

#include "dwfcore/File.h"
#include "dwfcore/String.h"
#include "dwfcore/zip/Format.h"

namespace DWFCore {

struct zipLocal_Archive;

struct zipLocal_FileInfo {
    uint32_t dosDateTime = 0;  // 0: take `date`
    ZipDate date;
    uint16_t internalAttributes = 0;
    uint32_t externalAttributes = 0;
};

struct zipLocal_EntryOptions {
    const zipLocal_FileInfo* fileInfo = nullptr;  // null: the present local time
    std::string_view localExtra;
    std::string_view centralExtra;
    DWFString comment;
    int method = eZipDeflated;
    int level = -1;  // as for zlib
    DWFString password;
};

// Opens the descriptor.
zipLocal_Archive* zipLocal_OpenArchive(DWFFileDescriptor* descriptor, bool ownsDescriptor);
zipLocal_Archive* zipLocal_OpenArchive(const DWFString& fileName);

// Finishes the entry that is open and starts another. An empty name is written as "-".
int zipLocal_OpenEntry(zipLocal_Archive* archive, const DWFString& name, const zipLocal_EntryOptions& options);
int zipLocal_WriteEntry(zipLocal_Archive* archive, const void* buffer, size_t length);
int zipLocal_CloseEntry(zipLocal_Archive* archive);

// Expires when the entry that is now open is finished, by whatever call.
std::weak_ptr<const void> zipLocal_WatchEntry(zipLocal_Archive* archive);

// Finishes the open entry, writes the directory and closes the descriptor. Frees the handle in any case.
int zipLocal_CloseArchive(zipLocal_Archive* archive, const DWFString& comment = DWFString());

// The year may be whole or counted from 1900.
uint32_t zipLocal_DosDateTime(const ZipDate& date);

}  // namespace DWFCore
