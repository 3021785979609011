#pragma once

// Reads and writes a 3D stream; docs/w3d.md describes the format. A toolkit has a handler for each opcode, and the
// state that they share.
//
// To read, replace the handlers of the opcodes that matter, and hand the bytes to `ParseStreamBuffer` in pieces of any
// size. To write, lend room with `PrepareBuffer` and call `Write` on one handler after another.
//
// A toolkit and its handlers belong to one thread at a time. Two toolkits share nothing.

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <tuple>
#include <unordered_set>
#include <vector>

#include "dwf/w3dtk/byte_accumulator.h"
#include "dwf/w3dtk/key_index_map.h"
#include "dwf/w3dtk/log.h"
#include "dwf/w3dtk/opcode_handler.h"

namespace DWFCore {
class DWFFileDescriptor;
class DWFInputStream;
}  // namespace DWFCore

namespace w3d {

// Versions are major * 100 + minor.
constexpr int newest_version = 1555;

using Box = std::array<float, 6>;  // the three minima, then the three maxima

enum Write_Flag : uint32_t {
    Write_Exact_Points = 0x0004,
    Write_Exact_Normals = 0x0008,
    Write_Bounding_Levels = 0x0010,  // a coarser level of a shell may be only its box
    Write_Tag_Everything = 0x0020,
    Write_Plain_Dictionary = 0x0100,
    Write_No_Instancing = 0x0200,
    Write_Dictionary = 0x0400,
    Write_Edgebreaker = 0x0800,
    Write_No_Strips = 0x1000,
    Write_Global_Quantization = 0x4000,
    Write_Exact_Parameters = 0x8000,
};

enum Read_Flag : uint32_t {
    Read_Strict = 0x1,  // an opcode whose handler has no `Execute` of its own is an error
    Read_Any_Version = 0x2,
    Read_No_References = 0x4,  // `ParseFile` does not follow external references
};

// Where `ParseStreamBuffer` stops, apart from the end of the stream.
enum Parse_Mode : int {
    Parse_All = 0,
    Parse_To_Pause = 2,    // at each Pause, in a stream that has a dictionary
    Parse_One_Object = 3,  // behind each object that stands outside all segments
};

struct Options {
    int target_version = newest_version;  // writers leave out what it cannot hold
    uint32_t write_flags = 0;             // on reading, those that the stream states
    uint32_t read_flags = 0;

    // For all three components together, or the one of an index, which gets more where whole numbers need them. Writers
    // round to them: normals by up to 6.5 degrees, or 13.6 with the edgebreaker, unless `Write_Exact_Normals` is set;
    // texture coordinates, unless `Write_Exact_Parameters` is, and quantised points by up to a 510th of their range.
    int normal_bits = 10;
    int vertex_bits = 24;
    int parameter_bits = 24;
    int color_bits = 24;
    int index_bits = 8;

    int jpeg_quality = 75;
    bool decompress_images = true;  // while they are read, so that a damaged one is an error

    // What reading may take: work over the whole stream, in the units of limits.h, and bytes at one time.
    uint64_t work_limit = UINT64_MAX;
    uint64_t memory_limit = UINT64_MAX;

    int dictionary_format = 3;
    uint8_t dictionary_options = KeyIndexMap::has_bounding;

    bool logging = false;
    uint8_t log_options = 0xFF;

    // How `ParseFile` reads, and whom it asks after each block whether to go on.
    int block_size = 32 * 1024;
    std::function<bool(uint64_t bytes_read, uint64_t file_size)> progress;
};

// How far a stream has got. Kept by the toolkit and its handlers.
struct Stream_State {
    int file_version = 0;  // from the header
    bool header_seen = false;
    bool geometry_attributes_open = false;
    bool geometry_attributes_closed = false;  // by a writer's Close_GeoAttributes, which a Termination may follow
    int64_t segment_depth = 0;
    int64_t pause_count = 0;   // of those read
    int64_t object_count = 0;  // of those written
    int64_t sequence = 0;      // opcodes so far
    int next_tag_index = 0;
    int64_t opcode_offset = 0;  // where the opcode that is being written began, or behind it, where its object did
    // Where the next object that is written starts for a dictionary, if not there. To be set before each Close_Segment,
    // since a segment is tagged at its end, and before each object of a compressed stretch, to where that begins. The
    // start of the stretch and attributes may come between.
    std::optional<int64_t> object_offset;
    std::vector<int32_t> pause_offsets;
    int32_t dictionary_offset = 0;
    int32_t dictionary_size = 0;
    int nesting = 0;             // opcodes and trims under way
    size_t opcode_bytes = 0;     // the memory that the opcode under way takes
    bool out_of_memory = false;  // that was the reason for a TK_Error
    bool over_limit = false;     // or a limit, in the options or of limits.h: what was refused may be sound
    uint64_t work = 0;           // of reading, so far
};

// An object that a writer wants to come back to.
struct Revisit {
    int key;
    int context;
    int value;
    float priority;
    uint8_t kind;
};

}  // namespace w3d

