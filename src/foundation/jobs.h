#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <thread>
#include <type_traits>

class QString;

/// What long work and whoever waits for it tell each other. Cheap enough for inner loops, from
/// any thread. Work can also be called directly, with a context of its own.
class JobContext {
public:
    JobContext() = default;
    /// For one of several parts of the work, which may run side by side: it stops with the whole,
    /// and fills `share` of its progress.
    JobContext(JobContext& whole, double share) : m_whole(&whole), m_share(share) {}

    bool StopRequested() const {
        return m_stop.load(std::memory_order_relaxed) || (m_whole && m_whole->StopRequested());
    }
    void RequestStop() { m_stop.store(true, std::memory_order_relaxed); }
    /// Throws ResultException (Cancelled) when a stop was requested.
    void ThrowIfStopped() const;

    /// Gives what `call` gives, which works on a path of the operator. Its drive may fall silent:
    /// when a stop is requested, or in a hurry, the call is then left behind with all that it owns,
    /// and this throws ResultException (Cancelled, SystemError).
    template <class Call>
    auto Await(const QString& path, Call call) const {
        std::packaged_task<std::invoke_result_t<Call&>()> task(std::move(call));
        auto result = task.get_future();
        AwaitEnd(path, std::thread(std::move(task)), [&result](std::chrono::milliseconds time) {
            return result.wait_for(time) == std::future_status::ready;
        });
        return result.get();
    }
    /// The GUI thread waits for the work from now on: for a slow drive to its end, but not for one
    /// that has been silent for so long.
    void Hurry(std::chrono::milliseconds patience = std::chrono::seconds(10)) {
        m_patience = patience;
    }
    /// How long the work may still wait for somebody who is silent.
    std::chrono::steady_clock::duration Patience() const;

    /// The part that is done, from 0 to 1.
    double Progress() const { return m_progress.load(std::memory_order_relaxed); }
    void SetProgress(double part) {
        double gain = part - m_progress.exchange(part, std::memory_order_relaxed);
        for (const JobContext* inner = this; inner->m_whole; inner = inner->m_whole)
            inner->m_whole->m_progress.fetch_add(gain *= inner->m_share, std::memory_order_relaxed);
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr auto Forever = Clock::duration::max();
    void AwaitEnd(const QString& path, std::thread call,
                  const std::function<bool(std::chrono::milliseconds)>& endsWithin) const;

    JobContext* m_whole = nullptr;
    double m_share = 1;
    std::atomic<bool> m_stop = false;
    std::atomic<Clock::duration> m_patience = Forever;
    std::atomic<double> m_progress = 0;
};

/// For a small file, which the GUI thread reads or writes without a job: always in a hurry.
const JobContext& WithoutJob();

/// One piece of long work on a thread of its own, and the handle on it that its owner keeps on
/// the GUI thread. Without the handle there is neither a thread nor a call back: whoever destroys
/// or replaces it asks the work to stop and waits for it. The work must therefore look at its
/// context between two chunks, ask drives through it, never wait for the GUI thread, and touch no
/// widget.
class Job {
public:
    Job() = default;
    /// Runs `work(JobContext&)` and then, on the GUI thread, `done(std::future<Result>&)`, whose
    /// get() returns the result or throws what the work threw. What `done` doesn't get, but was
    /// thrown, is thrown into the event loop: no failure is lost.
    template <class Work, class Done>
    Job(Work work, Done done)
        : Job(std::make_shared<TaskOf<Work, Done>>(std::move(work), std::move(done))) {}
    ~Job() { Abandon(); }
    Job(Job&& other) noexcept = default;
    Job& operator=(Job&& other) noexcept;

    /// Until `done` is called.
    bool IsRunning() const { return m_task && m_task->thread.joinable(); }
    /// From 0 to 1; for a display that asks a few times a second.
    double Progress() const { return m_task ? m_task->context.Progress() : 0; }
    /// Asks the work to end early; `done` is still called.
    void RequestStop();
    /// Waits for the end of the work, and calls `done` before it returns.
    void Finish();
    /// Asks the work to stop and waits for it; `done` is not called any more.
    void Abandon();
    /// Like Abandon, but the work goes on to its end.
    void AbandonWhenDone();

private:
    struct Task {
        virtual ~Task() = default;
        virtual void Run() = 0;     ///< on the worker
        virtual void Deliver() = 0; ///< on the GUI thread
        JobContext context;
        std::thread thread;
    };

    template <class Work, class Done>
    struct TaskOf : Task {
        using Result = std::invoke_result_t<Work&, JobContext&>;
        TaskOf(Work w, Done d) : work(std::move(w)), done(std::move(d)) {}
        void Run() override {
            try {
                if constexpr (std::is_void_v<Result>) {
                    (*work)(this->context);
                    promise.set_value();
                } else {
                    promise.set_value((*work)(this->context));
                }
            } catch (...) {
                promise.set_exception(std::current_exception());
            }
            work.reset(); // so that its data is freed here, not on the GUI thread
        }
        void Deliver() override {
            Done callBack = std::move(done);
            std::future<Result> outcome = promise.get_future();
            callBack(outcome);
            if (outcome.valid())
                outcome.get();
        }
        std::optional<Work> work;
        std::promise<Result> promise;
        Done done;
    };

    explicit Job(std::shared_ptr<Task> task);

    std::shared_ptr<Task> m_task; ///< only the GUI thread ever shares it
};
