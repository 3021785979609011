#pragma once

// The two interfaces through which all bytes travel, and the loops that drain one into something else.
// A stream belongs to one thread at a time and reports failure by throwing a DWFException.

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace DWFCore {

class Budget;
class DWFFile;

class DWFInputStream {
public:
    DWFInputStream() = default;
    DWFInputStream(const DWFInputStream&) = delete;
    DWFInputStream& operator=(const DWFInputStream&) = delete;
    virtual ~DWFInputStream() = default;

    // How many bytes are left. Only a hint: an archive may claim any size, and a zlib filter guesses.
    // Never allocate by it, and end a loop at a read of 0 instead.
    virtual size_t available() const = 0;

    // The number of bytes placed in `buffer`; 0 only at the end.
    virtual size_t read(void* buffer, size_t bytesToRead) = 0;

    // `origin` is SEEK_SET, SEEK_CUR or SEEK_END. Each class says which position it returns.
    virtual int64_t seek(int origin, int64_t offset) = 0;

    // Whether the bytes come, in the end, out of that file under any of its names. A writer asks before it overwrites.
    virtual bool readsFrom(const DWFFile&) const { return false; }

    // The budget of the archive that the bytes come out of, in the end; null when there is none.
    virtual std::shared_ptr<Budget> budget() const { return nullptr; }

    // The object that keeps the position, in the end. Streams with the same one take the bytes away from one another.
    virtual const void* cursor() const { return this; }
};

class DWFOutputStream {
public:
    DWFOutputStream() = default;
    DWFOutputStream(const DWFOutputStream&) = delete;
    DWFOutputStream& operator=(const DWFOutputStream&) = delete;
    virtual ~DWFOutputStream() = default;

    // Pushes buffered bytes on towards the final sink.
    virtual void flush() = 0;

    // The number of bytes accepted.
    virtual size_t write(const void* buffer, size_t bytesToWrite) = 0;
};

// The size of the blocks in which bytes are moved.
inline constexpr size_t kStreamBlockBytes = 64 * 1024;

// Reads `count` bytes; fewer only where the stream ends.
size_t readFully(DWFInputStream& source, void* buffer, size_t count);

// The rest of the stream, in memory that grows with what arrives. DWFOverflowException beyond `maximumBytes`.
std::string readAll(DWFInputStream& source, size_t maximumBytes = std::numeric_limits<int32_t>::max());

// A write that the target accepts only in part is a DWFIOException.
void writeAll(DWFOutputStream& target, std::string_view bytes);

// Copies the rest of `source` and returns the number of bytes. Does not flush.
uint64_t copyStream(DWFInputStream& source, DWFOutputStream& target);

// Reads the rest of `source` only to count it.
uint64_t drainStream(DWFInputStream& source);

// The pointer by which one object works over another that it may or may not own.
template <class T>
class MaybeOwned {
public:
    MaybeOwned() = default;
    MaybeOwned(T* object, bool owned) : m_object(object), m_owned(owned) {}
    MaybeOwned(const MaybeOwned&) = delete;
    MaybeOwned& operator=(const MaybeOwned&) = delete;
    ~MaybeOwned() { reset(); }

    // Deletes the former object if it was owned, unless it is the new one.
    void reset(T* object = nullptr, bool owned = false) {
        if (m_owned && m_object != object) delete m_object;
        m_object = object;
        m_owned = owned;
    }

    T* get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }

private:
    T* m_object = nullptr;
    bool m_owned = false;
};

// An input stream that takes its bytes from another one. A source that is not owned must outlive it.
class DWFFilterInputStream : public DWFInputStream {
public:
    size_t available() const override { return m_source ? m_source->available() : 0; }
    bool readsFrom(const DWFFile& file) const override { return m_source && m_source->readsFrom(file); }
    std::shared_ptr<Budget> budget() const override { return m_source ? m_source->budget() : nullptr; }
    const void* cursor() const override { return m_source ? m_source->cursor() : this; }

protected:
    DWFFilterInputStream(DWFInputStream* source, bool ownsSource) : m_source(source, ownsSource) {}

    MaybeOwned<DWFInputStream> m_source;
};

// A new `Outer` that owns `inner`, which its constructor takes as a plain pointer. Unlike std::make_unique, `new`
// allocates before it looks at the arguments, so `inner` is not lost when that fails.
template <class Outer, class Inner, class... Arguments>
std::unique_ptr<Outer> makeOver(std::unique_ptr<Inner> inner, Arguments&&... arguments) {
    return std::unique_ptr<Outer>(new Outer(inner.release(), std::forward<Arguments>(arguments)...));
}

}  // namespace DWFCore
