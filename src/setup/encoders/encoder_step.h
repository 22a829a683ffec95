#pragma once

#include "link/active_screen.h"
#include "ui/base_dialog.h"

#include <optional>

struct CLinkDataRecord;

/// What a counter of 24 bits has counted since it was zeroed; negative for a wheel that was turned
/// backwards.
constexpr int32_t SignedTicks(int32_t counter) {
    return int32_t(uint32_t(counter) << 8) >> 8;
}

/// Asks the instrument for records with the encoders' counts, and for nothing any more when it
/// ends. Meanwhile the dialog is the active screen.
class EncoderSession {
public:
    explicit EncoderSession(MessageTarget& dialog);
    ~EncoderSession();

    static void SendCalibration();

private:
    ActiveScreenScope m_listening;
};

/// Base of the dialogs in which the operator moves the encoder of the first input. One that is
/// pulled is told once, and cancels the dialog. So does a lost connection, of which the navigation
/// tells.
class CEncoderStep : public CDialogNC {
    Q_OBJECT
public:
    intptr_t OnMessage(const Message& message) override;
    void done(int result) override;

protected:
    using CDialogNC::CDialogNC;

    /// The counts of one record, oldest first.
    virtual void OnTicks(std::span<const int32_t> counters) = 0;
    /// Records with the old count may still come afterwards.
    static void ZeroCounter();
    void OnInitDialog() override;

private:
    void OnNoEncoder();

    std::optional<ActiveScreenScope> m_listening;
    bool m_pulled = false;
};
