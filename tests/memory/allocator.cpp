/*
 * Stands in front of the process's allocator so that a chosen allocation can be refused and blocks
 * that are not freed can be found. While `watch` is null the replacements pass straight through;
 * runFailing points it at a record on its own stack for the length of one call. From then on
 * malloc, calloc and realloc first ask refuses(), which counts and decides, and then let replace()
 * keep the set of live blocks. sweep() repeats such runs with a higher failing number each time,
 * until nothing is refused or a fault shows.
 */
#include "tests/memory/allocator.h"

#include <dlfcn.h>
#include <fcntl.h>

#include <cerrno>
#include <cstdlib>
#include <mutex>
#include <new>
#include <unordered_set>

#include "dwfcore/Override.h"
#include "tests/support/scratch.h"

// These run before the sanitizers are set up.
#define REPLACEMENT __attribute__((visibility("default"), no_sanitize("address", "undefined")))

#if defined(__SANITIZE_ADDRESS__)
#define REAL(name) __interceptor_##name
#else
// The C library's own entry points, bound when linking. Looking them up by dlsym could allocate,
// and so come back here before they are known.
#define REAL(name) __libc_##name
#endif

extern "C" {
void* REAL(malloc)(size_t);
void* REAL(calloc)(size_t, size_t);
void* REAL(realloc)(void*, size_t);
void REAL(free)(void*);
}

namespace memory_test {
namespace {

struct Watch {
    size_t failing;
    Shortage shortage;
    size_t count = 0;
    std::unordered_set<void*> blocks = {};
    std::mutex mutex = {};
};

Watch* watch = nullptr;
// While the watch itself allocates.
thread_local bool bookkeeping = false;
// While a library runs that cannot bear a failure.
thread_local bool sparing = false;

bool refuses() {
    // Comes before the lock: the set allocates its nodes while replace() holds the mutex, which
    // one thread must not lock twice. Such allocations are not counted either, so the numbers stay
    // those of the work.
    if (bookkeeping || sparing) return false;
    const std::lock_guard lock(watch->mutex);
    const size_t n = watch->count++;
    // With `failing` at 2, eOnce refuses number 2 alone, and eForGood refuses 2, 3, 4 and so on.
    if (n < watch->failing || (n > watch->failing && watch->shortage == Shortage::eOnce)) return false;
    errno = ENOMEM;
    return true;
}

// Either may be null. A block that is older than the watch stays unknown to it when it moves.
void* replace(void* freed, void* allocated) {
    if (bookkeeping) return allocated;
    bookkeeping = true;
    {
        const std::lock_guard lock(watch->mutex);
        if ((!freed || watch->blocks.erase(freed)) && allocated) watch->blocks.insert(allocated);
    }
    bookkeeping = false;
    return allocated;
}

int openDescriptors() {
    int count = 0;
    for (int descriptor = 0; descriptor < 32; ++descriptor) count += fcntl(descriptor, F_GETFD) != -1;
    return count;
}

}  // namespace

Run runFailing(size_t n, Shortage shortage, const std::function<void()>& work) {
    Watch current{n, shortage};
    watch = &current;
    work();
    // Must come before `current` is destroyed, as its set then frees its nodes through the free()
    // below. A `work` that threw would skip this and leave `watch` pointing into a dead frame.
    watch = nullptr;
    // Number n was reached only if more than n were counted: number 3 takes a count of 4.
    return {current.count > n, current.blocks.size()};
}

void sweep(Shortage shortage, const std::function<void()>& work, const std::function<std::string(bool)>& judge,
           size_t step, size_t first) {
    const testing_support::Scratch temporaries;
    const char* const former = getenv("TMPDIR");
    const std::string formerFolder = former ? former : "/tmp";
    unsetenv("TMP");
    setenv("TMPDIR", temporaries.path().c_str(), 1);

    work();  // fills what lasts for the process: fonts, the paging records
    // Counted after the first run, so that what the process keeps open for good is not taken for
    // lost.
    const int descriptors = openDescriptors();
    const auto faultOf = [&](size_t n, bool& failed) -> std::string {
        Run run = runFailing(n, shortage, work);
        // A cache may keep a block once. What is lost is lost every time.
        for (int again = 0; again < 3 && run.blocksKept > 0; ++again) run = runFailing(n, shortage, work);
        failed = run.failed;
        if (run.blocksKept > 0) return std::to_string(run.blocksKept) + " blocks are lost";
        if (openDescriptors() != descriptors) return "a descriptor stays open";
        if (!std::filesystem::is_empty(temporaries.path())) return "a temporary file stays";
        return judge(failed);
    };

    size_t n = first;
    std::string fault;
    // `n` moves on after the last run too. With three allocations and a step of 1, runs 0 to 2
    // fail, run 3 does not, and n ends at 4; hence `n - step` below.
    for (bool failed = true; failed && fault.empty(); n += step) fault = faultOf(n, failed);
    EXPECT_EQ(fault, "") << "with allocation " << n - step << " failing";
    EXPECT_GT(n, first + step) << "no allocation was seen";
    setenv("TMPDIR", formerFolder.c_str(), 1);
}

}  // namespace memory_test

