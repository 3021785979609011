// Files and streams, and reading a file with all that it refers to.

#include <algorithm>
#include <utility>

#include "dwf/w3dtk/limits.h"
#include "dwf/w3dtk/structure/stream_control.h"
#include "dwf/w3dtk/toolkit.h"
#include "dwfcore/Exception.h"
#include "dwfcore/File.h"

using namespace DWFCore;
using namespace w3d;

namespace {

// Runs `step` and reports the exception of a file or stream as `message`.
template <class Step>
TK_Status guarded(BStreamFileToolkit& toolkit, const char* message, Step step) {
    try {
        step();
        return TK_Ok;
    } catch (const DWFException&) {
        return toolkit.Error(message);
    }
}

// A reference may have been written on a system whose separator is the backslash.
DWFFile file_named(std::string name) {
    std::ranges::replace(name, '\\', '/');
    return DWFString(name);
}

}  // namespace

void BStreamFileToolkit::SetFileName(const char16_t* name) { m_file_name = DWFString(name).utf8(); }

TK_Status BStreamFileToolkit::OpenFile(const char* name, bool write) {
    return guarded(*this, "file open failure", [&] {
        auto file = std::make_unique<DWFStreamFileDescriptor>(file_named(name), write ? u"wb" : u"rb");
        file->open();
        m_file = std::move(file);
        m_file_name = name;
    });
}

TK_Status BStreamFileToolkit::OpenFile(const char16_t* name, bool write) {
    return OpenFile(DWFString(name).utf8().c_str(), write);
}

TK_Status BStreamFileToolkit::CloseFile() {
    if (!m_file) return Error("no file open to close");
    return guarded(*this, "file close failure", [&] { std::exchange(m_file, nullptr)->close(); });
}

TK_Status BStreamFileToolkit::OpenStream(DWFInputStream* stream) {
    m_stream = stream;
    return TK_Ok;
}

TK_Status BStreamFileToolkit::CloseStream() { return OpenStream(nullptr); }

TK_Status BStreamFileToolkit::ReadBuffer(char* buffer, int size, int& got) {
    got = 0;
    if (!m_stream && !m_file) return Error("no file open for read");
    if (size <= 0) return size == 0 ? TK_Ok : Error();
    TK_TRY(guarded(*this, "DWFException occured - i/o error",
                   [&] { got = int(m_stream ? m_stream->read(buffer, size) : m_file->read(buffer, size)); }));
    return got > 0 ? TK_Ok : Error(m_stream ? "end of stream" : "read past end of file");
}

TK_Status BStreamFileToolkit::WriteBuffer(const char* buffer, int size) {
    if (!m_file) return Error("no file open for write");
    if (size < 0) return Error();
    size_t written = 0;
    TK_TRY(guarded(*this, "file write failure", [&] { written = m_file->write(buffer, size); }));
    return written == size_t(size) ? TK_Ok : Error("file write failure");
}

TK_Status BStreamFileToolkit::SeekFile(int64_t offset) {
    if (!m_stream && !m_file) return Error("no file open to position");
    const auto seek = [&](int origin, int64_t distance) {
        return m_stream ? m_stream->seek(origin, distance) : m_file->seek(origin, distance);
    };
    return guarded(*this, m_stream ? "DWFException - i/o error" : "file position failure", [&] {
        const int64_t here = seek(SEEK_CUR, 0);
        seek(offset < 0 ? SEEK_END : SEEK_SET, offset);
        m_sought = seek(SEEK_CUR, 0);
        // The caller may hold bytes that it has read up to here. One that only says where it stands begins afresh.
        const bool holdsBytes = m_parsing ? here >= m_parsed_to : here > m_parsed_to;
        if (!m_moved && holdsBytes && here != m_sought) m_left_at.insert(here);
        m_moved = !m_left_at.contains(m_sought) && (m_parsing || m_sought != m_parsed_to);
    });
}

TK_Status BStreamFileToolkit::GetFileSize(uint64_t& size) {
    if (m_stream) return guarded(*this, "DWFException - i/o error", [&] { size = m_stream->available(); });
    if (!m_file) return Error("no file open to query");
    return guarded(*this, "unable to query file", [&] { size = m_file->size(); });
}

TK_Status BStreamFileToolkit::FindDictionary() {
    if (!m_file) return Error("no open file");
    // Also when there is none, the caller puts the file back.
    const auto note_place = [&] { m_left_at.insert(m_file->seek(SEEK_CUR, 0)); };
    if (!m_moved) TK_TRY(guarded(*this, "file position failure", note_place));
    if (!(options.write_flags & Write_Dictionary)) return Error("file not generated with dictionary");

    uint32_t offset = 0;
    char ending[sizeof offset + 1];
    int got = 0;
    TK_TRY(SeekFile(-int{sizeof ending}));
    TK_TRY(ReadBuffer(ending, sizeof ending, got));
    if (got != sizeof ending || ending[sizeof offset] != TKE_Termination) return Error("file does not end correctly");
    std::memcpy(&offset, ending, sizeof offset);
    return SeekFile(offset);
}

TK_Status BStreamFileToolkit::FindEntity(int key, int variant) {
    int offset = 0, length = 0;
    const char* file = nullptr;
    const TK_Status status = GetKeyVariantInFile(key, variant, offset, length, file);
    TK_TRY(status == TK_Error ? Error("locate entity translation failure") : status);
    if (offset <= 0) return TK_NotFound;
    if (file && (file != GetCurrentFile() || (!m_file && !m_stream))) {
        if (SelectFile(file) != TK_Ok) return Error("locate entity cannot select file");
        if (m_file) TK_TRY(CloseFile());
        TK_TRY(OpenFile(file));
    }
    TK_TRY(SeekFile(offset));
    m_moved = true;
    // For `Parse_One_Object`, the object stands outside all segments and groups.
    state.segment_depth = 0;
    state.geometry_attributes_open = false;
    return TK_Ok;
}

