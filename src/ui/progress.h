#pragma once

#include "foundation/file_writer.h"
#include "foundation/jobs.h"
#include "ui/base_dialog.h"
#include "ui/unattended.h"

#include <QCloseEvent>

#include <functional>

enum class ProgressKind {
    Processing = 1,
    Loading = 2,
    PleaseWait = 3,
};
QString ProgressText(ProgressKind kind);

/// Tells the operator that a window is at work and how far it is. The window takes no input while
/// the display exists; it can be destroyed at any moment. Long work belongs in a ProgressJob,
/// which feeds a display of its own.
class CProgressDlg : public CBaseDialog {
    Q_OBJECT
public:
    /// `window` is any widget of the window that waits.
    CProgressDlg(QWidget* window, const QString& text);

    /// From 0 to 1. Cheap enough for every record that arrives.
    void SetPart(double part);
    /// Offers a Cancel button and Esc, which call this once.
    void AllowCancel(std::function<void()> onCancel);

    /// Blocks the window now, but appears only if the work takes longer than this.
    void ShowAfter(int milliseconds);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;
    /// On Wayland Qt closes it when its window gets a new surface.
    void closeEvent(QCloseEvent* event) override { event->ignore(); }

private:
    const QString m_text;
    std::function<void()> m_onCancel;
};

/// Opens a display for what the GUI thread waits for, such as data from the instrument. It closes
/// when the pointer lets go of it.
std::unique_ptr<CProgressDlg> BeginProgress(QWidget* window, const QString& text);

/// How a ProgressJob shows itself.
struct ProgressOptions {
    QString Text = ProgressText(ProgressKind::Processing);
    /// The work must then look at its context often. Other work, such as a save, is finished even
    /// when its window or the program has to end.
    bool MayCancel = false;
    /// That a save will put into place at its end. When it takes long, as its drive may have fallen
    /// silent, the operator may give it up.
    QString File = {};
};

/// No other window may choose this name now, though there may be no such file yet.
bool IsBeingSaved(const QString& path);

/// Saves a file that is ready. Meanwhile its window waits, but no other one. However slow or busy
/// the drive is, nobody but the operator gives it up.
ResultCode SaveInJob(QWidget* window, const QString& path,
                     const std::function<ResultCode(const JobContext&)>& save);
FileSaver SaverOf(QWidget* window);
/// Waits in the same way for a drive, which may only be busy. False when the operator no longer
/// does.
bool AwaitDrive(QWidget* window, const QString& path);

/// Long work of a window: runs it on a thread of its own, blocks the window and shows the progress
/// that the work writes into its context. A member of the screen that it belongs to. With nobody
/// there, all is done when Start returns, and a save that was running goes on beside it.
///
///     m_loading.Start(this, {.Text = ProgressText(ProgressKind::Loading), .MayCancel = true},
///                     [path](JobContext& job) { return ReadFile(path, job); },
///                     [this](std::future<Data>& result) { Show(result.get()); });
class ProgressJob {
public:
    ~ProgressJob() { Abandon(); }

    /// Ends what still runs. When `done` is called the display is gone and the window usable; it
    /// may start the next job or destroy this one. Work that was cancelled ends with whatever it
    /// throws then, as a rule ResultException with ResultCode::Cancelled.
    template <class Work, class Done>
    void Start(QWidget* window, const ProgressOptions& options, Work work, Done done) {
        const bool nobodyIsThere = Provide<Unattended>::Current();
        if (!nobodyIsThere || !IsSaving()) // the system gives little time, and a drive may be slow
            Abandon();
        if (nobodyIsThere)
            return Job(std::move(work), std::move(done)).Finish();
        m_mayCancel = options.MayCancel;
        m_job = Job(std::move(work), [this, done = std::move(done)](auto& result) mutable {
            m_display.reset();
            done(result);
        });
        Show(window, options);
    }
    bool IsRunning() const { return m_job.IsRunning(); }
    void RequestStop() { m_job.RequestStop(); }
    /// Ends the work and waits for it; `done` is not called any more.
    void Abandon();

private:
    bool IsSaving() const { return IsRunning() && !m_display->windowFilePath().isEmpty(); }
    void Show(QWidget* window, const ProgressOptions& options);

    std::unique_ptr<CProgressDlg> m_display;
    Job m_job;
    bool m_mayCancel = false;
};
