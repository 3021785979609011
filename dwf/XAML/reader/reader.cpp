/*
 * Steps both parsers through the turns and hands out the resulting objects one by one. `next`
 * takes from the file's object list, and only when that is empty does `run_turns` move the shared
 * turn on to the lowest number that either parser waits for. The first failure is kept in
 * `m_outcome` and empties the list.
 */
#include "dwf/XAML/reader/reader.h"

#include "dwf/XAML/definitions/header.h"
#include "dwf/XAML/limits.h"

namespace xaml {

Reader::Reader(WT_XAML_File& file) : m_file(file), m_side(file, m_turn), m_page(file, m_turn) {
    m_parts.setKind(DWFCore::BudgetShare::Kind::eAccompanying);
    m_work.beginDocument(file.sharedWork);
    if (!file.w2xInputStream) return;
    for (DWFCore::BudgetShare* share : {&m_parts, &m_turn.drawables})
        share->beginDocument(file.w2xInputStream->budget());
}

WT_Result Reader::next(std::unique_ptr<WT_Object>& object) {
    WT_TRY(m_outcome);
    try {
        const WT_Result result = w2d::guarded([&] {
            if (m_file.object_list().empty()) run_turns();
            object = m_file.object_list().remove(std::move(object));
            return WT_Result();
        });
        if (result == WT_Result::Success) return result;
        m_outcome = result;
    } catch (const DWFCore::DWFUserCancelledException&) {
        m_outcome = WT_Result::User_Cancelled;
    } catch (...) {
        m_outcome = WT_Result::Internal_Error;
    }
    m_file.object_list() = {};
    return m_outcome;
}

void Reader::pay_for_part(size_t bytes) {
    // A part beyond the limit is charged as if it had just that size.
    m_parts.spend(limits::cost_per_part_byte * std::min(bytes, limits::part_bytes));
}

void Reader::pay_for_work(size_t bytes) {
    m_work.spend(bytes);
    m_work.forfeit();
}

void Reader::run_turns() {
    // The drawables of the last turn are gone with what was read of parts, unless the caller keeps them.
    if (!m_file.options.deferred_delete) {
        m_parts.shrinkTo(0);
        m_turn.drawables.shrinkTo(0);
    }
    Object_List& queue = m_file.object_list();
    // A finished parser answers INT64_MAX, so the other one alone sets the pace.
    const auto next_number = [this] { return std::min(m_side.next_number(), m_page.next_number()); };
    // What opens the documents goes out with the first name, unless the page has elements before that.
    const auto is_opening = [&] { return m_turn.number == 0 && next_number() == Turn::turns_per_name; };
    while ((queue.empty() || is_opening()) && !(m_side.finished() && m_page.finished())) {
        m_turn.number = next_number();
        // The side file goes first, because it writes the prefix length and the latest image
        // number into the turn that the page shares.
        m_side.resume();
        m_page.resume();
    }
    if (!queue.empty()) return;

    auto end = std::make_unique<WT_XAML_End_Of_DWF>();
    end->materialized = true;
    queue.insert(std::move(end));
    // The current call still succeeds and hands out the end object. This outcome answers the call
    // after it.
    m_outcome = WT_Result::Need_More_Data;
}

}  // namespace xaml
