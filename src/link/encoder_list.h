#pragma once

#include "foundation/file_reader.h"

#include <QByteArray>
#include <QString>

#include <array>
#include <vector>

/// One encoder of the instrument's list, or the copy of it that an axis slot counts with.
struct CEncoderInfo {
    QString name;    ///< empty: the slot is unassigned
    float scale = 0; ///< millimetres per tick
    int32_t ticks = 0;
    int32_t zeroTicks = 0;
    bool awaitsZero = false; ///< the instrument was asked to count from here on

    /// Follows the instrument's 24-bit counter, which wraps. False for an unassigned slot.
    bool UpdateCounter(uint32_t raw);
    int32_t TicksFromZero() const { return name.isEmpty() ? 0 : ticks - zeroTicks; }
    float Position() const { return float(TicksFromZero()) * scale; }
};

/// What an encoder list message of the instrument was about.
enum class EncoderListMessage {
    Nothing = 0,
    Add = 1,
    Delete = 2,
    Rename = 3,
    SetScale = 4,
    Clear = 5,
    FullList = 6,
    Refused = 8, ///< unknown or damaged; the list is as it was
};

/// The program's copy of the instrument's encoder list, and the four axis slots whose ticks the
/// data records advance. The instrument owns the list; nothing here is stored. Names are compared
/// exactly. Used on the GUI thread, where the instrument's messages arrive too.
class CEncoderList {
public:
    static constexpr int AxisCount = 4;

    const std::vector<CEncoderInfo>& GetEncoders() const { return m_encoders; }
    /// Null when there is none of that name.
    const CEncoderInfo* FindByName(const QString& name) const;
    /// The position in the list, or -1.
    int IndexOf(const QString& name) const;
    bool Contains(const QString& name) const { return IndexOf(name) >= 0; }

    /// Null for a slot that does not exist.
    CEncoderInfo* GetAxis(int slot);
    const CEncoderInfo* GetAxis(int slot) const;

    void Add(const QString& name, float scale);
    bool Remove(const QString& name);
    /// The entry itself still counts, so that A renamed to A becomes A_2.
    bool Rename(const QString& oldName, const QString& newName);
    QString MakeUniqueName(const QString& name) const;
    /// Axis mask 1, 2, 4 or 8. An empty name clears the slot.
    bool AssignToAxis(const QString& name, int axisMask);
    /// The instrument zeroes its counters soon. That is no step of a wheel, however far it was.
    void ExpectZero(int axisMask);

    EncoderListMessage OnInstrumentData(std::span<const std::byte> payload);

private:
    EncoderListMessage ApplyMessage(FileReader& message);
    static std::vector<CEncoderInfo> LoadFromMessage(FileReader& block);

    std::vector<CEncoderInfo> m_encoders;
    std::array<CEncoderInfo, AxisCount> m_axes;
};

/// The list that the application provides.
CEncoderList& EncoderList();

// The payloads of the encoder command; empty when a name that it needs is empty.
QByteArray MakeEncoderMaskPayload(int32_t mask);
QByteArray MakeEncoderAddPayload(const QString& name, float scale);
QByteArray MakeEncoderDeletePayload(const QString& name);
QByteArray MakeEncoderRenamePayload(const QString& oldName, const QString& newName);
QByteArray MakeEncoderCalibrationPayload(const QString& name, float scale);
QByteArray MakeEncoderSelectPayload(const QString& name);
/// One name for each set bit of the mask, in ascending order.
QByteArray MakeEncoderSelectAxesPayload(int32_t axisMask, const QStringList& names);
