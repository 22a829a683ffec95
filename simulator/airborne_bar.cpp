#include "simulator/airborne_bar.h"

#include "simulator/wire.h"

#include <cmath>
#include <numbers>

QByteArray AirborneBar::Fields(const ProbePose& now, const Habits& habits) {
    constexpr double microphoneRadius = 4.2, sourceGap = 30, aboveShell = 80;
    ++m_told;
    if (habits.Repeated < 1 || Habits::IsTurn(habits.Repeated, m_told))
        m_heard = {now, m_heard.Number + 1};
    const auto& [probe, number] = m_heard;
    uint64_t misheard = Habits::IsTurn(10, number) ? number / 10 % 4 : 4; // which of the times
    const bool unheard = State == Signal::Lost || Habits::IsTurn(habits.Unheard, m_told);
    const auto time = [&](double distance) { // in 0.1 microseconds
        const double wrong = misheard-- == 0 ? habits.Outliers : 0;
        const double way = distance - 2 * microphoneRadius + wrong;
        return State == Signal::NoTimes ? 0 : int32_t(std::lround(way * 10000 / Velocity));
    };
    const bool deaf = habits.Deaf > 0 && !Habits::IsTurn(habits.Deaf, m_told);
    const double turn = probe.Angle * std::numbers::pi / 180;
    const bool bad = unheard || State == Signal::BadCode;
    Packer fields;
    fields << int32_t(!unheard) << int16_t(bad ? -1 : 0) << int32_t(1 + Sources);
    for (int source = 0; source < Sources; ++source) {
        const double gap = source * (Behind ? -sourceGap : sourceGap);
        double x = probe.Along - gap * std::sin(turn), below = 0;
        const double y = probe.Away + gap * std::cos(turn);
        if (Diameter > 0) { // the source stands on a mast, as high as the middle of the bar
            const double toAxis = aboveShell + Diameter / 2;
            const double direction = std::atan(Base / 2 / toAxis) - x / (Diameter / 2);
            x = Base / 2 - toAxis * std::tan(direction);
            below = toAxis * (1 - std::cos(direction));
        }
        fields << time(std::hypot(Base - x, y, below));
        const int32_t toSecond = time(std::hypot(x, y, below));
        fields << (deaf ? 0 : toSecond);
    }
    return fields.Bytes;
}
