#include "foundation/jobs.h"

#include "foundation/exceptions.h"

#include <QCoreApplication>

void JobContext::ThrowIfStopped() const {
    if (StopRequested())
        throw ResultException(ResultCode::Cancelled);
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
    task->thread.join();
    task->Deliver();
}

void Job::Abandon() {
    RequestStop();
    AbandonWhenDone();
}

void Job::AbandonWhenDone() {
    if (IsRunning())
        m_task->thread.join();
    m_task.reset();
}