class BStreamFileToolkit {
public:
    BStreamFileToolkit();
    virtual ~BStreamFileToolkit();

    w3d::Options options;
    w3d::Stream_State state;
    ByteAccumulator accumulator;
    KeyIndexMap keys;

    // Makes the toolkit ready for another stream. Handlers, scene bounds, the form and the options stay, apart from
    // the target version and the JPEG quality.
    virtual void Restart();

    // Every failure passes through here; override it to see the messages. Logs, and answers TK_Error.
    virtual TK_Status Error(const char* message = nullptr);
    // The same for a lack of memory, which `state` remembers.
    TK_Status OutOfMemory(const char* message = nullptr);
    // And for what would take too much.
    TK_Status OverLimit(const char* message);

    // Whether the stream has the text form. Chosen before the first opcode.
    bool GetHsxMode() const { return m_text_form; }
    void SetHsxMode(bool text) { m_text_form = text; }
    int GetIndent() const { return m_indent; }
    void SetIndent(int tabs) { m_indent = tabs; }

    // --- Handlers

    // The toolkit owns the handler from then on, unless `opcode` is no byte. REQUIRES: no opcode is half read.
    void ReplaceOpcodeHandler(int opcode, BBaseOpcodeHandler* handler);
    BBaseOpcodeHandler& GetOpcodeHandler(uint8_t opcode) const { return *m_handlers[opcode]; }

    // Further handlers that the toolkit owns and `Restart` resets. The answer is the position in the list.
    int AppendFirstListHandler(BBaseOpcodeHandler* handler) { return append(m_first_list, handler); }
    int AppendSecondListHandler(BBaseOpcodeHandler* handler) { return append(m_second_list, handler); }

    // --- Reading

    // Reads and executes the opcodes in the bytes. The answer is
    //   TK_NeedMoreData: all bytes are taken, and the buffer is free again;
    //   TK_Done: the stream has ended, or `mode` asks for a stop here;
    //   TK_Error; or whatever else an `Execute` answered, such as TK_VersionTooNew for the header of a newer stream.
    // To go on after any but the first, hand in the last `GetUnconsumed()` bytes again, even if there are none.
    TK_Status ParseStreamBuffer(const char* buffer, int size, int mode = w3d::Parse_All);
    int GetUnconsumed() const { return m_unconsumed; }
    // Whether the bytes so far end with a whole opcode.
    bool IsBetweenOpcodes();

    // Counts the work of a reader. TK_Error once that, or the memory of keys, references and opcode, is beyond its
    // limit.
    TK_Status Spend(uint64_t work) {
        state.work += work;
        const size_t memory =
            state.opcode_bytes + keys.bytes() + m_last_keys.capacity() * sizeof(int) + m_reference_bytes;
        if (state.work <= options.work_limit && memory <= options.memory_limit) return TK_Ok;
        return OverLimit("stream too costly");
    }

    // Reads the file that `SetFileName` named and then, unless the read flags forbid it, those that it refers to.
    // A file that is among its own referrers is passed over. TK_Done when all were read to their end.
    TK_Status ParseFile();

    // The version in ";; HSF V15.55 " at the start of `bytes`. 0 without such a header; `Error` for a bad number.
    int ReadHeaderVersion(std::string_view bytes);

    // Makes the handler of an opcode that was just taken the current one. For `TK_Default`.
    BBaseOpcodeHandler& Dispatch(uint8_t opcode);

    virtual void OnStreamEnd() {}

    TK_Status StartDecompression() { return accumulator.StartDecompression(); }
    TK_Status StopDecompression(bool end = false) { return accumulator.StopDecompression(end); }

    // --- Writing

    // Lends room for output. Bytes that did not fit the last buffer come first, and TK_NeedMoreData says that still
    // more of them wait. So after the last `Write`, buffers are lent until one gets TK_Ok.
    TK_Status PrepareBuffer(char* buffer, int size);
    // How many bytes of that buffer are filled.
    int GetOutputLength() const { return int(accumulator.OutputLength()); }

