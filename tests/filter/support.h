/*
 * Gives the tests a fixture whose requests already point at one scratch file and one drawing.
 * Loading writes the given bytes to that file and has the filter fill the drawing, whose contents
 * are then copied out into plain values that can be compared. The requests hold pointers into the
 * fixture, so its members must stay where they are. Where a test has to limit or count file
 * access, an in-memory replacement takes over the library's I/O functions for as long as it
 * exists.
 */
#pragma once

// A host for the filter's tests: small drawings and packages, the calls with their records, and what they leave.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "Common/dwffilter.h"
#include "platform/text/unicode.h"
#include "tests/support/scratch.h"

namespace filter_test {

using namespace testing_support;
using namespace std::string_literals;

// Only the frame around the opcodes is added here; the opcodes go in unchecked, so a test can pass
// broken ones.
inline std::string stream(const std::string& opcodes) { return "(W2D V06.01)" + opcodes + "(EndOfDWF)"; }

inline std::string plotInfo(const std::string& units, const std::string& area) {
    return "(PlotInfo show 0 " + units + " 2000 2000 " + area + " ((1 0 0)(0 1 0)(0 0 1)))";
}

struct XY {
    double x, y;

    // Allows for rounding when lists of points are compared. Infinite and undefined coordinates
    // are unequal even to themselves.
    friend bool operator==(XY a, XY b) { return std::abs(a.x - b.x) < 1e-6 && std::abs(a.y - b.y) < 1e-6; }
    friend std::ostream& operator<<(std::ostream& out, XY p) { return out << p.x << "," << p.y; }
};
using Points = std::vector<XY>;

inline XY xy(const Point3& point) { return {point.x, point.y}; }

// A copy of an object. The pointers of its record are not to be followed.
struct Object : ObjectRecord {
    Points at;
    std::u16string characters, link, linkName;
};

class Drawing : public Vector {
public:
    Drawing() : Vector{} { Vectiq_InitVector(this); }
    // The destructor frees what the vector holds, so a copy would free it a second time.
    Drawing(const Drawing&) = delete;
    ~Drawing() { Vectiq_FreeVector(this); }

    std::vector<Object> objects() {
        std::vector<Object> found;
        Vectiq_EnumObjects(this, collect, &found, 0);
        return found;
    }

    // Such as "walls:2 doors:0", with the number of objects of each.
    std::string layers() {
        std::string list;
        for (int i = 0; i < Vectiq_GetLayerCount(this); ++i) {
            LayerHandle layer;
            LayerRecord record;
            Vectiq_GetLayerByIndex(this, i, &layer);
            Vectiq_GetLayerInfo(this, &layer, &record);
            std::vector<Object> found;
            Vectiq_EnumLayerObjects(this, &layer, collect, &found, 0);
            list += (i > 0 ? " " : "") + unicode::to_utf8(record.name) + ":" + std::to_string(found.size());
        }
        return list;
    }

private:
    // Called back for each object with the list as `found`. It copies points and strings while the
    // record's data is still there, then gives the data back.
    static int collect(Vector* vector, ObjectHandle handle, void* found) {
        Object& object = static_cast<std::vector<Object>*>(found)->emplace_back();
        Vectiq_GetObjectData(vector, handle, Vectiq_GetObjectType(handle), &object);
        for (int32_t i = 0; i < object.pointCount; ++i) object.at.push_back(xy(object.points[i]));
        if (object.text) object.characters = object.text;
        const char16_t *address, *name;
        Vectiq_GetLink(vector, handle, &address, &name);
        if (address) object.link = address;
        if (name) object.linkName = name;
        // Freed through a copy, so whatever the call does to its record leaves the pen, font and
        // other values in `object` as they were.
        ObjectRecord lent = object;
        return Vectiq_FreeObjectData(lent.type, &lent);
    }
};

// Files by name in place of the file system, while it lives.
class MemoryFiles {
public:
    MemoryFiles() {
        // The table holds this object's address once per function, so the object must not be
        // copied or moved. The exchange leaves the former functions in m_io, and the destructor
        // swaps them back in. Two of these must therefore end in the reverse order of their
        // creation.
        m_io = {open, read, write, seek, close, this, this, this, this, this};
        Rastiq_ExchangeIoFunctions(&m_io);
    }
    ~MemoryFiles() { Rastiq_ExchangeIoFunctions(&m_io); }

    std::map<std::u16string, std::string> files;
    size_t room = SIZE_MAX;  // how long a file may get
    int opened = 0, closed = 0;

private:
    struct Handle {
        // Points into `files`. A map does not move its entries, so this stays valid when more
        // files are added.
        std::string* bytes;
        size_t position;
    };
    static MemoryFiles& self(void* user) { return *static_cast<MemoryFiles*>(user); }

