#include "tools/color_representation.h"

#include "foundation/persistence.h"
#include "foundation/registry.h"

#include <algorithm>

static const QString ClassName = QStringLiteral("CColorRepresentation");

/// All values in the order of the file, with their names in the settings store.
template <class Representation, class Visit>
static void VisitAll(Representation& r, Visit&& visit) {
    visit(r.NumOfColors, "NumOfColors");
    visit(r.OriginColor, "OriginColor");
    visit(r.Interval, "Interval");
    visit(r.MinDB, "MinDB");
    visit(r.MaxDB, "MaxDB");
    visit(r.NumOfColorsDAC, "NumOfColorsDAC");
    visit(r.OriginColorDAC, "OriginColorDAC");
    visit(r.IntervalDAC, "IntervalDAC");
    visit(r.MinDBDAC, "MinDBDAC");
    visit(r.MaxDBDAC, "MaxDBDAC");
    visit(r.ColorPaletteNum, "ColorPaletteNum");
}

static CRegistry KeyOf(const QString& viewKey) {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\%1\\Coloring").arg(viewKey));
}

void CColorRepresentation::CopyFrom(const CColorRepresentation& other) {
    // What is no number goes to the limit, too.
    const auto atLeast = [](float value, float least) { return value >= least ? value : least; };
    const auto atMost = [](float value, float most) { return value <= most ? value : most; };
    const int32_t palette = ColorPaletteNum;
    *this = other;
    for (int32_t* count : {&NumOfColors, &NumOfColorsDAC})
        *count = std::clamp(*count, 0, 255);
    for (int32_t* index : {&OriginColor, &Interval, &OriginColorDAC, &IntervalDAC})
        *index = std::clamp(*index, 0, 253);
    MinDB = atLeast(MinDB, LeastHeight);
    MaxDB = atMost(MaxDB, GreatestHeight);
    MinDBDAC = atLeast(MinDBDAC, LeastOverDac);
    MaxDBDAC = atMost(MaxDBDAC, GreatestOverDac);
    if (ColorPaletteNum < 0 || ColorPaletteNum >= ScanPaletteCount)
        ColorPaletteNum = palette;
}

void CColorRepresentation::Write(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, ClassName, 1);
    VisitAll(*this, [&file](auto value, const char*) { file.Write(value); });
}

bool CColorRepresentation::Read(FileReader& file) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, ClassName, version) != HeaderResult::Ok)
        return false;
    CColorRepresentation read;
    VisitAll(read, [&file](auto& value, const char*) { file.Read(value); });
    CopyFrom(read);
    return true;
}

void CColorRepresentation::SaveToRegistry(const QString& viewKey) const {
    CRegistry key = KeyOf(viewKey);
    key.Create();
    VisitAll(*this, [&key]<class T>(T value, const char* name) {
        if constexpr (std::is_same_v<T, float>)
            key.WriteFloat(QLatin1String(name), value);
        else
            key.WriteInt(QLatin1String(name), value);
    });
}

bool CColorRepresentation::LoadFromRegistry(const QString& viewKey) {
    const CRegistry key = KeyOf(viewKey);
    if (!key.Exists()) {
        *this = {};
        return false;
    }
    CColorRepresentation read = *this;
    VisitAll(read, [&key]<class T>(T& value, const char* name) {
        if constexpr (std::is_same_v<T, float>)
            key.ReadFloat(QLatin1String(name), value);
        else
            key.ReadInt(QLatin1String(name), value);
    });
    CopyFrom(read);
    return true;
}
