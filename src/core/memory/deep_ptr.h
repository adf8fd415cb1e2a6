#pragma once

#include <cstdlib>
#include <type_traits>
#include <utility>

// Owns an object of a type that the holder knows only by name, because a later room defines it. Whoever makes the
// object, with MakeDeep, knows the type; destroying and copying then work everywhere. A copy is a copy of the object.
template <class T>
class DeepPtr {
  public:
    DeepPtr() = default;
    DeepPtr(std::nullptr_t) {}
    DeepPtr(const DeepPtr& other) : m_object(other.m_object ? other.m_operations->copy(other.m_object) : nullptr) {
        m_operations = other.m_operations;
    }
    DeepPtr(DeepPtr&& other) noexcept
        : m_object(std::exchange(other.m_object, nullptr)), m_operations(other.m_operations) {}
    DeepPtr& operator=(DeepPtr other) noexcept {
        std::swap(m_object, other.m_object);
        std::swap(m_operations, other.m_operations);
        return *this;
    }
    ~DeepPtr() {
        if (m_object) m_operations->destroy(m_object);
    }

    T* get() const { return m_object; }
    T& operator*() const { return *m_object; }
    T* operator->() const { return m_object; }
    explicit operator bool() const { return m_object; }
    void reset() { *this = DeepPtr(); }

  private:
    struct Operations {
        T* (*copy)(const T*);  // of a type that can't be copied: ends the program
        void (*destroy)(T*);
    };
    template <class Made>
    static T* Copy(const T* object) {
        if constexpr (std::is_copy_constructible_v<Made>)
            return new Made(*object);
        else
            std::abort();
    }
    template <class Made, class... Arguments>
    friend DeepPtr<Made> MakeDeep(Arguments&&... arguments);

    T* m_object = nullptr;
    const Operations* m_operations = nullptr;
};

template <class T, class... Arguments>
DeepPtr<T> MakeDeep(Arguments&&... arguments) {
    static constexpr
        typename DeepPtr<T>::Operations operations{&DeepPtr<T>::template Copy<T>, [](T* object) { delete object; }};
    DeepPtr<T> made;
    made.m_object = new T(std::forward<Arguments>(arguments)...);
    made.m_operations = &operations;
    return made;
}

template <class T>
T& GetOrMake(DeepPtr<T>& pointer) {
    if (!pointer) pointer = MakeDeep<T>();
    return *pointer;
}
