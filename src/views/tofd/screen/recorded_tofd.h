#pragma once

#include "views/scan/readout_panel.h"
#include "views/scan/recorded_line_screen.h"
#include "views/tofd/screen/tofd_ctrl.h"

/// The screen on which a recorded TOFD scan is evaluated. The picture fills it, but makes room at
/// its left for the A-scan and the readouts while there are any.
class CTOFDPPDlg : public CDLGT_BaseScanPP {
    Q_OBJECT
public:
    explicit CTOFDPPDlg(QWidget* parent = nullptr);
    ~CTOFDPPDlg() override { Detach(); }

    /// In place of OpenFile, before DoModal: shows a copy of another view's A-scans. False when
    /// they make no scan.
    bool OpenFromInput(const CScanPPInput& input);

    CTOFDPPCtrl& Scan() const { return static_cast<CTOFDPPCtrl&>(*m_view); }

protected:
    std::vector<MenuEntry> Menu() const override;
    FileKind InspectionKind() const override;
    QString FilePrefix() const override { return QStringLiteral("LTFD"); }
    unsigned GetPulrecDlgMode() const override;
    ScanStage ChannelStage() const override { return ScanStage::TofdChannel; }
    void LoadInspection(const QString& path, const FileOpened& done) override;
    FileJob PrepareFile(const QString& path) override;
    QByteArray Evaluation() const override;
    ScanReportParts ReportParts() const override;
    void RefreshStandardLevel() override;
    void RefreshTexts() override;
    void RefreshMenuState() override;
    void OnInitDialog() override;
    void OnSize(const QSize&) override { LayoutViews(); }
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;
    void Leave() override;

private:
    void ShowScan(std::unique_ptr<TofdData> scan);
    void ShowViewState();
    void LayoutViews();

    // recorded_tofd_tools.cpp; these three give false for a command that is not theirs
    bool OnDisplayCommand(int id);
    bool OnProcessingCommand(int id);
    bool OnMeasuringCommand(int id);
    /// Asks when that would take measurements away.
    bool MayLinearize(const TofdGeometry& probes);
    void ChangeProbeSettings();
    /// Without a depth scale, asks whether the operator wants to put that right.
    bool WantsOtherProbeSettings();
    void OfferProbeSettings();
    void OnZeroLineMarked(TofdData::ZeroLine result);
    void ShowInspectionData();

    ReadoutPanel m_readouts;
};
