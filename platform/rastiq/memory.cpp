/*
 * Puts the kernel's memory interface on the C heap. The allocating functions share one zeroing
 * path, and blocks for the kernel and for the host come from the same heap. Source positions are
 * accepted but not used.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/rastiq/rastiq.h"

void* Rastiq_AllocMemory(size_t count, size_t size, int, const char*) {
    size_t bytes;
    // Where size_t has 64 bits, 2^33 times 2^31 wraps to 0; without this check the caller would
    // get a tiny block for a huge request.
    if (__builtin_mul_overflow(count, size, &bytes) || bytes > PTRDIFF_MAX) return nullptr;
    // For no bytes calloc may return null, which would look like a failure.
    return std::calloc(std::max<size_t>(bytes, 1), 1);
}

void* Rastiq_AllocBlock(size_t count, size_t size, int line, const char* file) {
    return Rastiq_AllocMemory(count, size, line, file);
}

void* Rastiq_AllocHostMemory(size_t count, size_t size, int line, const char* file) {
    return Rastiq_AllocMemory(count, size, line, file);
}

void* Rastiq_ReallocMemory(void* block, size_t bytes, int, const char*) {
    // Asked for no bytes, realloc would free the block and answer as if it had failed.
    return bytes > PTRDIFF_MAX ? nullptr : std::realloc(block, std::max<size_t>(bytes, 1));
}

void Rastiq_FreeMemory(void* block, int, const char*) { std::free(block); }

void Rastiq_FreeHostMemory(void* block, int, const char*) { std::free(block); }

void Rastiq_CopyMemory(void* to, const void* from, size_t bytes) {
    if (to && from) std::memmove(to, from, bytes);
}

void Rastiq_FillMemory(void* to, int byte, size_t bytes) {
    if (to) std::memset(to, byte, bytes);
}

int Rastiq_CompareBytes(const void* a, const void* b, size_t bytes) {
    // A null pointer sorts before any other: null against a block gives 0 - 1 = -1, the reverse 1,
    // and two nulls 0.
    return a && b ? std::memcmp(a, b, bytes) : !b - !a;
}

int Rastiq_CompareText(const void* a, const void* b, size_t bytes) {
    return a && b ? std::strncmp(static_cast<const char*>(a), static_cast<const char*>(b), bytes) : !b - !a;
}

void Rastiq_NoteDeleteRequest(int, const void*, int, const char*) {}

void Rastiq_NoteDelete(int, const void*, int, const char*) {}

int Rastiq_TranslateError(int code) { return code; }
