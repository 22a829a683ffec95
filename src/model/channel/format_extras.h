#pragma once

#include "model/channel/pulrec.h"

// What the file format has no field for, though a set-up needs it. The format stays as it is: these
// five places carry the rest, and other programs pass over them. Record, settings store and hive
// find them here.

// 1. The state of a record's A-scan tells whether that has a surface.

enum AScanState : int16_t {
    WhileLive = 0,
    WhileFrozen = -1,
    WithoutSurface = -2,
    SurfaceAtSearch = -3, ///< it was seen where the gate begins, else that means there is none
    /// Nor had one been seen since the gate was switched on, in files of an earlier version. The
    /// points of the curve count from where the search begins, as if the surface lay there.
    WithoutSurfaceYet = -4
};

// 2. The last text of some parameters belongs to the channel.

struct Remarks {
    std::optional<int> HardwareType = {}; ///< in Gain: of the instrument that took the A-scan
    /// In Display: the gate whose view waits for the end of that, or 0; nothing where the record
    /// doesn't tell what the display has covered.
    std::optional<int> RestingGate = {};
    std::optional<SurfaceEcho> Surface = {};        ///< in ProbeDelay: of the A-scan that follows
    std::optional<int> HardwareTypeOfTemplate = {}; ///< in DacCurve: where it is another one
    /// In TransLoss: the probe and reflector of a DGS curve. Inspections have no DGS block.
    QString DgsChoice = {};

    QString TextOf(Param param) const;
    void Take(Param param, const QString& text);
};

// 3. That of others is what was set, where something else is in force.

bool IsStoredBeside(Param param, const CPulrec* channel);

// 4. DacPoint::Level has no use in recorded points. The first two tell the surface of their curve.

void StoreAnchor(const CurveAnchor& anchor, std::span<DacPoint> recorded);
/// Nothing in the points of other programs and earlier versions.
std::optional<CurveAnchor> StoredAnchor(std::span<const DacPoint> recorded);
/// An earlier version stored the points of a curve that was made without the gate where they were
/// behind the interface echo, and marked it in the first one. So many microseconds later; or 0.
double FormerShift(std::span<const DacPoint> recorded);

// 5. The hive of the settings before DGS mode has more of the store's values, by the same names:
// without the surfaces behind which the curve and the display lie, other water would move the
// curve.

/// When the interface echo came last, or -1; earlier versions have the start of the search then.
inline constexpr QLatin1String SurfaceName("InterfaceEcho");
/// CurveAnchor::Surface; -1 without.
inline constexpr QLatin1String CurveSurfaceName("DACInterfaceEcho");
inline constexpr QLatin1String SavedInModesName("SavedInModes");

inline constexpr QLatin1String SwitchesInHive[] = {
    QLatin1String("AGainOn"),         QLatin1String("BGainOn"),    QLatin1String("DACLock"),
    QLatin1String("OrgDAC1"),         QLatin1String("OrgDAC2"),    QLatin1String("OrgDAC3"),
    QLatin1String("StandardLevelOn"), QLatin1String("PrfEnabled"), QLatin1String("OrgReject"),
    QLatin1String("GateAView"),       QLatin1String("GateBView"),  SavedInModesName};
inline constexpr QLatin1String NumbersInHive[] = {QLatin1String("DACLockOriginalGain"),
                                                  QLatin1String("DACLockOffsetGain"),
                                                  QLatin1String("StandardLevel"),
                                                  QLatin1String("DacThreshold"),
                                                  QLatin1String("GVLastDisplayDelay"),
                                                  QLatin1String("GVLastRange"),
                                                  QLatin1String("GVIEOffset"),
                                                  QLatin1String("GVLastGateStart"),
                                                  SurfaceName,
                                                  CurveSurfaceName};
