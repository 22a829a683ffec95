#pragma once

#include "ui/base_dialog.h"

class QLineEdit;

/// A keypad on the screen for one number with a fixed number of decimals. Run it with DoModal():
/// IDOK when the operator accepted the value. The display is formatted after every key, so it
/// always holds a number.
class CDLG_NumPad : public CBaseDialog {
    Q_OBJECT
public:
    explicit CDLG_NumPad(QWidget* parent = nullptr);

    double Value = 0; ///< at first what is shown; afterwards what was typed, also when cancelled

    void SetDecimals(int decimals); ///< 0 to 4
    void SetTitle(const QString& text) { setWindowTitle(text); }
    /// Where the keypad appears on the screen, at least 155 x 285; without it over its parent.
    void SetPlacement(const QRect& window) { m_placement = window; }

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Place();
    void ShowValue();
    /// A digit, '.', '-' or '\b'.
    void Type(char key);
    QLineEdit& Display() const;

    int m_decimals = 1;
    QRect m_placement;
};