    TK_Status StartCompression() { return accumulator.StartCompression(); }
    TK_Status StopCompression(bool flush = true) { return accumulator.StopCompression(flush); }

    // Pauses beyond `limits::pauses`, or beyond 2 GB, are not listed.
    void NotePause(int64_t offset);
    void SetInitialPause(int32_t offset);

    // `bounding` holds the minima, then the maxima; each axis was cut into `steps`.
    void NoteQuantizationError(int steps, const float* bounding, int dimensions);
    float GetQuantizationError() const { return m_quantization_error; }

    void SetSceneBounds(const float bounding[6]);
    void SetSceneBoundsFromSphere(const float center[3], float radius);
    const std::optional<w3d::Box>& GetSceneBounds() const { return m_scene_bounds; }

    // --- Keys

    TK_Status IndexOfKey(int key, int& index) const { return keys.IndexOfKey(key, index); }
    // `index` counts from the first tag of the current file.
    TK_Status KeyOfIndex(int index, int& key) const;
    int GetFirstIndex() const;
    // `file` is null for a single stream, and lasts until the next `AddExternalFile`.
    TK_Status GetKeyVariantInFile(int key, int variant, int& offset, int& length, const char*& file) const;

    // The keys of the object that was just read or written: those that the next tag numbers.
    const std::vector<int>& GetLastKeys() const { return m_last_keys; }
    TK_Status append_last_key(int key);
    void SetLastKey(int key) { m_last_keys.assign(1, key); }
    void ClearLastKeys() { m_last_keys.clear(); }
    // Fails unless there is exactly one.
    TK_Status GetLastKey(int& key);

    // Gives `key` the next index.
    TK_Status AssignIndex(int key);
    // Writes a Tag for each last key that has no index, and notes that its `variant`, unless that is -1, lies at
    // `state.object_offset`, which is used up, or else where the last opcode began.
    virtual TK_Status Tag(int variant = -1);

    // Notes an object under three numbers that are typical of it; and looks among those for one that `handler` matches.
    void StoreInstanceKey(int key, int variant, const BBaseOpcodeHandler& handler, int a, int b, int c);
    bool LookUpInstance(BBaseOpcodeHandler& handler, int a, int b, int c);

    bool IsVisited(int key) const { return m_visited.contains(key); }
    void AddVisited(int key);

    void SetRevisitContext(int context) { m_revisit_context = context; }
    // Puts the one last key at the front of the list.
    TK_Status RecordRevisit(uint8_t kind, float priority, int value);
    // The highest priority first.
    void SortRevisits();
    const std::deque<w3d::Revisit>& GetRevisits() const { return m_revisits; }

    // Forgets instances, revisits, contexts and external references.
    virtual void ClearLists();

    // --- Contexts: the keys of the segments into which files are read

    void PushContext(int key) { m_contexts.push_back(key); }
    // Both answer -1 when there is none.
    int PopContext();
    int GetContext() const { return m_contexts.empty() ? -1 : m_contexts.back(); }

    virtual void CreateContext(int /*key*/) {}
    virtual void EnterContext(int /*key*/) {}
    virtual void LeaveContext(int /*key*/) {}

    // --- Files. Narrow names are UTF-8. A stream that is open takes the file's place for reading.

    void SetFileName(const char* name) { m_file_name = name; }
    void SetFileName(const char16_t* name);
    virtual TK_Status OpenFile(const char* name, bool write = false);
    virtual TK_Status OpenFile(const char16_t* name, bool write = false);
    virtual TK_Status CloseFile();
    // The stream stays the caller's.
    virtual TK_Status OpenStream(DWFCore::DWFInputStream* stream);
    virtual TK_Status CloseStream();

    // Reading at the end is an error.
    virtual TK_Status ReadBuffer(char* buffer, int size, int& got);
    virtual TK_Status WriteBuffer(const char* buffer, int size);
    // A negative offset counts from the end. What is parsed next begins with an opcode, outside compressed stretches,
    // unless the caller has come back to where it left off, or to the first byte that the parser has not taken.
    virtual TK_Status SeekFile(int64_t offset);
    virtual TK_Status GetFileSize(uint64_t& size);

    // Position the file at its dictionary, or at an object that the dictionary has placed.
    virtual TK_Status FindDictionary();
    virtual TK_Status FindEntity(int key, int variant = 0);

