#pragma once

#include "simulator/habits.h"
#include "simulator/wire.h"

#include <array>
#include <vector>

/// The simulated instrument's encoder inputs, and its list of the encoders that it knows. The wheel
/// at input 1 runs along the plate, that at input 2 across it; any of them can be rolled by hand.
class SimulatedEncoders {
public:
    static constexpr size_t InputCount = 4;
    /// Millimetres, by input.
    using Places = std::array<double, InputCount>;

    /// With several encoders, a selection begins with the mask of its inputs. True when the
    /// command has zeroed the counters.
    bool OnCommand(Unpacker fields, bool several, const Places& places, const Habits& habits);
    void Zero(const Places& places);
    /// The probe comes to another place without rolling there.
    void Lift(const Places& from, const Places& to);
    /// The payload of the message with the whole list.
    QByteArray List() const;

    int32_t Ticks(size_t input, const Places& places) const;
    /// Millimetres per tick, as the encoder that is selected for the input was calibrated.
    float Scale(size_t input) const;
    /// What the instrument's counter of 24 bits reads.
    int32_t Counter(size_t input, const Places& places) const {
        return Ticks(input, places) & 0xFFFFFF;
    }
    /// The inputs that were asked for and have an encoder.
    int32_t Mask() const;
    /// With one encoder only the first input counts.
    bool IsConnected(bool several) const;

    struct Wheel {
        bool Plugged = true;
        bool Backwards = false; ///< mounted the other way round
        double Rolled = 0;      ///< millimetres by hand, besides the way of the probe
    };
    std::array<Wheel, InputCount> Wheels;

private:
    struct Encoder {
        QString Name;
        float Scale = 0;
    };
    void Select(Unpacker& fields, int32_t mask);

    std::vector<Encoder> m_list = {{QStringLiteral("Default"), 0.05f},
                                   {QStringLiteral("Wheel"), 0.1f}};
    std::array<QString, InputCount> m_selected;
    Places m_zero{};
    int32_t m_mask = 1;
    int32_t m_standing = 0; ///< the inputs whose encoders wait for their zero
};
