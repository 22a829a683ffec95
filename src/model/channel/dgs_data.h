#pragma once

#include "foundation/file_writer.h"
#include "model/channel/pulrec_state.h"

#include <QString>
#include <QStringList>

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class CPulrec;

/// A probe that the DGS diagram can be used with. Lengths in mm, velocities in m/s.
struct DgsProbe {
    QString Name;
    float Frequency = 0; ///< MHz
    float CrystalDiameter = 0;
    float DelayPath = 0;
    float GainOffset = 0; ///< dB
    float Range = 0;
    float DelayVelocity = 0;
    float SoundVelocity = 0; ///< of the material
    float Angle = 0;         ///< degrees
};

/// The DGS diagram and the probes of the delivered file "dgs.bin".
struct DgsTable {
    static constexpr int Diameters = 14, Distances = 21;
    template <class T>
    using PerDistance = std::array<T, Distances>;

    std::array<float, Diameters> DiameterRatios{}; ///< of the crystal diameter
    PerDistance<float> DistanceRatios{};           ///< in near-field lengths
    PerDistance<float> ReferenceGains{};           ///< dB, the large reflector
    std::array<PerDistance<float>, Diameters> ReflectorGains{};
    std::vector<DgsProbe> Probes;

    /// Nothing when the file is missing or damaged.
    static std::optional<DgsTable> Load(const QString& path);
};

/// A channel's choice of DGS probe and reflector diameter, and the three curves that follow from
/// it: the reflector, the reference reflector, and the reflector on the reference's scale.
/// Lists of the choices are views' business; they hand an index in.
class CDGSData {
public:
    /// Uses the delivered table, which all channels share. The channel lends its TransLoss,
    /// MatAtten and RefAtten.
    explicit CDGSData(CPulrec& channel);
    CDGSData(CPulrec& channel, std::shared_ptr<const DgsTable> table);

    /// False without a probe table: there is no DGS mode then.
    bool IsLoaded() const { return m_table != nullptr; }
    const DgsTable* Table() const { return m_table.get(); }

    /// -1 for none.
    int ProbeIndex() const { return m_probe; }
    int DiameterIndex() const { return m_diameter; }
    /// An index that is not in the table selects none.
    void SelectProbe(int index);
    void SelectDiameter(int index);
    /// The probe of that name, else the one with the longest name that it begins with; without
    /// regard to case. No match leaves the selection.
    void SelectProbeByName(const QString& name);
    /// Null when none is selected.
    const DgsProbe* SelectedProbe() const;
    /// Both choices in one text, empty without a probe. It selects none.
    QString ChoiceText() const;
    void SelectByText(const QString& choice);
    QStringList ProbeNames() const;
    /// The reflector diameters of the selected probe in mm; empty without one.
    std::vector<float> DiameterValues() const;
    /// The diameters with their unit, for a list.
    QStringList DiameterTexts() const;

    void ComputeCurves();
    int PointCount() const { return m_pointCount; }
    /// PointCount points of curve 0, 1 or 2.
    std::span<const DacPoint> Curve(int index) const {
        return std::span(m_curves[size_t(index)]).first(size_t(m_pointCount));
    }
    /// dB between reference and reflector, with the transfer loss; 0 without curves.
    float GetDgsGain(bool withProbeOffset) const;

    void SaveToRegistry(const QString& context) const;
    void LoadFromRegistry(const QString& context);
    void WriteRecord(FileWriter& file) const;
    void ReadRecord(FileReader& file);
    /// The other's choice and curves; the attenuations belong to the channels.
    void CopyFrom(const CDGSData& other);

private:
    CPulrec& m_channel;
    std::shared_ptr<const DgsTable> m_table;
    int m_probe = -1;
    int m_diameter = -1;
    int m_pointCount = 0;
    std::array<DgsTable::PerDistance<DacPoint>, 3> m_curves{};
    float m_referenceMaximum = 0;
    float m_reflectorMaximum = 0;
};
