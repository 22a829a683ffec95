#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "views/scan/recorded_screen.h"
#include "views/strips/fft/fft_inspection.h"
#include "views/strips/fft/fft_pick.h"
#include "views/strips/fft/frequency_axis.h"
#include "views/strips/screen/strip_chart.h"

enum FftCommand {
    CmdMainFrequencyOn = 33216,
    CmdMainFrequencyOff = 33217,
    CmdFrequencyRangeOn = 33220,
    CmdFrequencyRangeOff = 33221,
};

/// The screen on which one strip of spectra is evaluated: above it the spectrum of one column and
/// the readouts. It opens a file of its own, or shows a strip that another screen hands over.
class CDLG_FFTStripPP : public CRecordedScreen {
    Q_OBJECT
public:
    enum ControlIds {
        PositionReadout = 1494,
        RangeReadout = 1495,
        MainReadout = 1496,
        ModeHint = 1580,
        NarrowBandButton = 1584,
        WideBandButton = 1585,
    };

    explicit CDLG_FFTStripPP(QWidget* parent = nullptr);
    ~CDLG_FFTStripPP() override;

    /// In place of a file of its own. `path`: of the inspection that the strip belongs to.
    void SetInput(std::unique_ptr<FftInspection> inspection, const QString& path);
    /// Its own file, or else that of the inspection.
    QString FilePath() const override;

    /// Null while none is shown.
    const FftInspection* Inspection() const { return m_inspection.get(); }
    StripChart& Chart() { return m_chart; }
    const CCTL_AScanZ8M1& AScanView() const { return m_ascan; }

protected:
    std::vector<MenuEntry> Menu() const override;
    FileKind InspectionKind() const override;
    QString FilePrefix() const override { return QStringLiteral("FFT"); }
    const CPulrec* RecordedChannel() const override;
    void LoadInspection(const QString& path, const FileOpened& done) override;
    FileJob PrepareFile(const QString& path) override;
    QByteArray Evaluation() const override;
    QString Damage() const override { return DescribeDamage(m_inspection->Chart); }
    void PrintScan() override;
    void RefreshTexts() override;
    void RefreshMenuState() override;

    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void Leave() override;

private:
    /// What the running pick is for.
    enum class Mode { Browse, Recovery, Range, Settings, MainFrequency };

    void SetInspection(std::unique_ptr<FftInspection> inspection);
    /// -1 for none.
    int ShownColumn() const;
    /// Spectrum, marks and readouts, after anything that may change them.
    void ShowState();
    void ShowSampleAScan(int column);
    void DrawOverStrip(QPainter& painter) const;

    // recorded_fft_commands.cpp
    bool OnInspectionCommand(int id);
    void BeginPick(Mode mode);
    void OnPickEnded(std::optional<FftChoice> choice);
    void MeasureMainFrequency(const FftChoice& choice);
    void EditSettings(int column);
    void ShowNewSettings();

    std::unique_ptr<FftInspection> m_inspection;
    QString m_sourcePath; ///< of the inspection that has handed the strip over
    CCTL_AScanZ8M1 m_ascan;
    StripChart m_chart{false};
    FrequencyAxis m_axis{m_chart};

    Mode m_mode = Mode::Browse;
    QPoint m_banner;
    FftChoice m_choice; ///< of the running pick
    int m_hovered = -1; ///< the column under the pointer
};
