#pragma once

#include "dwf/XAML/reader/page_parser.h"
#include "dwf/XAML/reader/side_parser.h"

namespace xaml {

// Keeps the two parsers of a page in step.
class Reader {
public:
    // REQUIRES: the file has its input streams, and keeps them while this lives.
    explicit Reader(WT_XAML_File& file) : m_file(file), m_side(file, m_turn), m_page(file, m_turn) {}

    // Runs turns until the file's queue holds an object; behind the documents that is the end, once, and after that
    // the answer is `Need_More_Data`. A failure is final. REQUIRES: the queue is empty.
    WT_Result fill_queue();

    // The elements of the page below that number are not read.
    void skip_below(int64_t number) { m_turn.skip_below = std::max(m_turn.skip_below, number); }

private:
    void run_turns();

    WT_XAML_File& m_file;
    Turn m_turn;
    WT_XAML_W2X_Parser m_side;
    WT_XAML_Xaml_Parser m_page;
    WT_Result m_outcome;
};

}  // namespace xaml
