#pragma once

#include "ui/base_dialog.h"
#include "views/tofd/tofd_display.h"

/// The operator chooses logic and contrast of a TOFD picture and, where the owner allows it, the
/// rectified display. The owner applies them.
class CTFDDisplay : public CDialogNC {
    Q_OBJECT
public:
    enum ControlIds { Positive = 1112, Negative, Natural, Soft, Sharp, Rectified = 1519 };

    struct Options {
        bool ShowRectified = false;
        /// OK stores the choices below this key, such as TofdKey(). Empty for nowhere.
        QString RegistryPath = {};
        /// To begin with, in place of what is stored.
        std::optional<TofdDisplay> Preset = {};
    };
    CTFDDisplay(const Options& options, QWidget* parent = nullptr);

    /// As clicked last, also after Cancel. The palette is that of the preset.
    const TofdDisplay& Choice() const { return m_choice; }

    /// The key that the live TOFD screen and the strips share.
    static QString TofdKey();
    /// What OK has stored last.
    static TofdDisplay LoadSettings(const QString& registryPath);

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnOK() override;

private:
    void LayoutControls(bool showRectified);
    void SaveSettings() const;

    QString m_registryPath;
    TofdDisplay m_choice;
};
