#pragma once

#include "ui/base_dialog.h"

/// Asks where a report goes.
class CDLG_PrintTypeSel : public CDialogNC {
    Q_OBJECT
public:
    enum Output { Nowhere = 0, Printer = 1, Word = 2 };

    explicit CDLG_PrintTypeSel(QWidget* parent = nullptr);

    Output Choice = Nowhere;

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
};

/// Chooses the printer for reports.
class CPrintSelDlg : public CDialogNC {
    Q_OBJECT
public:
    explicit CPrintSelDlg(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
};
