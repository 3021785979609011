#pragma once

// Values that many objects share, each kept once and known by a number. References to them stay valid.

#include <cstdint>
#include <deque>
#include <map>

namespace vectiq {

template <class Value>
class Pool {
public:
    // `first` gets the number 0.
    explicit Pool(const Value& first = {}) : m_values{first}, m_numbers{{first, 0}} {}

    uint32_t numberOf(const Value& value) {
        // Neighbouring objects are mostly alike.
        if (value == m_values[m_latest]) return m_latest;
        if (const auto known = m_numbers.find(value); known != m_numbers.end()) return m_latest = known->second;
        m_values.push_back(value);
        return m_latest = m_numbers[value] = static_cast<uint32_t>(m_values.size() - 1);
    }

    size_t size() const { return m_values.size(); }
    const Value& operator[](uint32_t number) const { return m_values[number]; }

private:
    std::deque<Value> m_values;
    std::map<Value, uint32_t> m_numbers;
    uint32_t m_latest = 0;
};

}  // namespace vectiq
