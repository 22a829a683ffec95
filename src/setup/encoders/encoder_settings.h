#pragma once

#include "setup/encoders/encoder_step.h"

class QListWidget;

/// Lists the instrument's encoders, and adds, renames, tests, calibrates and deletes them. Every
/// change is a command to the instrument; the list only ever shows its answer.
class CEncSettings : public CDialogNC {
    Q_OBJECT
public:
    enum Ids {
        New = 1000,
        Rename,
        Test,
        Calibrate,
        Delete,
        List = 1015,
        Title = 1070,
        TicksLabel = 1182,
    };
    enum Method { ByTravel = 1, ByValue = 2, NoMethod = 3 };

    explicit CEncSettings(QWidget* parent = nullptr);

    intptr_t OnMessage(const Message& message) override;
    void done(int result) override;

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnPaint(QPainter& painter) override;

private:
    QListWidget& Encoders() const;
    QString Selected() const;
    void OnEncoderList();
    void OnEncoderSelChange();
    void UpdateButtons();

    void OnNewEncoder();
    void OnRenameEncoder();
    void OnTestEncoder();
    void CalibrateEncoder(const QString& name);

    /// Method, measuring or entering, and the test, until the operator accepts a scale or gives up.
    std::optional<float> FindScale(float before = 0);
    Method ChooseCalibrationMethod();
    std::optional<float> MeasureScale();
    std::optional<float> EnterScale(float before);
    int RunTest(float scale, bool isNew);
    std::optional<QString> AskForName(const QString& name);

    const bool m_inInches;
    bool m_encoderPresent = false;
    QString m_toSelect; ///< when the next list has come
    QString m_renamed;  ///< what that one was called before
    std::optional<EncoderSession> m_session;
};
