#pragma once

// Opcodes that name something outside the stream.

#include "dwf/w3dtk/coding/handler.h"

// Another stream, which belongs into the open segment.
class TK_External_Reference : public w3d::Handler<TK_External_Reference> {
public:
    static constexpr w3d::Traits traits{.since = 805};

    TK_External_Reference() : Handler(TKE_External_Reference) {}

    std::string string;  // a file name; a relative one counts from the folder of the toolkit's current file

    // Queues the file with the toolkit, for its present context. The last keys stay.
    TK_Status Execute(BStreamFileToolkit& toolkit) override;

protected:
    void fields(w3d::Coder& io) override { io.text("String", string, io.escaped_length(string.size())); }
};

class TK_URL : public w3d::Handler<TK_URL> {
public:
    static constexpr w3d::Traits traits{.since = 805};

    TK_URL() : Handler(TKE_URL) {}

    std::string string;

protected:
    void fields(w3d::Coder& io) override { io.text("String", string, io.escaped_length(string.size())); }
};

// An image whose pixels are kept elsewhere.
class W3D_Image : public w3d::Handler<W3D_Image> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .clonable = false, .reset_keeps = true};

    W3D_Image() : Handler(TKE_W3D_Image) {}

    std::string name;  // up to 255 bytes in a binary stream
    int32_t width = 0, height = 0;
    int8_t bits_per_pixel = 0;

    // Drops the name only.
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;
};
