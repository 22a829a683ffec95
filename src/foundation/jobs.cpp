#include "foundation/jobs.h"

#include "foundation/exceptions.h"
#include "platform/drives.h"

#include <QCoreApplication>

#include <cerrno>

using namespace std::chrono_literals;

void JobContext::ThrowIfStopped() const {
    if (StopRequested())
        throw ResultException(ResultCode::Cancelled);
}

JobContext::Clock::duration JobContext::Patience() const {
    return m_whole ? std::min(m_patience.load(), m_whole->Patience()) : m_patience.load();
}

void JobContext::AwaitEnd(const QString& path, std::thread call,
                          const std::function<bool(std::chrono::milliseconds)>& endsWithin) const {
    std::future<void> answer;
    Clock::time_point asked;
    while (!endsWithin(20ms)) {
        const Clock::duration patience = Patience();
        const bool answers = !answer.valid() || answer.wait_for(0s) == std::future_status::ready;
        if (answers && patience != Forever) {
            answer = AskDrive(path);
            asked = Clock::now();
        }
        if (!StopRequested() && Clock::now() - asked < patience)
            continue;
        call.detach();
        ThrowIfStopped();
        throw ResultException(ResultCode::SystemError, ETIMEDOUT);
    }
    call.join();
}

const JobContext& WithoutJob() {
    static const struct Hurried : JobContext {
        Hurried() { Hurry(3s); }
    } context;
    return context;
}

Job::Job(std::shared_ptr<Task> task) : m_task(std::move(task)) {
    // The thread borrows the task, because the handle joins it first; the way back holds it
    // weakly, because the handle may be gone by then.
    const auto run = [task = m_task.get(), application = QCoreApplication::instance(),
                      weak = std::weak_ptr(m_task)] {
        task->Run();
        const auto deliver = [weak] {
            if (const auto finished = weak.lock()) {
                finished->thread.join();
                finished->Deliver();
            }
        };
        QMetaObject::invokeMethod(application, deliver, Qt::QueuedConnection);
    };
    m_task->thread = std::thread(run);
}

Job& Job::operator=(Job&& other) noexcept {
    Abandon();
    m_task = std::move(other.m_task);
    return *this;
}

void Job::RequestStop() {
    if (m_task)
        m_task->context.RequestStop();
}

void Job::Finish() {
    if (!IsRunning())
        return;
    const std::shared_ptr<Task> task = std::move(m_task); // `done` may begin the next one
    task->context.Hurry();
    task->thread.join();
    task->Deliver();
}

void Job::Abandon() {
    RequestStop();
    AbandonWhenDone();
}

void Job::AbandonWhenDone() {
    if (IsRunning()) {
        m_task->context.Hurry();
        m_task->thread.join();
    }
    m_task.reset();
}
