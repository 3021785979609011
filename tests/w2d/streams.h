#pragma once

// 2D streams in memory, for tests.

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "dwf/duzizu/file.h"
#include "dwf/duzizu/rendition.h"
#include "platform/text/unicode.h"

inline void PrintTo(const WT_Result& result, std::ostream* out) { *out << "result " << int(WT_Result::Enum(result)); }
inline void PrintTo(const WT_Counted_String& text, std::ostream* out) {
    *out << (text.is_ascii() ? "8-bit" : "16-bit") << " \"" << unicode::to_utf8(text.units()) << '"';
}

namespace w2d_test {

// "03 FF 00" as bytes. Characters between apostrophes stand for themselves: "'{' 07 00".
inline std::string bytes(std::string_view hex) {
    std::string result;
    for (size_t i = 0; i < hex.size(); ++i) {
        if (hex[i] == '\'') {
            while (hex[++i] != '\'') result += hex[i];
        } else if (hex[i] != ' ') {
            result += static_cast<char>(w2d::hex_digit(hex[i]) * 16 + w2d::hex_digit(hex[i + 1]));
            ++i;
        }
    }
    return result;
}

inline std::string header(int version = 601) {
    char text[32];
    std::snprintf(text, sizeof text, "(%s V%02d.%02d)", version < 600 ? "DWF" : "W2D", version / 100, version % 100);
    return text;
}

// All seven stream actions over `data`.
class Memory_Stream {
public:
    Memory_Stream(WT_File& target, std::string content) : data(std::move(content)) {
        target.host = this;
        target.stream_open_callback = [](WT_File& file) {
            file.set_stream_user_data(&file);
            of(file).position = 0;
            if (file.file_mode() == WT_File::Write || file.file_mode() == WT_File::Block_Write) of(file).data.clear();
            return WT_Result();
        };
        target.stream_close_callback = [](WT_File& file) { return file.set_stream_user_data(nullptr), WT_Result(); };
        target.stream_end_seek_callback = [](WT_File& file) {
            return of(file).position = of(file).data.size(), WT_Result();
        };
        target.stream_tell_callback = [](WT_File& file, int64_t& at) { return at = of(file).position, WT_Result(); };
        target.stream_seek_callback = [](WT_File& file, int64_t distance, int64_t& moved) -> WT_Result {
            moved = int64_t(of(file).position) + distance < 0 ? 0 : distance;
            of(file).position += moved;
            return moved == distance ? WT_Result::Success : WT_Result::End_Of_Stream;
        };
        target.stream_read_callback = [](WT_File& file, size_t wanted, size_t& got, void* buffer) -> WT_Result {
            Memory_Stream& self = of(file);
            if (self.position >= self.data.size()) return WT_Result::End_Of_Stream;
            if (self.position >= self.arrived) return WT_Result::Need_More_Data;
            got = self.data.copy(static_cast<char*>(buffer), std::min(wanted, self.arrived - self.position),
                                 self.position);
            self.position += got;
            return WT_Result::Success;
        };
        target.stream_write_callback = [](WT_File& file, size_t count, const void* bytes) -> WT_Result {
            Memory_Stream& self = of(file);
            if (self.position + count > self.capacity) return WT_Result::Write_Failed;
            self.data.replace(self.position, count, static_cast<const char*>(bytes), count);
            self.position += count;
            return WT_Result::Success;
        };
    }

    std::string data;
    size_t position = 0;
    size_t arrived = SIZE_MAX;   // reads beyond this answer Need_More_Data
    size_t capacity = SIZE_MAX;  // writes beyond this fail

private:
    static Memory_Stream& of(WT_File& file) { return *static_cast<Memory_Stream*>(file.host); }
};

class Memory_File : public WT_File, public Memory_Stream {
public:
    explicit Memory_File(std::string content = {}) : Memory_Stream(*this, std::move(content)) {}
    ~Memory_File() override { close(); }
};

// Open for reading, and of no derived class: only such a file takes the short ways of the read loop, as the filter's
// does.
struct Plain_Source {
    explicit Plain_Source(std::string content) : memory(file, std::move(content)) {
        file.set_file_mode(WT_File::Read);
        EXPECT_EQ(file.open(), WT_Result::Success);
    }
    ~Plain_Source() { file.close(); }

    // Both go on to the end, and answer what ended it.
    WT_Result read_all() {
        WT_Result result;
        while (result == WT_Result::Success) result = file.read_and_dispatch_next();
        return result;
    }
    WT_Result copy_into(WT_File& target) {
        WT_Result result;
        while (result == WT_Result::Success) result = file.read_and_dispatch_next_into(target);
        return result;
    }

