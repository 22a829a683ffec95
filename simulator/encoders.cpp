#include "simulator/encoders.h"

#include <algorithm>
#include <cmath>

namespace {
enum EncoderCommand { Begin = 0, Add = 1, Delete = 2, Rename = 3, Calibrate = 4, Choose = 7 };
constexpr double TickLength = 0.05; ///< millimetres; what the wheels really do
} // namespace

bool SimulatedEncoders::OnCommand(Unpacker fields, bool several, const Places& places,
                                  const Habits& habits) {
    const auto command = fields.Take<int32_t>();
    if (command == Begin) {
        m_mask = fields.Take<int32_t>();
        m_standing &= ~m_mask;
        Zero(places);
        return true;
    }
    if (command == Choose) {
        Select(fields, several ? fields.Take<int32_t>() : 1);
        m_standing = habits.ChosenStands != 0 ? m_standing | m_mask : 0;
        return false;
    }
    const QString name = fields.TakeText();
    const auto encoder = std::ranges::find(m_list, name, &Encoder::Name);
    if (encoder == m_list.end()) {
        if (command == Add)
            m_list.push_back({name, fields.Take<float>()});
    } else if (command == Delete) {
        m_list.erase(encoder);
    } else if (command == Rename) {
        encoder->Name = fields.TakeText();
        std::ranges::replace(m_selected, name, encoder->Name);
    } else if (command == Calibrate) {
        encoder->Scale = fields.Take<float>();
    }
    return false;
}

void SimulatedEncoders::Zero(const Places& places) {
    for (size_t input = 0; input < InputCount; ++input)
        m_zero[input] = places[input] + Wheels[input].Rolled;
}

void SimulatedEncoders::Lift(const Places& from, const Places& to) {
    for (size_t input = 0; input < InputCount; ++input)
        m_zero[input] += to[input] - from[input];
}

void SimulatedEncoders::Select(Unpacker& fields, int32_t mask) {
    m_mask = mask;
    for (size_t input = 0; input < InputCount; ++input)
        if (mask >> input & 1)
            m_selected[input] = fields.TakeText();
}

int32_t SimulatedEncoders::Ticks(size_t input, const Places& places) const {
    if (m_standing >> input & 1)
        return 0;
    const double way = places[input] + Wheels[input].Rolled - m_zero[input];
    return int32_t(std::lround((Wheels[input].Backwards ? -way : way) / TickLength));
}

int32_t SimulatedEncoders::Mask() const {
    int32_t plugged = 0;
    for (size_t input = 0; input < InputCount; ++input)
        plugged |= Wheels[input].Plugged << input;
    return m_mask & plugged;
}

bool SimulatedEncoders::IsConnected(bool several) const {
    return several ? std::ranges::any_of(Wheels, &Wheel::Plugged) : Wheels.front().Plugged;
}

float SimulatedEncoders::Scale(size_t input) const {
    const QString name = m_selected[input].isEmpty() ? "Default" : m_selected[input];
    const auto encoder = std::ranges::find(m_list, name, &Encoder::Name);
    return encoder == m_list.end() ? float(TickLength) : encoder->Scale;
}

QByteArray SimulatedEncoders::List() const {
    Packer list;
    list << int32_t(m_list.size());
    for (const Encoder& encoder : m_list) {
        Packer record;
        record << int32_t(1) << int32_t(encoder.Name.size());
        for (const QChar character : encoder.Name)
            record << character.unicode();
        record << encoder.Scale;
        list << int32_t(record.Bytes.size()) << record.Bytes;
    }
    constexpr int32_t fullList = 6;
    return (Packer() << fullList << int32_t(list.Bytes.size()) << list.Bytes).Bytes;
}
