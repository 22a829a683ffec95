#pragma once

#include "ascan/ascan_painter.h"
#include "setup/param_selection.h"
#include "ui/base_dialog.h"
#include "ui/changed_dialog.h"
#include "views/cscan/cscan_grid.h"

/// Lets the operator choose the gate from which a C-scan is made, on one of its A-scans. The
/// channel only gives the picture and the first values; it stays as it is.
class CDLG_ROIEdit : public CDialogNC {
    Q_OBJECT
public:
    enum Id { Start = 1016, Width, Threshold, Painter = 1022, Default = 1153 };

    /// The Default button gives `defaults`.
    CDLG_ROIEdit(CPulrec& channel, const CAScan& scan, const CScanGate& defaults,
                 QWidget* parent = nullptr);
    ~CDLG_ROIEdit() override;

    CScanGate Gate() const;

    void reject() override { CancelOrAsk(*this, Gate() != m_first); }

protected:
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnOK() override;

private:
    void DefineParams();
    void AddControls();
    /// Where the gate begins on the A-scan, in the channel's unit.
    float ShownStart() const;
    void OnStartChanged();
    void RefreshGate();

    const CPulrec& m_channel;
    const CScanGate m_defaults;
    CScanGate m_first;
    CPulrecParam m_start, m_width, m_threshold;
    CAScanPainter m_painter;
    ParamSelection m_selection;
};
