#pragma once

#include "ui/base_dialog.h"
#include "ui/unsaved_work.h"
#include "views/cscan/cscan_area.h"

/// Shows what lies inside a polygon on a C-scan, and prints it. Pointing at a bar names its band.
/// No file has any of this: what wasn't printed goes only when the operator agrees.
class CDLG_Polygon : public CDialogNC, public IUnsavedWork {
    Q_OBJECT
public:
    enum Id { Print = 4660, Band, Changes };

    explicit CDLG_Polygon(const CScanArea& area, QWidget* parent = nullptr);
    const CScanArea& Area() const { return m_area; }

    QString SaveQuestion() const override;
    /// As a report.
    void SaveWork(std::function<void()> saved) override;

protected:
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override;
    void OnPaint(QPainter& painter) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    const CScanArea m_area;
    bool m_printed = false;
};
