#include "ui/progress.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "platform/drives.h"
#include "ui/buttons.h"
#include "ui/fitting_text.h"
#include "ui/modal.h"
#include "ui/theme.h"

#include <QApplication>
#include <QPainter>
#include <QProgressBar>
#include <QTimer>

using namespace std::chrono_literals;

static constexpr int BarId = 1064;
static constexpr int BarSteps = 300; ///< of the bar; smaller advances are not drawn
static constexpr ControlLayout ProgressControls[] = {
    {.Id = BarId, .Factory = Make<QProgressBar>},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel, .Visible = false},
};
static constexpr DialogLayout ProgressLayout = {.Controls = ProgressControls,
                                                .Frame = DialogLayout::NoFrame};

QString ProgressText(ProgressKind kind) {
    switch (kind) {
    case ProgressKind::Loading:
        return LangText(Text::Loading);
    case ProgressKind::PleaseWait:
        return LangText(Text::PleaseWait);
    case ProgressKind::Processing:
        break;
    }
    return LangText(Text::Processing);
}

CProgressDlg::CProgressDlg(QWidget* window, const QString& text)
    : CBaseDialog(ProgressLayout, window ? window->window() : nullptr), m_text(text) {
    setWindowModality(window ? Qt::WindowModal : Qt::ApplicationModal);
    auto& bar = Control<QProgressBar>(BarId);
    bar.setRange(0, BarSteps);
    bar.setValue(0);
    bar.setTextVisible(false);
}

void CProgressDlg::OnInitDialog() {
    ResizeClient({300, m_onCancel ? 160 : 120});
    CentreWindow();
}

void CProgressDlg::OnSize(const QSize& size) {
    const int bottom = size.height() - (m_onCancel ? 45 : 5);
    const int half = (bottom - 10) / 2;
    PlaceControl(BarId, QRect(QPoint(8, bottom - half), QPoint(size.width() - 9, bottom - 4)));
    PlaceControl(IDCANCEL, {(size.width() - 120) / 2, size.height() - 40, 120, 32});
}

void CProgressDlg::OnPaint(QPainter& painter) {
    painter.setPen(ThemeColor(ThemeFrameOuter));
    painter.drawRect(QRect(QPoint(), ClientRect().size()).adjusted(0, 0, -1, -1));
    painter.setPen(ThemeColor(ThemeText));
    painter.setFont(UiFont(16));
    DrawFittingText(
        painter,
        {8, 4, ClientRect().width() - 16, (ClientRect().height() - (m_onCancel ? 45 : 5)) / 2 - 8},
        m_text);
}

void CProgressDlg::SetPart(double part) {
    Control<QProgressBar>(BarId).setValue(std::clamp(RoundToInt(part * BarSteps), 0, BarSteps));
}

void CProgressDlg::AllowCancel(std::function<void()> onCancel) {
    m_onCancel = std::move(onCancel);
    auto& cancel = Control<CSmallButton>(IDCANCEL);
    cancel.SetFontSize(12);
    cancel.show();
    if (IsInitialised())
        OnInitDialog(); // it needs the room
}

void CProgressDlg::OnCommand(int id) {
    if (id != IDCANCEL || !m_onCancel || !FindControl(IDCANCEL)->isEnabled())
        return; // nothing but the end of the work closes the display
    EnableControl(IDCANCEL, false);
    const auto cancel = m_onCancel; // which may end the display
    cancel();
}

void CProgressDlg::ShowAfter(int milliseconds) {
    setAttribute(Qt::WA_DontShowOnScreen); // a modal window that isn't seen
    show();
    QTimer::singleShot(milliseconds, this, [this] {
        hide();
        setAttribute(Qt::WA_DontShowOnScreen, false);
        GrowWithOwner(); // which has found its place and size meanwhile
        CentreWindow();
        show();
    });
}

std::unique_ptr<CProgressDlg> BeginProgress(QWidget* window, const QString& text) {
    auto display = std::make_unique<CProgressDlg>(window, text);
    display->show();
    return display;
}

bool IsBeingSaved(const QString& path) {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [&](const QWidget* window) {
        return qobject_cast<const CProgressDlg*>(window) &&
               PlaceOf(window->windowFilePath()).compare(PlaceOf(path), Qt::CaseInsensitive) == 0;
    });
}

/// IDOK at the end, IDNO when the operator waits no longer, IDCANCEL when his window has to go.
template <class Result>
static int AwaitInDisplay(QWidget* window, const QString& file, const std::future<Result>& end) {
    CProgressDlg display(window, ProgressText(ProgressKind::Processing));
    display.setWindowFilePath(file);
    // Esc and Space right after a save are meant for the window.
    QTimer::singleShot(5s, &display, [&] { display.AllowCancel([&] { display.done(IDNO); }); });
    QTimer clock;
    clock.callOnTimeout(&display, [&] {
        if (end.wait_for(0s) == std::future_status::ready)
            display.done(IDOK);
    });
    clock.start(50);
    return RunModal(display);
}

ResultCode SaveInJob(QWidget* window, const QString& path,
                     const std::function<ResultCode(const JobContext&)>& save) {
    JobContext job;
    std::future<ResultCode> saved = std::async(std::launch::async, [&] { return save(job); });
    // Keys that are typed ahead would be lost to a display.
    if (saved.wait_for(1s) != std::future_status::ready &&
        AwaitInDisplay(window, path, saved) == IDNO)
        job.RequestStop();
    job.Hurry(); // the program may have to end
    return saved.get();
}

FileSaver SaverOf(QWidget* window) {
    return [window](const FileWriter& file, const QString& path) {
        return SaveInJob(window, path,
                         [&](const JobContext& job) { return file.SaveInJob(path, job); });
    };
}

bool AwaitDrive(QWidget* window, const QString& path) {
    return Answers(path) || AwaitInDisplay(window, {}, AskDrive(path)) == IDOK;
}

void ProgressJob::Abandon() {
    if (m_mayCancel)
        m_job.RequestStop();
    m_job.AbandonWhenDone();
    m_display.reset();
}

void ProgressJob::Show(QWidget* window, const ProgressOptions& options) {
    m_display = std::make_unique<CProgressDlg>(window, options.Text);
    m_display->setWindowFilePath(options.File);
    const auto allowCancel = [this] { m_display->AllowCancel([this] { m_job.RequestStop(); }); };
    if (options.MayCancel)
        allowCancel();
    else if (!options.File.isEmpty())
        QTimer::singleShot(5s, m_display.get(), allowCancel);
    // A window that had just been opened could not become active behind the display.
    if (window)
        QObject::connect(m_display.get(), &QObject::destroyed, window->window(),
                         [waiting = window->window()] {
                             if (waiting->isVisible() && !QApplication::activeWindow())
                                 waiting->activateWindow();
                         });
    auto* clock = new QTimer(m_display.get());
    QObject::connect(clock, &QTimer::timeout, m_display.get(),
                     [this] { m_display->SetPart(m_job.Progress()); });
    clock->start(50);
    m_display->ShowAfter(200);
}
