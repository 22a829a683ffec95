// No screen shows what lies in this folder. The gallery does.

#pragma once

#include "ascan/ascan_painter.h"
#include "ui/base_dialog.h"

/// Lets the operator pick a region of an A-scan: a start, a width and a level.
///
///     CROIDlg dialog(channel, scan, this);
///     if (dialog.DoModal() == IDOK)
///         UseRegion(dialog.Region);
class CROIDlg : public CBaseDialog {
    Q_OBJECT
public:
    /// The channel gives the settings of the picture. It isn't owned.
    CROIDlg(CPulrec& channel, const CAScan& scan, QWidget* parent = nullptr);

    /// Valid after IDOK.
    CAScanPainter::Region Region;

protected:
    void OnInitDialog() override;
    void OnKey(InstrumentKey key) override;
    void OnPaint(QPainter& painter) override;

private:
    CPulrec& m_channel;
    CAScanPainter m_painter{nullptr, CAScanPainter::Compact};
};
