#pragma once

#include "setup/encoders/encoder_step.h"

/// Tries a box that connects four encoders: the operator chooses an encoder for each input, and
/// sees what each counts. While it is open the instrument reports all four.
class CDLG_EncoderSplitterTest : public CDialogNC {
    Q_OBJECT
public:
    /// Those of an input are the first ones plus its number, from 0.
    enum Ids {
        Used = 1510,
        Encoder = 1520,
        State = 1530,
        Ticks = 1540,
        Position = 1550,
        BoxState = 1557,
        SendData = 1546,
    };

    explicit CDLG_EncoderSplitterTest(QWidget* parent = nullptr);
    ~CDLG_EncoderSplitterTest() override { EndSession(); }

    intptr_t OnMessage(const Message& message) override;
    void done(int result) override;

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

private:
    void EndSession();
    int32_t Mask() const;
    void OnEncoderList();
    void OnSendData();
    void ShowRecord(const CLinkDataRecord& record);

    std::optional<EncoderSession> m_session;
};