using memory_test::refuses;
using memory_test::replace;
using memory_test::watch;

extern "C" {

REPLACEMENT void* malloc(size_t bytes) noexcept {
    if (!watch) return REAL(malloc)(bytes);
    return refuses() ? nullptr : replace(nullptr, REAL(malloc)(bytes));
}

REPLACEMENT void* calloc(size_t count, size_t bytes) noexcept {
    if (!watch) return REAL(calloc)(count, bytes);
    return refuses() ? nullptr : replace(nullptr, REAL(calloc)(count, bytes));
}

REPLACEMENT void* realloc(void* block, size_t bytes) noexcept {
    if (!watch) return REAL(realloc)(block, bytes);
    // A refused realloc leaves the old block alone and on record, since the caller still owns it.
    return refuses() ? nullptr : replace(block, REAL(realloc)(block, bytes));
}

REPLACEMENT void free(void* block) noexcept {
    // Forgotten before it is freed. Afterwards another thread may be given the same address, and
    // its record would be the one erased.
    if (watch) replace(block, nullptr);
    REAL(free)(block);
}

// The font subsetter corrupts its own tables when an allocation fails. Its caller makes sure of room beforehand.
REPLACEMENT void* hb_subset_or_fail(void* face, const void* request) {
    // RTLD_NEXT searches behind this definition, so the lookup does not find this very function.
    static const auto real = reinterpret_cast<decltype(&hb_subset_or_fail)>(dlsym(RTLD_NEXT, "hb_subset_or_fail"));
    const DWFCore::Override spared(memory_test::sparing, true);
    return real(face, request);
}

}  // extern "C"

// Those of the sanitizers do not go through malloc.
REPLACEMENT void* operator new(size_t bytes) {
    // malloc(0) may return null, which would pass for a lack of memory here.
    if (void* const block = malloc(bytes ? bytes : 1)) return block;
    throw std::bad_alloc();
}
REPLACEMENT void* operator new[](size_t bytes) { return operator new(bytes); }
REPLACEMENT void* operator new(size_t bytes, const std::nothrow_t&) noexcept { return malloc(bytes ? bytes : 1); }
REPLACEMENT void* operator new[](size_t bytes, const std::nothrow_t&) noexcept { return malloc(bytes ? bytes : 1); }
REPLACEMENT void operator delete(void* block) noexcept { free(block); }
REPLACEMENT void operator delete[](void* block) noexcept { free(block); }
REPLACEMENT void operator delete(void* block, size_t) noexcept { free(block); }
REPLACEMENT void operator delete[](void* block, size_t) noexcept { free(block); }
REPLACEMENT void operator delete(void* block, const std::nothrow_t&) noexcept { free(block); }
REPLACEMENT void operator delete[](void* block, const std::nothrow_t&) noexcept { free(block); }
