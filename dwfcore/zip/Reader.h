#pragma once

// Reads stored and deflated entries of a ZIP archive, which may stand behind a prefix such as a DWF header.
// The functions answer with a ZipResult; exceptions of the archive's stream pass through. Most callers want
// DWFZipFileDescriptor instead.
//
// Names are compared after slashes and backslashes at the start are dropped and the two are taken as alike.
// A handle belongs to one thread at a time. Handles and entries over one index may be used side by side.

#include <memory>
#include <string>

#include "dwfcore/Stream.h"
#include "dwfcore/String.h"
#include "dwfcore/zip/Format.h"

namespace DWFCore {

class ZipDirectory;
class unzLocal_EntryReadState;
struct unzLocal_Archive;

// The open file and the parsed directory of one archive. The first opening that is given an index fills it; later
// ones share what it holds and do not touch the file.
struct unzLocal_EntryIndex {
    std::shared_ptr<const ZipDirectory> directory;
};

// Empties an index before its destructor would. Open handles and entries keep their share.
inline void freeCountedList(unzLocal_EntryIndex& index) { index.directory.reset(); }

struct unzLocal_EntryInfo : ZipCentralRecord {
    ZipDate date;
};

enum ZipCase : int { eZipIgnoreCase = 0, eZipExactCase = 1 };

// A handle whose first entry is current. DWFInvalidTypeException for an end record that contradicts itself or the
// file; null when there is none to read. A stream must be seekable and outlive handle, index and entries.
unzLocal_Archive* unzLocal_OpenFile(const DWFString& fileName, unzLocal_EntryIndex* index = nullptr);
unzLocal_Archive* unzLocal_OpenStream(DWFInputStream* stream, unzLocal_EntryIndex* index = nullptr);
int unzLocal_CloseArchive(unzLocal_Archive* archive);
DWFInputStream* unzLocal_ArchiveStream(unzLocal_Archive* archive);

// These make an entry current.
int unzLocal_FirstEntry(unzLocal_Archive* archive);
int unzLocal_NextEntry(unzLocal_Archive* archive);
int unzLocal_FindEntry(unzLocal_Archive* archive, const DWFString& name, int caseFlag = eZipExactCase);
// 1 when the first entry is encrypted, 0 when it is not, else the failure.
int unzLocal_FirstEntryEncrypted(unzLocal_Archive* archive);

// The record of the current entry and, if wanted, its name as the archive spells it.
int unzLocal_GetEntryInfo(unzLocal_Archive* archive, unzLocal_EntryInfo& info, std::string* name = nullptr);

// Opens the current entry in place of the one that was open. `name` enters the keys of an entry with the key marker.
int unzLocal_OpenEntry(unzLocal_Archive* archive, const DWFString& password, const DWFString& name);
// The number of bytes delivered, 0 at the end, or a failure.
int64_t unzLocal_ReadEntry(unzLocal_Archive* archive, void* buffer, size_t length);
// The number of bytes delivered so far.
int64_t unzLocal_EntryOffset(unzLocal_Archive* archive);
// Checks the CRC of an entry that was read to its end.
int unzLocal_CloseEntry(unzLocal_Archive* archive);

// Hands the open entry over, to be read whatever becomes of the handle. It counts as open for as long as it lives.
std::shared_ptr<unzLocal_EntryReadState> unzLocal_ReleaseEntry(unzLocal_Archive* archive);

}  // namespace DWFCore