    // The files of one read, each with its own count of tags. The one added or selected last is the current one.
    void AddExternalFile(std::string_view name);
    TK_Status SelectFile(std::string_view name);
    // Empty when there is none.
    std::string_view GetCurrentFile() const;

    // The queue of files that are still to be read. TK_Error beyond `limits::reference_bytes`.
    TK_Status AddExternalReference(std::string_view name, int context);
    // Drops the head, and answers whether another is left.
    bool NextExternalReference();
    // Null and 0 when the queue is empty.
    const char* GetExternalReferenceName() const;
    int GetExternalReferenceContext() const;

    // --- The log. Nothing is written unless `options.logging` is set.

    bool Logs(w3d::Log_Option option = w3d::Log_Always) const {
        return options.logging && (options.log_options & option) == option;
    }
    // Null: "hsf_import_log.txt".
    void SetLogFile(const char* name) { m_log_name = name ? name : ""; }
    TK_Status OpenLogFile(const char* name, const char* mode);
    void CloseLogFile() { m_log.close(); }
    void AppendLog(std::string_view text);
    // As far as it is Latin-1, and then once more as codes.
    void AppendLog(std::u16string_view text);
    void LogRule(size_t length, char fill);
    void LogOpcode(int64_t sequence, uint8_t opcode);

    // Counts and logs an opcode that is read or written.
    void NoteOpcode(uint8_t opcode) {
        ++state.sequence;
        if (options.logging) LogOpcode(state.sequence, opcode);
    }

private:
    using Handlers = std::vector<std::unique_ptr<BBaseOpcodeHandler>>;

    struct External_File {
        std::string name;
        int first_index;
        std::optional<size_t> referrer;  // in m_files
    };
    struct External_Reference {
        std::string name;
        int context;
        std::optional<size_t> referrer;
    };

    static int append(Handlers& list, BBaseOpcodeHandler* handler);
    void install_handlers();
    TK_Status parse_opcodes(int mode, bool& executed);
    TK_Status execute_current();
    void change_context(std::optional<int> from, std::optional<int> to);
    std::optional<int> top_context() const;
    TK_Status open_own_log(const char* mode);
    TK_Status parse_one_file(const External_Reference& file);
    TK_Status parse_blocks();
    bool is_own_referrer(const External_Reference& file) const;

    std::array<std::unique_ptr<BBaseOpcodeHandler>, 256> m_handlers;
    Handlers m_first_list;
    Handlers m_second_list;
    TK_Default m_default;
    BBaseOpcodeHandler* m_current = &m_default;
    int m_unconsumed = 0;
    int64_t m_parsed_to = 0;                // the offset in the file behind the bytes that were parsed last
    bool m_parsing = false;                 // more than those, by now
    std::unordered_set<int64_t> m_left_at;  // where the file stood before it was moved, since the last bytes came
    int64_t m_sought = 0;
    bool m_moved = false;  // the file is at `m_sought`, and what is parsed there begins afresh
    bool m_text_form = false;
    int m_indent = 0;

    float m_quantization_error = 0;
    std::optional<w3d::Box> m_scene_bounds;

    std::vector<int> m_last_keys;
    std::multimap<std::tuple<uint8_t, int, int, int>, w3d::Instance_Record> m_instances;
    std::unordered_set<int> m_visited;
    std::deque<w3d::Revisit> m_revisits;
    int m_revisit_context = 0;
    std::vector<int> m_contexts;

    std::string m_file_name;
    std::unique_ptr<DWFCore::DWFFileDescriptor> m_file;
    DWFCore::DWFInputStream* m_stream = nullptr;
    std::vector<External_File> m_files;
    std::optional<size_t> m_current_file;
    std::deque<External_Reference> m_references;
    size_t m_reference_bytes = 0;

    w3d::Log m_log;
    std::string m_log_name;
};

// Read a whole file with `ParseFile`: through the given toolkit, which is restarted first, or else through a new one
// with those read flags.
TK_Status ParseStreamFile(const char* name, uint32_t read_flags, BStreamFileToolkit* toolkit = nullptr);
TK_Status ParseStreamFile(const char16_t* name, uint32_t read_flags, BStreamFileToolkit* toolkit = nullptr);
template <class Char>
TK_Status ParseStreamFile(const Char* name, BStreamFileToolkit* toolkit) {
    return ParseStreamFile(name, 0, toolkit);
}
