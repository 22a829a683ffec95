#pragma once

#include <cstdint>
#include <optional>

/// Where the probe is: along the specimen, and away from the microphones or along the motor's Y
/// axis, in millimetres; and by how many degrees it is swivelled.
struct ProbePose {
    double Along = 0, Away = 0, Angle = 0;
};

/// A hand that leads the probe over an area, line by line and to and fro, through the middles of
/// its cells. It goes one place further with each record, so that no cell is missed on a slow line.
struct Raster {
    ProbePose Corner;
    double Length = 0, Width = 0;
    double Step = 1, Index = 1; ///< along a line, and from line to line
    double Swivel = 0;          ///< each cell is seen turned by this to both sides, and straight

    int64_t Count() const;
    ProbePose At(int64_t number) const;
};

/// Moves the probe along the specimen. Left alone, it begins a pass at 0 whenever a scan begins,
/// and goes to and fro until the channel is set up again; whoever moves the probe himself has taken
/// it out of this hand. Places are millimetres, times microseconds.
class SimulatedHand {
public:
    double Reach = 0; ///< where it turns round

    bool Clamped = false; ///< the probe is in the motor's holder, where the hand leaves it

    double PositionAt(int64_t time) const;

    void Put(double position);
    /// By the motor, from which the hand gets it back.
    void Carry(double position) { m_motion = {position}; }
    /// To and fro, in millimetres a second.
    void Sweep(double speed, int64_t now);
    /// One way; then it stands.
    void Move(double speed, double goal, int64_t now);
    /// With passes at this speed.
    void LeaveAlone(double speed);

    bool IsLeftAlone() const { return m_passSpeed.has_value(); }

    void OnScanBegins(int64_t now);
    void OnSetUpBegins();

private:
    struct Motion {
        double From = 0, Speed = 0;
        int64_t Since = 0;
        std::optional<double> Goal = {};
    };
    Motion m_motion;
    std::optional<double> m_passSpeed = 25;
};
