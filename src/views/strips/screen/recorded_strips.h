#pragma once

#include "foundation/text.h"
#include "views/scan/defects/defect_edit.h"
#include "views/scan/recorded_screen.h"
#include "views/strips/screen/strip_options.h"
#include "views/strips/screen/strip_picks.h"
#include "views/strips/strip_edit.h"
#include "views/strips/strip_file.h"

/// In what the screens of recorded strips differ.
struct StripScreenKind {
    StripFileFormat Format;
    const char16_t* Extension;
    const char16_t* Prefix; ///< of the names that are proposed
    Text FileTypeName;
    Text Name;                ///< on the banner
    ScanStage Folder;         ///< under which its folder is remembered
    bool FixedStrips = false; ///< none can be hidden or get another type
    bool OneChannel = false;  ///< all show one probe: defects and segments are the first strip's
    /// Vertical ones in sight. More than two leave no room beside them for the controls.
    int VerticalStrips = 2;
    unsigned SettingsNeeds = 0; ///< bits of Needs, beside those of a strip's type
};
inline constexpr StripScreenKind MultiStripScreen = {.Format = MultiStripFormat,
                                                     .Extension = u"lmss",
                                                     .Prefix = u"MSS",
                                                     .FileTypeName = Text::MultiStripInspectionFile,
                                                     .Name = Text::MultiChannelScan,
                                                     .Folder = ScanStage::MultiStrip};

enum StripCommand {
    CmdExportImage = 33148,
    CmdSettingsMenu = 33101,
    CmdViewsMenu = 33102,
    CmdDefectsMenu = 33103,
    CmdAddDefect = 33104,
    CmdAutoDetect = 33105,
    CmdClearDefects = 33106,
    CmdDefectsTable = 33107,
    CmdShowDefects = 33108,
    /// These two, and the 31 behind each: one for each strip.
    CmdStripSettings = 33300,
    CmdStripInView = 33340,
};

/// The screen that evaluates recorded strips, of whichever kind of inspection. It sends nothing to
/// an instrument.
class CDLG_MultiStripPP : public CRecordedScreen {
    Q_OBJECT
public:
    enum ControlId {
        BackButton = 1012,
        SaveButton = 1023,
        OpenButton = 1034,
        DefectEditor = 1522,
        ModeHint = 1580,
    };

    explicit CDLG_MultiStripPP(const StripScreenKind& kind = MultiStripScreen,
                               QWidget* parent = nullptr);
    ~CDLG_MultiStripPP() override;

    /// Shows it in place of what there is.
    void SetInspection(std::unique_ptr<StripInspection> inspection);
    /// Null while none is shown.
    StripInspection* Inspection() const { return m_inspection.get(); }
    StripChart& Chart() { return m_chart; }
    StripMarkers& Markers() { return m_markers; }

    /// Applies a change that was made in the dialog of a strip, and shows it.
    void ApplyStripEdit(const StripEditRecord& record);

protected:
    std::vector<MenuEntry> Menu() const override;
    FileKind InspectionKind() const override;
    QString FilePrefix() const override { return QString::fromUtf16(m_kind.Prefix); }
    const CPulrec* RecordedChannel() const override;
    void LoadInspection(const QString& path, const FileOpened& done) override;
    FileJob PrepareFile(const QString& path) override;
    void OnFileSaved(const QString& path) override;
    QByteArray Evaluation() const override { return EvaluationOf(*m_inspection); }
    QString Damage() const override { return DescribeDamage(*m_inspection); }
    void RefreshTexts() override;
    void RefreshMenuState() override;

    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    /// Does what the dialog of a strip has ended with.
    void OnStripEditResult(int strip, int result);

private:
    Strip& StripAt(int strip) const { return m_inspection->Strips[size_t(strip)]; }

    // recorded_strips_defects.cpp
    void SetUpDefects();
    bool OnDefectCommand(int id);
    void AddDefectFromSelection(ColumnRange range);
    void AutoDetect();
    void ClearDefects();
    void ShowDefectsTable();
    void GoToDefect(int32_t id);
    /// -1 for none.
    void SelectDefect(int32_t id);
    void OnStripClicked(int strip, int pressedSlot, int releasedSlot);

    // recorded_strips_settings.cpp
    void OpenStripEdit(int strip);
    bool MayRemoveSegments(int strip);
    bool MayRestoreSettings(int index);
    void EditSettings(int strip, int column, std::optional<ColumnRange> segment);
    /// `change` may free settings of the strip's segments.
    void ChangeStrip(int strip, const std::function<void()>& change);

    // recorded_strips_output.cpp
    void PrintScan() override;
    /// Of these slots.
    void SaveStripsImage(ColumnRange range);
    bool CanOpenStripInView(int strip) const;
    void OpenStripInView(int strip);

    const StripScreenKind m_kind;
    std::unique_ptr<StripInspection> m_inspection;
    StripChart m_chart;
    StripMarkers m_markers{m_chart};
    StripOptions m_options{m_chart};
    CCTL_DefectEdit& m_editor;
};
