#pragma once

// Deflate packs a thousand bytes into one, so a small archive can ask for gigabytes and minutes. Each open archive has
// one budget, in bytes, for all that is parsed out of it and built from that; see limits.h for its size. Work that
// builds nothing is paid as the bytes that could be built in the same time.

#include <atomic>
#include <cstdint>
#include <memory>

#include "dwfcore/Refusal.h"

namespace DWFCore {

// Thread-safe.
class Budget {
public:
    explicit Budget(int64_t bytes) : m_total(bytes), m_left(bytes) {}
    static std::shared_ptr<Budget> ForArchive(uint64_t archiveBytes);

    int64_t total() const { return m_total; }
    // Returns what is left, which may be less than nothing. A negative amount is given back.
    int64_t take(int64_t bytes) { return m_left.fetch_sub(bytes, std::memory_order_relaxed) - bytes; }

private:
    const int64_t m_total;
    std::atomic<int64_t> m_left;
};

// What one reader has taken from a budget. It goes back when the reader dies, and with it what the reader has built.
// Not thread-safe.
class BudgetShare {
public:
    enum class Kind {
        eOneDocument,    // a further document takes the place of the last one
        eManyDocuments,  // they add up
        eAccompanying,   // one document that a drawing can do without: it gets nothing of the budget's last half
    };

    BudgetShare() = default;
    BudgetShare(const BudgetShare&) = delete;
    BudgetShare& operator=(const BudgetShare&) = delete;
    ~BudgetShare() { giveBack(); }

    void setKind(Kind kind) { m_kind = kind; }
    // Without a budget everything is free.
    void beginDocument(std::shared_ptr<Budget> budget);

    // DWFOverflowException, and nothing is taken, when the budget has not that much left.
    void spend(uint64_t bytes) {
        if (m_budget) spendFrom(*m_budget, bytes);
    }
    // Gives back all but that much, for when only a part of what was built stays.
    void shrinkTo(int64_t bytes);
    // For when what was built passes to another keeper, whose former share goes back.
    void handOver(BudgetShare& heir);
    int64_t spent() const { return m_spent; }
    // What can still be spent.
    uint64_t left() const;
    // Passes on the answer to a document that has met a limit. That goes on record (Refusal.h), unless the drawing can
    // do without the document.
    template <class Answer>
    Answer refused(Answer answer) const {
        return m_kind == Kind::eAccompanying ? answer : DWFCore::refused(answer);
    }
    // What was spent never goes back. For work that a file could ask for again and again.
    void forfeit() { m_spent = 0; }

private:
    int64_t reserve() const { return m_kind == Kind::eAccompanying ? m_budget->total() / 2 : 0; }
    void spendFrom(Budget& budget, int64_t bytes);
    void giveBack();

    std::shared_ptr<Budget> m_budget;
    int64_t m_spent = 0;
    Kind m_kind = Kind::eOneDocument;
};

}  // namespace DWFCore
