#include "dwf/XAML/reader/reader.h"

#include "dwf/XAML/definitions/header.h"

namespace xaml {

WT_Result Reader::fill_queue() {
    WT_TRY(m_outcome);
    try {
        run_turns();
        return WT_Result::Success;
    } catch (const DWFCore::DWFUserCancelledException&) {
        m_outcome = WT_Result::User_Cancelled;
    } catch (...) {
        m_outcome = WT_Result::Internal_Error;
    }
    m_file.object_list() = {};
    return m_outcome;
}

void Reader::run_turns() {
    Object_List& queue = m_file.object_list();
    while (queue.empty() && !(m_side.finished() && m_page.finished())) {
        m_turn.number = std::min(m_side.next_number(), m_page.next_number());
        m_side.resume();
        m_page.resume();
    }
    if (!queue.empty()) return;

    auto end = std::make_unique<WT_XAML_End_Of_DWF>();
    end->materialized = true;
    queue.insert(std::move(end));
    m_outcome = WT_Result::Need_More_Data;
}

}  // namespace xaml
