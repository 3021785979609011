/*
 * Drains input streams through one shared loop that hands every block to a consumer, which
 * collects it, writes it on or ignores it; filling a caller's buffer has a loop of its own.
 */
#include "dwfcore/Stream.h"

#include <memory>

#include "dwfcore/Exception.h"

namespace DWFCore {
namespace {

template <class Consumer>
uint64_t forEachBlock(DWFInputStream& source, Consumer consume) {
    const auto block = std::make_unique_for_overwrite<char[]>(kStreamBlockBytes);
    uint64_t total = 0;
    while (const size_t count = source.read(block.get(), kStreamBlockBytes)) {
        consume(std::string_view(block.get(), count));
        total += count;
    }
    return total;
}

}  // namespace

size_t readFully(DWFInputStream& source, void* buffer, size_t count) {
    size_t total = 0;
    while (total < count) {
        // A read may bring fewer bytes than were asked for, so only a read of 0 counts as the end.
        const size_t arrived = source.read(static_cast<char*>(buffer) + total, count - total);
        if (arrived == 0) break;
        total += arrived;
    }
    return total;
}

std::string readAll(DWFInputStream& source, size_t maximumBytes) {
    std::string bytes;
    forEachBlock(source, [&](std::string_view block) {
        // The subtraction cannot wrap, because the text never grows past the maximum. With 8 of 10
        // bytes held, a block of 3 exceeds the 2 left and throws.
        if (block.size() > maximumBytes - bytes.size()) {
            throw DWFOverflowException(u"The stream is too large to be held in memory", "DWFCore::readAll");
        }
        bytes += block;
    });
    return bytes;
}

void writeAll(DWFOutputStream& target, std::string_view bytes) {
    if (!bytes.empty() && target.write(bytes.data(), bytes.size()) < bytes.size()) {
        throw DWFIOException(u"File write error");
    }
}

uint64_t copyStream(DWFInputStream& source, DWFOutputStream& target) {
    return forEachBlock(source, [&](std::string_view block) { writeAll(target, block); });
}

uint64_t drainStream(DWFInputStream& source) {
    return forEachBlock(source, [](std::string_view) {});
}

}  // namespace DWFCore
