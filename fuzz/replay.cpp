// Stands in for libFuzzer: gives a target each file of a folder once.

#include <cstdint>
#include <cstdio>

#include "tests/support/scratch.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

int main(int argc, char** argv) {
    if (argc != 2 || std::filesystem::is_empty(argv[1])) {
        std::fputs("Name a folder of inputs.\n", stderr);
        return 2;
    }
    for (const auto& file : std::filesystem::directory_iterator(argv[1])) {
        std::puts(file.path().c_str());
        const std::string bytes = testing_support::readFile(file);
        LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
    }
}
