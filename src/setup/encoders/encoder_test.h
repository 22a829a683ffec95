#pragma once

#include "setup/encoders/encoder_step.h"
#include "ui/changed_dialog.h"

/// Shows how far the encoder has gone by the scale that is being tested. It ends with IDOK to
/// accept that, with Again to calibrate once more.
class CEncTest : public CEncoderStep {
    Q_OBJECT
public:
    enum Ids { Zero = 1000, Title = 1059, Readout = 1060, Repeat = 1076 };
    static constexpr int Again = 456;

    /// `scale` is millimetres per tick. It would be lost if it `isNew`.
    CEncTest(float scale, bool isNew, bool inInches, QWidget* parent);

    void reject() override { CancelOrAsk(*this, m_isNew); }

protected:
    void OnTicks(std::span<const int32_t> counters) override;
    void OnCommand(int id) override;
    void OnPaint(QPainter& painter) override;

private:
    const float m_scale;
    const bool m_isNew, m_inInches;
};
