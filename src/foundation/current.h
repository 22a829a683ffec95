#pragma once

#include <utility>

/// Makes an object reachable from everywhere for as long as this scope lives. The application
/// context owns the process-wide objects (settings store, language, preferences, ...) and
/// provides each of them; a test provides its own. Scopes nest.
template <class T>
class Provide {
public:
    explicit Provide(T& object) : m_before(std::exchange(s_current, &object)) {}
    ~Provide() { s_current = m_before; }
    Provide(const Provide&) = delete;
    Provide& operator=(const Provide&) = delete;

    /// The object provided last, or null.
    static T* Current() { return s_current; }

private:
    static inline T* s_current = nullptr;
    T* m_before;
};
