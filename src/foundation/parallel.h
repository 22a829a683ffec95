#pragma once

#include "foundation/exceptions.h"

// Qt's keyword of this name is a function's name in oneTBB.
#pragma push_macro("emit")
#undef emit
#include <oneapi/tbb/parallel_for.h>
#include <oneapi/tbb/task_arena.h>
#include <oneapi/tbb/task_group.h>
#pragma pop_macro("emit")

#include <algorithm>

/// Calls body(0) to body(count - 1) on all cores, in no particular order. What comes out must not
/// depend on it: store results by index.
template <class Body>
void ParallelFor(size_t count, const Body& body) {
    tbb::task_group_context loop;
    tbb::parallel_for(size_t(0), count, body, loop);
    if (loop.is_group_execution_cancelled()) // half done, as in TaskGroup::wait
        throw ResultException(ResultCode::Cancelled);
}

/// How many pieces of a long stream are in work at once: enough for every core to find the next
/// one ready, and few enough to cost little memory.
inline size_t PiecesUnderWay() {
    return 3 * size_t(std::min(tbb::this_task_arena::max_concurrency(), 16));
}

/// Work beside one's own: run(body) starts it on another core, wait() ends when all is done and
/// throws what was thrown there. Left without wait(), by an exception, it gives up what was not
/// begun.
class TaskGroup {
public:
    TaskGroup() = default;
    ~TaskGroup() {
        m_tasks.cancel();
        try {
            m_tasks.wait();
        } catch (...) { // a second exception would end the program
        }
    }
    TaskGroup(const TaskGroup&) = delete;
    TaskGroup& operator=(const TaskGroup&) = delete;

    template <class Body>
    void run(Body&& body) {
        m_tasks.run(std::forward<Body>(body));
    }
    void wait() {
        // Inside a task beside which another one has failed, work is left out. That failure, being
        // the first, is the one that is told.
        if (m_tasks.wait() == tbb::canceled)
            throw ResultException(ResultCode::Cancelled);
    }

private:
    tbb::task_group m_tasks;
};
