/*
 * Readers pay here for what they build, from one count shared by an archive. BudgetShare remembers
 * in m_spent what it took, and every return, shrink or handover works from that figure, so a share
 * never gives back more than it holds.
 */
#include "dwfcore/Budget.h"

#include <algorithm>
#include <utility>

#include "dwfcore/Exception.h"
#include "dwfcore/limits.h"

namespace DWFCore {

std::shared_ptr<Budget> Budget::ForArchive(uint64_t archiveBytes) {
    const int64_t earned = std::min<uint64_t>(archiveBytes, limits::kMaxZipBytes) * limits::kBudgetPerArchiveByte;
    return std::make_shared<Budget>(std::max(earned, limits::kLeastBudgetBytes));
}

void BudgetShare::beginDocument(std::shared_ptr<Budget> budget) {
    // The return must come before the new budget is stored, or the bytes would go to the wrong
    // one.
    if (m_kind != Kind::eManyDocuments || budget != m_budget) giveBack();
    m_budget = std::move(budget);
}

void BudgetShare::spendFrom(Budget& budget, int64_t bytes) {
    // Taking first and checking afterwards keeps two threads from spending the same remainder.
    if (budget.take(bytes) < reserve()) {
        budget.take(-bytes);
        throw refused(DWFOverflowException(u"The package holds too much for its size", "DWFCore::BudgetShare::spend"));
    }
    m_spent += bytes;
}

uint64_t BudgetShare::left() const {
    return m_budget ? std::max<int64_t>(m_budget->take(0) - reserve(), 0) : INT64_MAX;
}

void BudgetShare::shrinkTo(int64_t bytes) {
    // With 100 spent and 30 to keep, this takes -70.
    if (m_budget && bytes < m_spent) m_budget->take(bytes - std::exchange(m_spent, bytes));
}

void BudgetShare::handOver(BudgetShare& heir) {
    heir.giveBack();
    heir.m_budget = m_budget;
    heir.m_spent = std::exchange(m_spent, 0);
}

void BudgetShare::giveBack() {
    if (m_budget) m_budget->take(-std::exchange(m_spent, 0));
}

}  // namespace DWFCore
