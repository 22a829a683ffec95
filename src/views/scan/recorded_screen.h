#pragma once

#include "camera/stored_camera.h"
#include "ui/base_dialog.h"
#include "ui/file_dialog.h"
#include "ui/file_work.h"
#include "ui/menu_bar.h"
#include "ui/progress.h"
#include "ui/screen.h"
#include "ui/screen_tools.h"
#include "views/scan/scan_saved.h"

class CPulrec;

/// The commands of the menus with which recorded scans are evaluated.
enum RecordedCommand {
    CmdOpen = 57601,
    CmdSave = 57603,
    CmdPrint = 57607,
    CmdExport = 33115,
    CmdExit = 32807,
    CmdInstrument = 32821,
    CmdGps = 33000,
    CmdCamera = 33005,
    CmdDefects = 33121,
    CmdMapSettingsOn = 33017,
    CmdMapSettingsOff = 33018,
    CmdSegmentAdd = 33190,
    CmdSegmentDelete = 33193,
    CmdSegmentInstrument = 33201,
    CmdSegmentShow = 33202,
    CmdFlip = 32813,
    CmdLengthOn = 32814,
    CmdLengthOff = 32815,
    CmdThicknessOn = 32816,
    CmdThicknessOff = 32817,
    CmdRecoveryOn = 32818,
    CmdRecoveryOff = 32819,
};

/// Open, Save, Print, what else a screen gives out, and Exit.
MenuEntry FileMenu(const std::vector<MenuEntry>& exports = {});

/// Base of every screen that shows a recorded inspection: its menu bar, the file that it shows, and
/// the commands Open, Save, Print, Exit, GPS and camera with their keys. It knows nothing of the
/// picture. What the operator has changed is lost only when he says so.
class CRecordedScreen : public CDialogNC, public IScreen, public FileWork {
    Q_OBJECT
public:
    void OpenFile(const FileOpened& opened) override { LoadInspection(Setup().Path, opened); }
    QString FilePath() const override { return m_path; }
    void OnLanguageChanged() override;
    void OnUnitChanged() override { RefreshTexts(); }
    /// F10+F1 is the camera, F10+F2 the GPS position.
    intptr_t OnMessage(const Message& message) override;

    QString SaveQuestion() const override;
    void SaveWork(std::function<void()> saved) override { SaveScan(std::move(saved)); }

    const StoredCamera& Camera() const { return m_camera; }

protected:
    static constexpr QSize BannerSize = {167, 50};

    CRecordedScreen(const DialogLayout& layout, QWidget* parent);

    virtual std::vector<MenuEntry> Menu() const = 0;
    /// How the inspection's files are called.
    virtual FileKind InspectionKind() const = 0;
    virtual QString FilePrefix() const = 0;
    /// The channel that the inspection was recorded with; null while none is loaded.
    virtual const CPulrec* RecordedChannel() const = 0;
    /// Reads the file in a job and shows it. When it cannot be read, what is shown stays.
    virtual void LoadInspection(const QString& path, const FileOpened& done) = 0;
    using FileJob = std::function<ScanSaved(JobContext&)>;
    /// Takes what the file will hold, or keeps it from changing; the result writes it on a worker.
    virtual FileJob PrepareFile(const QString& path) = 0;
    virtual void OnFileSaved(const QString& /*path*/) {}
    /// What could not be read of a damaged file that is shown; empty when it is whole.
    virtual QString Damage() const { return {}; }
    virtual void PrintScan() = 0;
    /// All texts anew, after a change of the scan, the language or the unit.
    virtual void RefreshTexts() = 0;
    /// What is enabled and checked, after anything that may change it.
    virtual void RefreshMenuState();

    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() final;
    /// To where the screen was opened from; nothing is lost by it any more.
    virtual void Leave();

    bool IsLoaded() const { return RecordedChannel() != nullptr; }
    void OpenScan();
    /// Asks for its name. `saved` is called when all of it is in the file.
    void SaveScan(std::function<void()> saved = {});
    void SaveInspection(const QString& path, std::function<void()> saved = {});
    /// For LoadInspection. `open` runs on a worker and gives an OpenedScan; when nothing is lost by
    /// it, `show` takes its data, and `shown` is called when `done` has put the window on the
    /// screen.
    template <class Open, class Show>
    void LoadInJob(
        const QString& path, const FileOpened& done, Open open, Show show,
        std::function<void()> shown = [] {}) {
        // What is written while it is read counts as a change.
        const auto file = std::make_shared<FileState>(path, FileState::Content::ReadLater);
        if (!IsLoaded())
            KeepWork(*file, {});
        m_work.Start(
            this, {.Text = ProgressText(ProgressKind::Loading), .MayCancel = true},
            [file, open = std::move(open)](JobContext& context) mutable {
                auto opened = open(context);
                if (opened.Data)
                    file->ReadContent();
                return opened;
            },
            [=, this](auto& outcome) {
                using Opened = decltype(outcome.get());
                const auto opened = std::make_shared<Opened>(outcome.get());
                if (!opened->Data)
                    return done(ReasonOf(opened->Code, path, InspectionKind()));
                const bool asks = HasUnsavedWork(this);
                BeforeLoss(this, [=, this] {
                    if (asks && file->HasChanged()) // he has just saved there
                        return LoadInspection(path, done);
                    RememberPath(path);
                    show(std::move(opened->Data));
                    KeepWork(*file, Evaluation());
                    done(ResultCode::Ok);
                    TellWhatIsMissing(opened->Code);
                    shown();
                });
            });
    }
    /// For `shown`: where the file may be wrong about how its A-scans were formed, and it can be
    /// seen, the operator decides; `form` forms them by another logic.
    void CheckLogic(const std::function<bool()>& hasTwoTraces,
                    const std::function<void(int16_t logic)>& form);
    /// Files are offered where the last one was.
    QString InspectionFolder() const;
    void RememberPath(const QString& path);
    /// The operator does; he may be asked in a dialog of the screen.
    bool Agrees(Text question);
    /// Asks where a table of the scan is to go; TellExported says how that ended.
    std::optional<QString> AskCsvPath();
    void TellExported(const QString& path, ResultCode result);
    /// Puts the menu bar across the top; gives its height.
    int PlaceMenu();
    /// For the label that says what to pick next.
    static void StyleAsHint(QWidget& label, int fontSize = 9);
    /// The plate that names the kind of scan.
    static void PaintBanner(QPainter& painter, QPoint topLeft, const QString& kind);

    CMyMenuBar m_menu;
    StoredCamera m_camera{this}; ///< the screen opens it on the pictures of each file
    ProgressJob m_work;

private:
    void ShowGpsData();
    void TakeNewName(const QString& path);
    void TellWhatIsMissing(ResultCode read);

    QString m_path;
    QString m_lastExport; ///< the next one is proposed there
};