void BStreamFileToolkit::AddExternalFile(std::string_view name) {
    m_files.push_back({std::string(name), keys.size(), std::nullopt});
    m_current_file = m_files.size() - 1;
}

TK_Status BStreamFileToolkit::SelectFile(std::string_view name) {
    const auto found = std::ranges::find(m_files, name, &External_File::name);
    if (found == m_files.end()) return TK_NotFound;
    m_current_file = found - m_files.begin();
    return TK_Ok;
}

std::string_view BStreamFileToolkit::GetCurrentFile() const {
    return m_current_file ? m_files[*m_current_file].name : std::string_view();
}

TK_Status BStreamFileToolkit::AddExternalReference(std::string_view name, int context) {
    const size_t bytes = sizeof(External_Reference) + name.size();
    if (bytes > limits::reference_bytes - m_reference_bytes) return OverLimit("too many external references");
    m_references.push_back({std::string(name), context, m_current_file});
    m_reference_bytes += bytes;
    return TK_Ok;
}

bool BStreamFileToolkit::NextExternalReference() {
    if (m_references.empty()) return false;
    m_reference_bytes -= sizeof(External_Reference) + m_references.front().name.size();
    m_references.pop_front();
    return !m_references.empty();
}

const char* BStreamFileToolkit::GetExternalReferenceName() const {
    return m_references.empty() ? nullptr : m_references.front().name.c_str();
}

int BStreamFileToolkit::GetExternalReferenceContext() const {
    return m_references.empty() ? 0 : m_references.front().context;
}

int BStreamFileToolkit::ReadHeaderVersion(std::string_view bytes) {
    if (!bytes.starts_with(char(TKE_Comment)) || !is_header_comment(bytes.substr(1))) return 0;
    const std::optional<int> version = header_version(bytes.substr(1));
    return version ? *version : Error("error reading version number");
}

TK_Status BStreamFileToolkit::ParseFile() {
    if (options.logging) TK_TRY(open_own_log("w"));
    const uint32_t read_flags = options.read_flags;

    TK_Status status = parse_one_file({m_file_name, -1, std::nullopt});
    while (status == TK_Done && !(read_flags & Read_No_References) && !m_references.empty()) {
        const External_Reference next = m_references.front();
        NextExternalReference();
        if (is_own_referrer(next)) continue;
        LogRule(80, '=');
        status = m_files.size() < limits::external_files ? parse_one_file(next) : OverLimit("too many external files");
    }

    options.read_flags = read_flags;
    m_log.close();
    return status;
}

// Files are compared, not names: a ring of references can spell each of them anew on every round.
bool BStreamFileToolkit::is_own_referrer(const External_Reference& file) const {
    try {
        const DWFFile wanted = file_named(file.name);
        for (auto referrer = file.referrer; referrer; referrer = m_files[*referrer].referrer) {
            if (wanted.isSameFile(file_named(m_files[*referrer].name))) return true;
        }
    } catch (const DWFException&) {
        // Not a name at all, which opening it will say.
    }
    return false;
}

TK_Status BStreamFileToolkit::parse_one_file(const External_Reference& file) {
    AddExternalFile(file.name);
    m_files.back().referrer = file.referrer;
    const std::optional<int> context = file.context == -1 ? std::nullopt : std::optional(file.context);
    if (context) CreateContext(*context);
    if (options.logging) {
        AppendLog(file.name + '\n');
        LogRule(file.name.size(), '-');
        state.sequence = 0;
    }
    TK_TRY(OpenFile(file.name.c_str()));
    m_sought = 0;
    m_moved = true;  // an `Execute` may have ended the last file inside a compressed stretch

    // Each file has a version of its own.
    state.header_seen = false;
    if (context) PushContext(*context);
    change_context(std::nullopt, context);
    const TK_Status status = parse_blocks();
    change_context(context, std::nullopt);
    if (context) PopContext();
    CloseFile();
    return status;
}

// A file that is newer than we are is read as far as it goes, and its version is blamed if that is not to its end.
TK_Status BStreamFileToolkit::parse_blocks() {
    uint64_t size = 0, done = 0;
    if (options.progress) TK_TRY(GetFileSize(size));
    std::vector<char> block(std::max(options.block_size, 1));
    bool too_new = false;
    TK_Status status = TK_NeedMoreData;
    for (int got = 0; status == TK_NeedMoreData; done += got) {
        TK_TRY(ReadBuffer(block.data(), int(block.size()), got));
        if (done == 0) too_new = ReadHeaderVersion({block.data(), size_t(got)}) > newest_version;
        if (too_new) options.read_flags |= Read_Any_Version;
        try {
            status = ParseStreamBuffer(block.data(), got);
        } catch (...) {
            if (!too_new) throw;
            status = TK_Error;
        }
        if (status == TK_Error) return too_new ? TK_VersionTooNew : TK_Error;
        if (options.progress && !options.progress(done + got, size)) return TK_Cancelled;
    }
    return status;
}

TK_Status ParseStreamFile(const char* name, uint32_t read_flags, BStreamFileToolkit* toolkit) {
    std::optional<BStreamFileToolkit> own;
    if (toolkit) {
        toolkit->Restart();
    } else {
        toolkit = &own.emplace();
        toolkit->options.read_flags = read_flags;
    }
    toolkit->SetFileName(name);
    return toolkit->ParseFile();
}

TK_Status ParseStreamFile(const char16_t* name, uint32_t read_flags, BStreamFileToolkit* toolkit) {
    return ParseStreamFile(DWFString(name).utf8().c_str(), read_flags, toolkit);
}
