#pragma once

#include "ui/base_dialog.h"

#include <QElapsedTimer>

#include <optional>

class QLineEdit;

/// A keypad on the screen for one number with a fixed number of decimals: IDOK when the operator
/// accepted the value. The display is formatted after every key, so it always shows the number that
/// is meant. A number beyond the limits is refused, and the limit is named.
///
/// With Create() the window behind it stays usable, as a form does: what the operator does there,
/// by mouse or key, takes the value first, and is not done when that is refused; but where a scan
/// or a motor is under way, it is done whatever the keypad holds.
class CDLG_NumPad : public CBaseDialog {
    Q_OBJECT
public:
    explicit CDLG_NumPad(QWidget* parent = nullptr);

    double Value = 0; ///< at first what is shown; afterwards what was typed, also when cancelled

    void SetDecimals(int decimals); ///< 0 to 4
    void SetTitle(const QString& text) { setWindowTitle(text); }
    /// `unit` with the space before it. In whole decimals: set those first.
    void SetLimits(double least, double most, const QString& unit = {});

    /// The character that this key types: a digit, '.' or '-'; 0 for any other key.
    static char CharacterOf(const QKeyEvent& event);
    /// Whether the operator is typing a value for something in this window.
    static bool IsOpenOver(const QWidget& window);
    /// Takes what is typed over the window. False when the operator has to correct it first.
    static bool TakeAllOver(const QWidget& window);
    /// Types them; for keys that another window got before this one was there.
    void Type(const QByteArray& characters);
    /// False while the value is the one that it began with, which may have more decimals.
    bool WasTyped() const { return m_wasTyped; }

    intptr_t OnMessage(const Message& message) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void keyPressEvent(QKeyEvent* event) override;
    /// It goes with a screen that is being left.
    void changeEvent(QEvent* event) override;

private:
    struct Limits {
        double Least, Most;
        QString Unit;
    };
    void Place();
    void ShowValue(double value);
    /// A digit, '.', '-' or '\b'.
    void Type(char key);
    bool TypeKey(const QKeyEvent& event);
    void Accept();
    bool TakeValue();
    bool TakeClickBehind();
    bool TakeKeyBehind(const QKeyEvent& event);
    /// What may be typed, below the display.
    void ShowRange();
    void ShowNote(const QString& text, bool refused);
    QString LimitText(double limit) const;
    QLineEdit& Display() const;

    int m_decimals = 1;
    std::optional<Limits> m_limits;
    bool m_refused = false;
    bool m_wasTyped = false;
    /// A digit behind the last decimal has rounded the number; those behind it say nothing more.
    bool m_rounded = false;
    bool m_clickRefused = false; ///< until its button comes up
    QElapsedTimer m_open;
};
