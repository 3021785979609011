/*
 * Turns rows of one-bit pixels into Group 3X and back. The code tables are kept as text and become
 * a `Code_Book` for each colour, which the encoder asks by run length and the decoder by the bits
 * read. The encoder writes each row as plain runs, while the decoder takes all three modes. It
 * works in a single row buffer that still holds the row above when the next one starts, so rows
 * must be decoded in order.
 */
#include "dwf/duzizu/drawables/group3x.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

namespace w2d::group3x {
namespace {

// The values are those of the two mode bits, high bit first. The fourth value, 3, has no name here
// and makes `read_row` fail.
enum Mode { Runs, Runs_Over_Row_Above, Raw };

// Runs below 64 have a terminating code. Longer ones begin with make-up codes, which stand for multiples of 64.
constexpr size_t terminating_codes = 64, longest_make_up = 2560, longest_code = 13;

// The terminating codes, then the make-up codes up to 1728.
constexpr std::string_view white_codes =
    "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 110101 101010 101011 "
    "0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 0010011 0100100 0011000 00000010 00000011 "
    "00011010 00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 00101001 00101010 00101011 "
    "00101100 00101101 00000100 00000101 00001010 00001011 01010010 01010011 01010100 01010101 00100100 00100101 "
    "01011000 01011001 01011010 01011011 01001010 01001011 00110010 00110011 00110100 "
    "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 011010010 "
    "011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 011011011 010011000 010011001 "
    "010011010 011000 010011011 ";
// The place of a code in its list gives its run: 0 to 63 one by one, then 64, 128 and so on. Each
// code needs a space behind it, even the last, because the constructor of `Code_Book` cuts off one
// character more than the code.
constexpr std::string_view black_codes =
    "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 00000111 000011000 "
    "0000010111 0000011000 0000001000 00001100111 00001101000 00001101100 00000110111 00000101000 00000010111 "
    "00000011000 000011001010 000011001011 000011001100 000011001101 000001101000 000001101001 000001101010 "
    "000001101011 000011010010 000011010011 000011010100 000011010101 000011010110 000011010111 000001101100 "
    "000001101101 000011011010 000011011011 000001010100 000001010101 000001010110 000001010111 000001100100 "
    "000001100101 000001010010 000001010011 000000100100 000000110111 000000111000 000000100111 000000101000 "
    "000001011000 000001011001 000000101011 000000101100 000001011010 000001100110 000001100111 "
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 0000001101100 "
    "0000001101101 0000001001010 0000001001011 0000001001100 0000001001101 0000001110010 0000001110011 0000001110100 "
    "0000001110101 0000001110110 0000001110111 0000001010010 0000001010011 0000001010100 0000001010101 0000001011010 "
    "0000001011011 0000001100100 0000001100101 ";
// The make-up codes from 1792 on, for both colours.
constexpr std::string_view shared_codes =
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 000000010110 "
    "000000010111 000000011100 000000011101 000000011110 000000011111 ";

// From 64 on, only multiples of 64 have a place of their own: 63 gives 63, 64 gives 64, 128 gives
// 65, and 2560 gives 103, the last.
constexpr size_t code_index(size_t run) {
    return run < terminating_codes ? run : terminating_codes - 1 + run / terminating_codes;
}

// The codes of one colour, in both directions.
class Code_Book {
public:
    explicit Code_Book(std::string_view own_codes) {
        size_t run = 0;
        for (std::string_view rest : {own_codes, shared_codes}) {
            for (; !rest.empty(); run += run < terminating_codes ? 1 : terminating_codes) {
                const std::string_view code = rest.substr(0, rest.find(' '));
                rest.remove_prefix(code.size() + 1);
                // The leading 1 keeps codes apart that differ only in their zeros in front. For
                // white, 0111 (run 2) becomes 23 and 00111 (run 10) becomes 39.
                size_t path = 1;
                for (const char bit : code) path = 2 * path + (bit == '1');
                m_codes[code_index(run)] = code;
                m_runs[path] = static_cast<uint16_t>(run);
            }
        }
    }

