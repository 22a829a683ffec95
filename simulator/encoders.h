#pragma once

#include "simulator/wire.h"

#include <array>
#include <vector>

/// The simulated instrument's encoder inputs, and its list of the encoders that it knows. The wheel
/// at input 1 runs along the plate, that at input 2 across it; the others stand still.
class SimulatedEncoders {
public:
    static constexpr size_t InputCount = 4;
    /// Millimetres, by input.
    using Places = std::array<double, InputCount>;

    /// With several encoders, a selection begins with the mask of its inputs. True when the
    /// command has zeroed the counters.
    bool OnCommand(Unpacker fields, bool several, const Places& places);
    /// The payload of the message with the whole list.
    QByteArray List() const;

    int32_t Ticks(size_t input, const Places& places) const;
    /// Millimetres per tick, as the encoder that is selected for the input was calibrated.
    float Scale(size_t input) const;
    /// The inputs that were asked for.
    int32_t Mask() const { return Connected ? m_mask : 0; }

    bool Connected = true;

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
};
