#pragma once

#include "support/set_params.h"
#include "support/synthetic_ascan.h"

#include <ostream>

/// A curve, and the gains under which one and the same echo is compared with it.
struct CurveCase {
    enum Kind { Dac, Tcg, Dgs, Dbmm } Curve;
    bool StandardLevel = false, GainOfA = false, GainOfB = false;

    /// Each curve with and without the standard level and the gates' own gains.
    static std::vector<CurveCase> All() {
        std::vector<CurveCase> all;
        for (const Kind curve : {Dac, Tcg, Dgs, Dbmm})
            for (const bool level : {false, true})
                for (const bool a : {false, true})
                    for (const bool b : {false, true})
                        if (curve != Dgs || !(a || b)) // which has one gain for all echoes
                            all.push_back({curve, level, a, b});
        return all;
    }
};
inline void PrintTo(const CurveCase& c, std::ostream* out) {
    constexpr const char* Curves[] = {"DAC", "TCG", "DGS", "dB/mm"};
    *out << Curves[c.Curve] << (c.StandardLevel ? ", standard level" : "")
         << (c.GainOfA ? ", gate A has a gain" : "") << (c.GainOfB ? ", gate B has a gain" : "");
}

/// An echo that lies so many dB above the curve.
struct RatedEcho {
    double Path; ///< millimetres
    double AboveCurve;
};
/// In gate A, between the gates and in gate B.
inline constexpr RatedEcho RatedEchoes[] = {{20, -2}, {45, -5}, {70, 3}};

/// A channel that shows 100 mm from the surface on, at 30 dB. The curve is known by hand: straight
/// from 80 % at 20 mm down to 20 % at 80 mm, or 0.1 dB/mm.
class RatedChannel {
public:
    static constexpr float Range = 100, Gain = 30, Slope = 0.1F;

    static double CurveAt(const CurveCase& c, double path) {
        return c.Curve == CurveCase::Dbmm ? std::pow(10, -2 * path * double(Slope) / 20)
                                          : 0.8 - 0.01 * (path - 20);
    }

    /// Gate A ends at `gateEnd`, and may so reach over all of gate B.
    static void SetUp(CPulrec& channel, const CurveCase& c, float gateEnd = 30) {
        channel.Recorded = false; // it is set up before it records
        Set(channel, {{Param::USVelocity, 3000},
                      {Param::Range, Range},
                      {Param::DisplayDelay, 0},
                      {Param::ProbeDelay, 0},
                      {Param::Gain, Gain},
                      {Param::aSwitch, 1},
                      {Param::aStart, 10},
                      {Param::aWidth, gateEnd - 10},
                      {Param::aThreshold, 5},
                      {Param::bSwitch, 1},
                      {Param::bStart, 60},
                      {Param::bWidth, 20},
                      {Param::bThreshold, 5},
                      DisplayMode::FullWave});
        channel.UpdateGates(CPulrec::AllGates);
        SetCurve(channel, c);
        if (c.GainOfA)
            channel.ChangeParamValue(Param::AGain, Gain + 5);
        if (c.GainOfB)
            channel.ChangeParamValue(Param::BGain, Gain - 4);
        channel.Recorded = true;
        channel.StandardLevel = 0.5F;
        channel.EnableStandardLevel(c.StandardLevel);
    }

    static std::vector<int16_t> Trace(const CurveCase& c, int samples = 400) {
        std::vector<SyntheticEcho> echoes;
        for (const RatedEcho& echo : RatedEchoes)
            echoes.push_back({echo.Path / double(Range),
                              CurveAt(c, echo.Path) * std::pow(10, echo.AboveCurve / 20)});
        return SyntheticTrace(samples, echoes, double(Gain));
    }

private:
    static void SetCurve(CPulrec& channel, const CurveCase& c) {
        if (c.Curve == CurveCase::Dbmm) {
            channel.SetChoice(DacMode::Recording);
            channel.ChangeParamValue(Param::DBMM, Slope);
            channel.SetChoice(DacMode::Curve);
            return;
        }
        for (size_t i = 0; const double path : {20.0, 80.0}) {
            const double height = CurveAt(c, path) * 255.5 * std::pow(10, 5.5 - double(Gain) / 20);
            channel.Curves.DacPoints[0][i++] = {.Time = float(2 * path / 3),
                                                .Gain = Gain,
                                                .SampleLevel = int32_t(std::lround(height))};
        }
        channel.At(Param::DACPoints).SetMax(MaxDacPoints);
        channel.SetParamValue(Param::DACPoints, 2);
        channel.SetChoice(c.Curve == CurveCase::Dac   ? DacMode::Curve
                          : c.Curve == CurveCase::Tcg ? DacMode::Tcg
                                                      : DacMode::Dgs);
        channel.RebuildDacTable();
    }
};
