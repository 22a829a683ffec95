#pragma once

#include "platform/backlight.h"
#include "ui/base_dialog.h"

#include <QSlider>

/// A slider over the levels of the built-in display's backlight. Each position that it takes is
/// set on the display at once. Disabled where there is no backlight to set.
class CBrightnessSliderCtrl : public QSlider {
    Q_OBJECT
public:
    explicit CBrightnessSliderCtrl(QWidget* parent = nullptr);

    bool IsSupported() const { return m_backlight.LevelCount() > 0; }

private:
    Backlight m_backlight;
};

/// One step darker or brighter; nothing at the ends or without a backlight.
void StepBrightness(bool up);

/// Sets the brightness of the display with a slider; Cancel puts it back to what it was.
class CDLG_BrightnessAdjuster : public CDialogNC {
    Q_OBJECT
public:
    explicit CDLG_BrightnessAdjuster(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCancel() override;
    void OnKey(InstrumentKey key) override;

private:
    int m_positionAtOpen = 0;
};
