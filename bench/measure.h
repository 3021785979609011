#pragma once

// Benchmarks here compare two pieces of work within one run, so that the machine and its load cancel out.

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <limits>

namespace bench {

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
