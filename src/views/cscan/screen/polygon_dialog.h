#pragma once

#include "ui/base_dialog.h"
#include "views/cscan/cscan_area.h"

/// Shows what lies inside a polygon on a C-scan, and prints it. Pointing at a bar names its band.
class CDLG_Polygon : public CDialogNC {
    Q_OBJECT
public:
    enum Id { Print = 4660, Band, Changes };

    explicit CDLG_Polygon(const CScanArea& area, QWidget* parent = nullptr);
    const CScanArea& Area() const { return m_area; }

protected:
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnPaint(QPainter& painter) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    const CScanArea m_area;
};
