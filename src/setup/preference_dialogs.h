#pragma once

#include "ui/single_param_dialog.h"

// Each lets the operator choose one value of the preferences, and saves it on OK.

/// One of a few choices in a column; the arrow keys go through them.
class CChoiceDialog : public CDialogNC {
    Q_OBJECT
public:
    static constexpr int Save = 1023, FirstChoice = 1125;

protected:
    /// `store` puts the index of the choice into the preferences.
    CChoiceDialog(QWidget* parent, Text caption, const QStringList& choices, int chosen,
                  std::function<void(int)> store);
    /// `preference` holds the index of the choice.
    CChoiceDialog(QWidget* parent, Text caption, const QStringList& choices, uint32_t& preference);

    /// Around the choices.
    void AddFrame(int id, Text title);

    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

private:
    static constexpr int Row = 35;
    void Choose(int index);

    const std::function<void(int)> m_store;
    const int m_count;
    int m_chosen = 0;
};

/// How far the gain keys go.
class CDLG_GainStep : public CChoiceDialog {
    Q_OBJECT
public:
    explicit CDLG_GainStep(QWidget* parent = nullptr);
};

/// The distance between the A-scans of a scan.
class CIncrementDlg : public CChoiceDialog {
    Q_OBJECT
public:
    explicit CIncrementDlg(QWidget* parent = nullptr);
};

/// How far below its maximum a logarithmic spectrum ends.
class CDLG_FFTLog_Settings : public CChoiceDialog {
    Q_OBJECT
public:
    explicit CDLG_FFTLog_Settings(QWidget* parent = nullptr);
};

/// Whether the strips of screens that open from now on stand side by side or lie in rows.
class CDLG_StripsOrentationSettings : public CChoiceDialog {
    Q_OBJECT
public:
    explicit CDLG_StripsOrentationSettings(QWidget* parent = nullptr);
};

/// The height to which the standard level brings an echo.
class CDLG_PeakSettings : public CDLGT_SingleParam {
    Q_OBJECT
public:
    explicit CDLG_PeakSettings(QWidget* parent = nullptr);

protected:
    CPulrecParamDesc GetParamSpec() override;
    void OnSave() override;
};

/// Two or three decimals for times of flight.
class CDLG_TOFSettings : public CDialogNC {
    Q_OBJECT
public:
    enum ControlIds { TwoDecimals = 1000, ThreeDecimals = 1001 };

    explicit CDLG_TOFSettings(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
};