    WT_File file;
    Memory_Stream memory;
};

enum Form { ASCII, Binary };

// Open for writing.
class Writer : public Memory_File {
public:
    explicit Writer(Form form, int version = 601) {
        options.allow_binary_data = form == Binary;
        options.set_target_version(version, this);
        set_file_mode(Write);
        EXPECT_EQ(open(), WT_Result::Success);
    }

    // All that has been written behind the header, the delayed drawable included.
    std::string body() {
        EXPECT_EQ(flush_deferred_drawable(), WT_Result::Success);
        EXPECT_EQ(flush(), WT_Result::Success);
        return data.substr(header().size());
    }
    // The whole stream.
    std::string finish() {
        EXPECT_EQ(close(), WT_Result::Success);
        return data;
    }
};

inline std::string written(const WT_Object& object, Form form, int version = 601) {
    Writer writer(form, version);
    EXPECT_EQ(object.serialize(writer), WT_Result::Success);
    return writer.body();
}

enum Pace { Whole, Byte_By_Byte };

// Reads and processes a whole stream, header included, and keeps its objects. With the default actions, it also
// expects a plain file, which reads one drawable after another into the same object, to find the same.
class Reader : public Memory_File {
public:
    explicit Reader(std::string stream, Pace pace = Whole, const std::function<void(WT_File&)>& prepare = {})
        : Memory_File(std::move(stream)) {
        if (prepare) prepare(*this);
        if (pace == Byte_By_Byte) arrived = 0;
        set_file_mode(Read);
        EXPECT_EQ(open(), WT_Result::Success);
        do {
            while ((result = read_next_object()) == WT_Result::Need_More_Data && arrived < data.size()) ++arrived;
            if (result != WT_Result::Success) break;
            WT_Object* object = objects.emplace_back(current_object()).get();
            set_current_object(nullptr);
            result = object->process(*this);
        } while (result == WT_Result::Success);
        if (!prepare) expect_the_same_from_a_plain_file();
    }

    template <class T>
    std::vector<T*> all() const {
        std::vector<T*> found;
        for (const auto& object : objects) {
            if (auto* match = dynamic_cast<T*>(object.get())) found.push_back(match);
        }
        return found;
    }
    // Throws when there is none.
    template <class T>
    T& first() const {
        return *all<T>().at(0);
    }

    std::vector<std::unique_ptr<WT_Object>> objects;
    WT_Result result;  // what ended the reading

private:
    void expect_the_same_from_a_plain_file() const {
        Plain_Source plain(data);
        WT_Result plain_result;
        for (const auto& object : objects) {
            plain_result = plain.file.read_and_dispatch_next();
            const WT_Object* other = plain.file.current_object();
            ASSERT_TRUE(other && other->materialized && other->class_id() == object->class_id());
            if (const auto* points = dynamic_cast<const WT_Point_Set_Data*>(object.get())) {
                EXPECT_TRUE(*points == dynamic_cast<const WT_Point_Set_Data&>(*other));
            }
        }
        EXPECT_EQ(plain_result == WT_Result::Success ? plain.file.read_and_dispatch_next() : plain_result, result);
    }
};

// `body` between a header and the end.
inline std::string stream(std::string_view body, int version = 601) {
    return header(version).append(body).append("(EndOfDWF)");
}

// What ends the reading of `body`: End_Of_Drawing when it is sound.
inline WT_Result outcome(std::string_view body, int version = 601) { return Reader(stream(body, version)).result; }

// Whether the reader finds the end of the stream when it skips every operand of `body`.
inline bool can_be_skipped(std::string_view body, int version = 601) {
    Memory_File file(stream(body, version));
    file.set_file_mode(WT_File::Read);
    if (file.open() != WT_Result::Success || file.read_and_dispatch_next() != WT_Result::Success) return false;
    while (file.read_next_object_shell() == WT_Result::Success) {
        if (file.current_object()->class_id() == WT_Object::End_Of_DWF_ID) return true;
    }
    return false;
}

// `object` is written as `expected`. Those bytes can be skipped, and whether they arrive whole or one by one, they
// give an object that is written the same way again and, where the class can be compared, is equal.
template <class T>
void expect_round_trip(const T& object, Form form, const std::string& expected, int version = 601) {
    SCOPED_TRACE(testing::PrintToString(expected));
    EXPECT_EQ(written(object, form, version), expected);
    EXPECT_TRUE(can_be_skipped(expected, version));
    for (Pace pace : {Whole, Byte_By_Byte}) {
        const Reader reader(stream(expected, version), pace);
        ASSERT_EQ(reader.result, WT_Result::End_Of_Drawing);
        const T& read = reader.first<T>();
        EXPECT_EQ(written(read, form, version), expected);
        if constexpr (requires { read == object; }) {
            EXPECT_TRUE(read == object);
        }
    }
}

}  // namespace w2d_test
