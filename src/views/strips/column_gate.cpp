#include "views/strips/column_gate.h"

#include "model/channel/pulrec.h"
#include "signal/crests.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

ColumnGate::ColumnGate(const CPulrec& settings)
    : m_evaluator(settings), m_path(settings),
      m_end(settings.GateA().Start + settings.GateA().Width),
      m_isBipolar(!IsRectified(settings.GetDisplayMode())) {
    m_halfWave = std::min(LongestHalfWave / settings.GetPieceWindow().Duration(), 1.0);
}

float ColumnGate::HeightOfEcho(const CAScan& scan) const {
    const std::span<const float> trace = scan.Display();
    const int count = int(trace.size());
    const auto height = [&](int sample) {
        const float ordinate = trace[size_t(sample)];
        return m_isBipolar ? std::abs(ordinate - MiddleOrdinate) / RfFullHeight
                           : ordinate / FullOrdinate;
    };
    const int last = std::min(SampleAtPlace(m_end, count), count - 1);
    const int halfWave = int(m_halfWave * count) + 1;
    int top = SampleAtPlace(scan.GateA.FlankPos, count);
    for (int i = top + 1; i <= std::min(top + halfWave, last); ++i)
        if (height(i) > height(top))
            top = i; // and the next half wave may be higher still
    return height(top);
}
