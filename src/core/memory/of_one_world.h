#pragma once

#include <type_traits>

// A field that belongs to one world alone: a copy of its record, which has all the others, begins without it. It acts
// like a plain T. Its copy constructor is explicit, so that nobody loses the value by chance: a variable for it names
// its type.
template <class T>
struct OfOneWorld : T {
    using T::operator=;

    OfOneWorld() = default;
    explicit OfOneWorld(const OfOneWorld&) : OfOneWorld() {}
    OfOneWorld(OfOneWorld&&) = default;
    OfOneWorld& operator=(const OfOneWorld&) = default;
    OfOneWorld& operator=(OfOneWorld&&) = default;
};

template <class T>
requires(std::is_scalar_v<T>) struct OfOneWorld<T> {
    OfOneWorld() = default;
    explicit OfOneWorld(const OfOneWorld&) {}
    OfOneWorld(OfOneWorld&&) = default;
    OfOneWorld& operator=(const OfOneWorld&) = default;
    OfOneWorld& operator=(T value) {
        m_value = value;
        return *this;
    }

    operator T&() { return m_value; }
    operator const T&() const { return m_value; }
    T operator->() const requires(std::is_pointer_v<T>) { return m_value; }

  private:
    T m_value{};
};
