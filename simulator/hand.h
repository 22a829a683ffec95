#pragma once

#include <cstdint>
#include <optional>

/// Moves the probe along the specimen. Left alone, it begins a pass at 0 whenever a scan begins,
/// and goes to and fro until the channel is set up again; whoever moves the probe himself has taken
/// it out of this hand. Places are millimetres, times microseconds.
class SimulatedHand {
public:
    double Reach = 0; ///< where it turns round

    double PositionAt(int64_t time) const;

    void Put(double position);
    /// To and fro, in millimetres a second.
    void Sweep(double speed, int64_t now);
    /// One way; then it stands.
    void Move(double speed, double goal, int64_t now);
    /// With passes at this speed.
    void LeaveAlone(double speed);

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
