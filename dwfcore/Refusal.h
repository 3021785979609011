#pragma once

// Limits guard against hostile files, but a sound one can meet them too, and then what is left of it must not pass for
// the whole. So whoever refuses a part of a drawing for its cost leaves that on record, whatever it answers, and
// whoever has opened the file asks once, at the end.

#include <cstddef>

namespace DWFCore {

// What this thread has refused so far.
inline thread_local size_t refusals = 0;

// Notes a refusal, and passes on the answer to it: `return refused(WT_Result::Corrupt_Data);`
template <class Answer>
Answer refused(Answer answer) {
    ++refusals;
    return answer;
}

// Tells whether anything has been refused since it was made.
class RefusalWatch {
public:
    bool refused() const { return refusals != m_before; }
    // For who makes up for what was refused: nobody else hears of it.
    void forgive() const { refusals = m_before; }

private:
    const size_t m_before = refusals;
};

}  // namespace DWFCore
