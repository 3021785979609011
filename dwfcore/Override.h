#pragma once

#include <type_traits>
#include <utility>

namespace DWFCore {

// Gives a variable another value until the end of the scope.
template <class T>
class Override {
public:
    Override(T& variable, std::type_identity_t<T> value)
        : m_variable(variable), m_old(std::exchange(variable, value)) {}
    Override(const Override&) = delete;
    Override& operator=(const Override&) = delete;
    ~Override() { m_variable = m_old; }

private:
    T& m_variable;
    T m_old;
};

}  // namespace DWFCore
