#pragma once

#include "dwf/XAML/reader/page_parser.h"
#include "dwf/XAML/reader/side_parser.h"

namespace xaml {

// Keeps the two parsers of a page in step.
class Reader {
public:
    // REQUIRES: the file has its input streams, and keeps them while this lives.
    explicit Reader(WT_XAML_File& file);

    // Replaces `object` by the next one, which may be the same with new content. Behind the documents that is the end,
    // once, and after that the answer is `Need_More_Data`. A failure is final.
    WT_Result next(std::unique_ptr<WT_Object>& object);

    // The elements of the page below that number are not read.
    void skip_below(int64_t number) { m_turn.skip_below = std::max(m_turn.skip_below, number); }

    // Whether the page shows the last drawable. A macro draw comes back like that, and not like an overpost between.
    bool shows_drawables = true;

    // For the classes, to pay for what they read beside the side file.
    WT_XAML_W2X_Parser& side_parser() { return m_side; }
    // Throws when the archive cannot spare a part of that size, and then leaves enough for the rest of the page.
    void pay_for_part(size_t bytes);
    // From the file's `sharedWork`, with what the work has cost the archive for a time.
    void pay_for_work(size_t bytes);

private:
    void run_turns();

    WT_XAML_File& m_file;
    Turn m_turn;
    WT_XAML_W2X_Parser m_side;
    WT_XAML_Xaml_Parser m_page;
    DWFCore::BudgetShare m_parts, m_work;
    WT_Result m_outcome;
};

}  // namespace xaml
