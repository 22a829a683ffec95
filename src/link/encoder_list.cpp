#include "link/encoder_list.h"

#include "foundation/current.h"
#include "link/payload.h"

#include <QStringList>

#include <bit>

namespace {

constexpr int32_t CounterRange = 1 << 24;
/// A step beyond a quarter of the range is taken for a wrap.
constexpr int32_t LargestStep = CounterRange / 4;

enum class EncoderCommand : int32_t {
    AxisMask = 0,
    Add = 1,
    Delete = 2,
    Rename = 3,
    Calibration = 4,
    Select = 7,
};

} // namespace

bool CEncoderInfo::UpdateCounter(uint32_t raw) {
    if (name.isEmpty())
        return false;
    const auto counter = int32_t(raw % CounterRange);
    if (awaitsZero) {
        ticks = counter < CounterRange / 2 ? counter : counter - CounterRange;
        awaitsZero = std::abs(ticks) > LargestStep / 2; // from nearer it is an ordinary step
        return true;
    }
    int32_t delta = counter - int32_t(uint32_t(ticks) % CounterRange);
    if (delta > LargestStep)
        delta -= CounterRange;
    else if (delta < -LargestStep)
        delta += CounterRange;
    ticks = int32_t(uint32_t(ticks) + uint32_t(delta)); // may wrap around after a very long way
    return true;
}

int CEncoderList::IndexOf(const QString& name) const {
    const auto found = std::ranges::find(m_encoders, name, &CEncoderInfo::name);
    return found == m_encoders.end() ? -1 : int(found - m_encoders.begin());
}

const CEncoderInfo* CEncoderList::FindByName(const QString& name) const {
    const int index = IndexOf(name);
    return index < 0 ? nullptr : &m_encoders[size_t(index)];
}

CEncoderInfo* CEncoderList::GetAxis(int slot) {
    return slot >= 0 && slot < AxisCount ? &m_axes[size_t(slot)] : nullptr;
}

const CEncoderInfo* CEncoderList::GetAxis(int slot) const {
    return slot >= 0 && slot < AxisCount ? &m_axes[size_t(slot)] : nullptr;
}

void CEncoderList::Add(const QString& name, float scale) {
    m_encoders.push_back({.name = MakeUniqueName(name), .scale = scale});
}

bool CEncoderList::Remove(const QString& name) {
    const int index = IndexOf(name);
    if (index < 0)
        return false;
    m_encoders.erase(m_encoders.begin() + index);
    return true;
}

bool CEncoderList::Rename(const QString& oldName, const QString& newName) {
    const int index = IndexOf(oldName);
    if (index < 0)
        return false;
    m_encoders[size_t(index)].name = MakeUniqueName(newName);
    return true;
}

QString CEncoderList::MakeUniqueName(const QString& name) const {
    QString unique = name;
    for (int k = 2; Contains(unique); ++k)
        unique = name + '_' + QString::number(k);
    return unique;
}

bool CEncoderList::AssignToAxis(const QString& name, int axisMask) {
    if (axisMask < 1 || axisMask > 8 || !std::has_single_bit(unsigned(axisMask)))
        return false;
    const CEncoderInfo* encoder = FindByName(name);
    if (!encoder && !name.isEmpty())
        return false;
    CEncoderInfo& axis = m_axes[size_t(std::countr_zero(unsigned(axisMask)))];
    axis = name.isEmpty() ? CEncoderInfo() : *encoder;
    return true;
}

void CEncoderList::ExpectZero(int axisMask) {
    for (size_t i = 0; i < m_axes.size(); ++i)
        m_axes[i].awaitsZero |= bool(axisMask >> i & 1);
}

EncoderListMessage CEncoderList::OnInstrumentData(std::span<const std::byte> payload) {
    try {
        FileReader message(payload);
        return ApplyMessage(message);
    } catch (const CCException&) {
        return EncoderListMessage::Refused;
    }
}

/// Reads everything before it changes anything.
EncoderListMessage CEncoderList::ApplyMessage(FileReader& message) {
    const auto kind = EncoderListMessage(message.Read<int32_t>());
    switch (kind) {
    case EncoderListMessage::Nothing:
        break;
    case EncoderListMessage::Add: {
        const QString name = ReadPayloadString(message);
        Add(name, message.Read<float>());
        break;
    }
    case EncoderListMessage::Delete:
        Remove(ReadPayloadString(message));
        break;
    case EncoderListMessage::Rename: {
        const QString oldName = ReadPayloadString(message);
        Rename(oldName, ReadPayloadString(message));
        break;
    }
    case EncoderListMessage::SetScale: {
        const QString name = ReadPayloadString(message);
        const float scale = message.Read<float>();
        if (const int index = IndexOf(name); index >= 0)
            m_encoders[size_t(index)].scale = scale;
        break;
    }
    case EncoderListMessage::Clear:
        m_encoders.clear();
        break;
    case EncoderListMessage::FullList: {
        FileReader block(message.Take(message.Read<int32_t>()));
        m_encoders = LoadFromMessage(block);
        break;
    }
    default:
        return EncoderListMessage::Refused;
    }
    return kind;
}

std::vector<CEncoderInfo> CEncoderList::LoadFromMessage(FileReader& block) {
    std::vector<CEncoderInfo> encoders;
    if (block.BytesLeft() == 0)
        return encoders;
    const auto count = block.Read<int32_t>();
    for (int32_t i = 0; i < count; ++i) {
        FileReader record(block.Take(block.Read<int32_t>()));
        if (record.Read<int32_t>() < 1)
            continue; // a record without a name
        const auto length = record.Read<int32_t>();
        if (length <= 0)
            continue;
        const QString name = ReadCharacters(record, length);
        encoders.push_back({.name = name, .scale = record.Read<float>()});
    }
    return encoders;
}

CEncoderList& EncoderList() {
    static CEncoderList none;
    CEncoderList* provided = Provide<CEncoderList>::Current();
    return provided ? *provided : none;
}

QByteArray MakeEncoderMaskPayload(int32_t mask) {
    return MakePayload(EncoderCommand::AxisMask, mask);
}

QByteArray MakeEncoderAddPayload(const QString& name, float scale) {
    return name.isEmpty() ? QByteArray() : MakePayload(EncoderCommand::Add, name, scale);
}

QByteArray MakeEncoderDeletePayload(const QString& name) {
    return name.isEmpty() ? QByteArray() : MakePayload(EncoderCommand::Delete, name);
}

QByteArray MakeEncoderRenamePayload(const QString& oldName, const QString& newName) {
    return oldName.isEmpty() || newName.isEmpty()
               ? QByteArray()
               : MakePayload(EncoderCommand::Rename, oldName, newName);
}

QByteArray MakeEncoderCalibrationPayload(const QString& name, float scale) {
    return name.isEmpty() ? QByteArray() : MakePayload(EncoderCommand::Calibration, name, scale);
}

QByteArray MakeEncoderSelectPayload(const QString& name) {
    return name.isEmpty() ? QByteArray() : MakePayload(EncoderCommand::Select, name);
}

QByteArray MakeEncoderSelectAxesPayload(int32_t axisMask, const QStringList& names) {
    if (names.size() != std::popcount(uint32_t(axisMask)) || names.contains(QString()))
        return {};
    QByteArray payload = MakePayload(EncoderCommand::Select, axisMask);
    for (const QString& name : names)
        payload += MakePayload(name);
    return payload;
}