    static int open(const char16_t* name, int flags, int, void* user) {
        MemoryFiles& me = self(user);
        // Creating empties a file that is already there; any other flags need the file to exist.
        if (flags == RASTIQ_OPEN_CREATE) me.files[name].clear();
        if (!me.files.contains(name)) return -1;
        me.m_handles.push_back({&me.files[name], 0});
        // The count doubles as the index of the handle just added. Handles are never removed, so
        // the two stay in step unless a test changes `opened`.
        return me.opened++;
    }
    static int read(int file, void* buffer, int count, void* user) {
        auto& [bytes, position] = self(user).m_handles[file];
        // A seek may have gone past the end, where std::string::copy would throw.
        const size_t got = position < bytes->size() ? bytes->copy(static_cast<char*>(buffer), count, position) : 0;
        position += got;
        return int(got);
    }
    static int write(int file, const void* buffer, int count, void* user) {
        auto& [bytes, position] = self(user).m_handles[file];
        // With room for 100 bytes and the position at 90, a write of 20 takes 10 and reports 10,
        // as a full disk would.
        const size_t taken = std::min<size_t>(count, self(user).room - position);
        // Overwrites what is there and grows the file at its end: 4 bytes written at 8 of 10 make
        // it 12 long.
        bytes->replace(position, taken, static_cast<const char*>(buffer), taken);
        position += taken;
        return int(taken);
    }
    static int64_t seek(int file, int64_t offset, int origin, void* user) {
        auto& [bytes, position] = self(user).m_handles[file];
        // In the order of SEEK_SET, SEEK_CUR and SEEK_END: offset -4 with origin 2 in a file of 10
        // bytes gives 6.
        const size_t bases[] = {0, position, bytes->size()};
        return position = bases[origin] + offset;
    }
    static int close(int, void* user) {
        ++self(user).closed;
        return 0;
    }

    RastiqIoFunctions m_io;
    std::vector<Handle> m_handles;
};

// The requests are ready for a call on the file that `setFile` writes.
class Filter : public testing::Test {
protected:
    Filter() {
        info.size = sizeof info;
        // The members' own initializers have run by now, so `fileName` is complete. Changing it
        // later could leave both requests with a dangling pointer.
        infoRequest.fileName = loadRequest.fileName = fileName.c_str();
        infoRequest.info = &info;
        infoRequest.pageOptions = loadRequest.pageOptions = &page;
        infoRequest.extended.fitMode = infoRequest.basic.fitMode = FLT_FIT_NONE;
        loadRequest.mode = FLT_LOAD_INTO_VECTOR;
        loadRequest.vector = &drawing;
    }

    void setFile(const std::string& bytes) { writeFile(path, bytes); }

    int load(const std::string& bytes) {
        setFile(bytes);
        return fltLoad(&loadRequest);
    }

    // Leaves "name=value;" for each item in `properties`.
    int readProperties() {
        std::vector<MetadataItem> items;
        MetadataItemList list{&items, nullptr};
        // The filter calls this with the number of items before it fills them in. It captures
        // nothing so that it can be a plain function pointer, and finds the vector through `user`.
        const auto makeRoom = [](MetadataItemList* list, int32_t count) -> int {
            EXPECT_GT(count, 0);
            auto& items = *static_cast<std::vector<MetadataItem>*>(list->user);
            items.resize(count);
            list->items = items.data();
            return FLT_SUCCESS;
        };
        MetadataRequest request{fileName.c_str(), &list, makeRoom};
        const int result = fltReadFileMetaDataItems(&request);
        // Cleared even when the call fails, so no properties of an earlier file remain.
        properties.clear();
        for (const auto& [name, value] : items)
            properties += unicode::to_utf8(name) + "=" + unicode::to_utf8(value) + ";";
        return result;
    }

    // An archive of the parts, in their order, as a plain ZIP tool makes it.
    std::string zip(const std::vector<std::pair<std::string, std::string>>& parts, const std::string& level = "-6") {
        const Scratch folder;
        // zip adds the parts in the order they are named. -X leaves out extra file attributes, and
        // -nw takes names literally, even those with brackets.
        std::string command = "cd " + shellWord(folder.path()) + " && zip -q -X -nw " + level + " parts.zip";
        for (const auto& [name, bytes] : parts) {
            writeFile(folder / name, bytes);
            command += " " + shellWord(name);
        }
        // At some times of day the archive would not be taken for DWFx.
        const auto [status, output] =
            runCommand("find " + shellWord(folder.path()) + " -exec touch -t 202001011200 {} + && " + command);
        EXPECT_EQ(status, 0) << output;
        return readFile(folder / "parts.zip");
    }

    // The order of these three matters: the path is made from the folder, and the name from the
    // path.
    Scratch scratch;
    const std::filesystem::path path = scratch / "Grundriß.dwf";
    const std::u16string fileName = unicode::from_utf8(path.string());
    Drawing drawing;
    FileInfoRecord info{};
    PageOptions page{};
    InfoRequest infoRequest{};
    LoadRequest loadRequest{};
    std::string properties;
};

}  // namespace filter_test
