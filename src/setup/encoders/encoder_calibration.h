#pragma once

#include "setup/encoders/encoder_step.h"

#include <QTimer>

/// Measures an encoder: the operator moves it over 300 mm, or 12 in, between Start and Finish.
class CEncCalib : public CEncoderStep {
    Q_OBJECT
public:
    enum Ids { Start = 3, Finish = 4, Restart = 5 };

    CEncCalib(bool inInches, QWidget* parent);

    /// After IDOK: millimetres per tick.
    float Scale() const { return m_scale; }
    int32_t Ticks() const { return m_ticks; }
    /// The instrument's counter has been seen at zero since Start.
    bool IsCounting() const { return m_state == State::Counting; }

protected:
    void OnTicks(std::span<const int32_t> counters) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnPaint(QPainter& painter) override;

private:
    enum class State { Ready, WaitingForZero, Counting };
    void Enter(State state);
    /// Where the wheel was before a silence is neither a start nor an end.
    void EnableButtons();
    void OnFinish();

    const bool m_inInches;
    State m_state = State::Ready;
    int32_t m_ticks = 0, m_ticksShown = 0;
    float m_scale = 0;
    QTimer m_blinking;
    bool m_arrowShown = true;
};
