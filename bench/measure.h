#pragma once

// Benchmarks here compare two pieces of work within one run, so that the machine and its load cancel out.

#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <limits>

namespace bench {

// For comparing a large run with a small one. Left to itself the allocator keeps the small run's blocks but gives the
// large run's back to the system, so that only the large one would pay for fresh pages each time.
inline void keep_freed_memory() {
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
}

// The processor time of the fastest of several runs, in seconds.
template <class Work>
double seconds(Work&& work, int runs = 5) {
    double best = std::numeric_limits<double>::infinity();
    for (int run = 0; run < runs; ++run) {
        const std::clock_t start = std::clock();
        work();
        best = std::min(best, double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    return best;
}

// Prints one line: both figures, their ratio, and the ratio that is aimed at.
inline void report(const char* what, double measured, double baseline, double target) {
    std::printf("%-60s %9.4f / %9.4f = %5.2f  (target %.2f)\n", what, measured, baseline, measured / baseline, target);
    std::fflush(stdout);
}

}  // namespace bench