    // REQUIRES: one code stands for `run`.
    std::string_view code(size_t run) const { return m_codes[code_index(run)]; }
    // `path` is a 1 followed by the bits read so far.
    std::optional<uint16_t> run(size_t path) const { return m_runs[path]; }

private:
    std::array<std::string_view, code_index(longest_make_up) + 1> m_codes;
    // A path of 13 bits behind its leading 1 is at most 16383, so 2 << 13 entries cover every path
    // that `read_code` can look up.
    std::array<std::optional<uint16_t>, 2 << longest_code> m_runs;
};

const Code_Book& code_book(bool color) {
    static const Code_Book white(white_codes), black(black_codes);
    return color ? black : white;
}

class Encoder {
public:
    void write_row(std::span<const uint8_t> packed, size_t columns) {
        const auto pixel = [&](size_t column) { return (packed[column / 8] >> (7 - column % 8) & 1) != 0; };
        write_bits("00");
        bool color = false;
        for (size_t column = 0; column < columns; color = !color) {
            // The first run has colour 0 even if the row starts with a 1, and is then empty. The
            // pixels 1 1 1 0 0 give runs of 0, 3 and 2, written as 00110101, 10 and 0111.
            const size_t start = column;
            while (column < columns && pixel(column) == color) ++column;
            write_run(color, column - start, column == columns);
        }
    }

    std::vector<uint8_t> bytes;

private:
    void write_run(bool color, size_t length, bool ends_row) {
        const Code_Book& book = code_book(color);
        while (length >= terminating_codes) {
            // A run of 200 becomes 192 and 8. Very long runs repeat the longest code: 5200 becomes
            // 2560, 2560, 64 and 16.
            const size_t make_up = std::min(length - length % terminating_codes, longest_make_up);
            write_bits(book.code(make_up));
            length -= make_up;
        }
        // Within a row, a run of 128 needs the code for 0 behind its make-up code, since only a
        // terminating code changes the colour. At the end of the row that 0 is left out, because
        // the decoder stops once the row is full and would take the code for the next row's mode.
        if (length > 0 || !ends_row) write_bits(book.code(length));
    }

    void write_bits(std::string_view bits) {
        for (const char bit : bits) {
            if (m_bit_count % 8 == 0) bytes.push_back(0);
            bytes.back() |= (bit == '1') << m_bit_count++ % 8;
        }
    }

    size_t m_bit_count = 0;
};

class Decoder {
public:
    explicit Decoder(std::span<const uint8_t> bytes) : m_bytes(bytes) {}

    // `row` holds the row above when this is called.
    bool read_row(std::span<uint8_t> row) {
        const int high = read_bit(), mode = 2 * high + read_bit();
        if (mode == Raw) std::ranges::generate(row, [this] { return read_bit(); });
        // The runs are combined by exclusive or, so over zeros they give the pixels themselves. In
        // mode 1 the row above stays in place to be combined with them.
        if (mode == Runs) std::ranges::fill(row, 0);
        const bool sound = mode == Raw || (mode <= Runs_Over_Row_Above && read_runs(row));
        // `read_bit` counts on past the end, so a row that was completed with made-up zeros is
        // caught here.
        return sound && m_position <= 8 * m_bytes.size();
    }

private:
    // Inverts the pixels that lie in runs of colour 1.
    bool read_runs(std::span<uint8_t> row) {
        for (bool color = false; !row.empty();) {
            // Runs of 0 do not shorten the row, but the loop still ends: behind the input there
            // are only zeros, for which `read_code` finds nothing.
            const std::optional<uint16_t> run = read_code(code_book(color));
            if (!run || *run > row.size()) return false;
            for (uint8_t& pixel : row.first(*run)) pixel ^= color;
            row = row.subspan(*run);
            if (*run < terminating_codes) color = !color;
        }
        return true;
    }

    std::optional<uint16_t> read_code(const Code_Book& book) {
        size_t path = 1;
        while (path < 1 << longest_code && !book.run(path)) path = 2 * path + read_bit();
        return book.run(path);
    }

    // Behind the end come zeros, which make no code.
    int read_bit() {
        const size_t at = m_position++;
        return at / 8 < m_bytes.size() ? m_bytes[at / 8] >> at % 8 & 1 : 0;
    }

    std::span<const uint8_t> m_bytes;
    size_t m_position = 0;
};

}  // namespace

std::vector<uint8_t> encode(std::span<const uint8_t> packed, size_t rows, size_t columns) {
    Encoder encoder;
    for (size_t row = 0; row < rows; ++row) encoder.write_row(packed.subspan(row * packed_row_bytes(columns)), columns);
    return std::move(encoder.bytes);
}

WT_Result decode(std::span<const uint8_t> coded, size_t rows, size_t columns,
                 const std::function<void(std::span<const uint8_t>)>& take_row) {
    Decoder decoder(coded);
    // The buffer starts as zeros, which serve as the row above the first one.
    std::vector<uint8_t> pixels(columns);
    for (size_t row = 0; row < rows; ++row) {
        if (!decoder.read_row(pixels)) return WT_Result::Corrupt_Data;
        // The next row overwrites this buffer, so `take_row` must copy what it wants to keep. Rows
        // ahead of a bad one have been handed over by the time decoding fails.
        take_row(pixels);
    }
    return WT_Result::Success;
}

}  // namespace w2d::group3x
