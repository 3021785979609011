#pragma once

#include <string>

#include "dwfcore/Stream.h"

namespace testing_support {

// Appends to a string of the caller's, which can still be read when the stream's owner has deleted the stream.
class IntoString : public DWFCore::DWFOutputStream {
public:
    explicit IntoString(std::string& bytes) : m_bytes(bytes) {}
    void flush() override {}
    size_t write(const void* bytes, size_t count) override {
        m_bytes.append(static_cast<const char*>(bytes), count);
        return count;
    }

private:
    std::string& m_bytes;
};

}  // namespace testing_support
