#include "model/preferences.h"

#include "foundation/current.h"
#include "foundation/data_vector.h"
#include "foundation/file_reader.h"
#include "foundation/registry.h"
#include "model/channel/channel_list.h"

#include <algorithm>

static const QString UnitPath = QStringLiteral("Software\\KAVORN\\");
static const QString UnitName = QStringLiteral("MeasUnit");
static const QString FoldersName = QStringLiteral("DefaultFolders");

/// Calls `visit` with the name and the field of each value of the main key.
template <class Preferences, class Visitor>
static void VisitValues(Preferences& p, Visitor visit) {
    visit("FFTLogDB", p.FFTLogDB);
    visit("AScanColor", p.AScanColor);
    visit("AScanLogic", p.AScanLogic);
    visit("ExtraTOFAccuracy", p.ExtraTOFAccuracy);
    visit("PeakCorrectionPercent", p.PeakCorrectionPercent);
    visit("Increment", p.Increment);
    visit("GainStepIndex", p.GainStepIndex);
    visit("StripsOrientation", p.StripsOrientation);
    visit("ScanSettingsColorIndex1", p.ScanSettingsColorIndex1);
    visit("ScanSettingsColorIndex2", p.ScanSettingsColorIndex2);
    visit("ScanSettingsColorIndex3", p.ScanSettingsColorIndex3);
}

/// Pairs of folder id and text, as DataVector writes them. Ends at the first pair that is not
/// there as a whole.
static std::map<int, QString> ReadFolders(const QByteArray& bytes) {
    std::map<int, QString> folders;
    FileReader reader(bytes);
    try {
        while (reader.BytesLeft() > 0) {
            const auto id = reader.Read<int32_t>();
            const auto length = reader.Read<int32_t>();
            const auto text = reader.ReadVector<char16_t>(length);
            reader.Skip(sizeof(char16_t)); // NUL
            folders.insert_or_assign(id, QString::fromUtf16(text.data(), length));
        }
    } catch (const FormatSizeManagerException&) {
    }
    return folders;
}

CAppPreferences::CAppPreferences(const QString& registryPath) : RegistryPath(registryPath) {
    Load();
    Validate();
}

void CAppPreferences::SetDefaults() {
    CAppPreferences defaults{DefaultsOnly()};
    defaults.RegistryPath = RegistryPath;
    defaults.DefaultFolders.swap(DefaultFolders);
    *this = std::move(defaults);
}

void CAppPreferences::Validate() {
    const CAppPreferences defaults{DefaultsOnly()};
    const auto keepRange = [](auto& value, auto least, auto most, auto standard) {
        if (std::cmp_less(value, least) || std::cmp_greater(value, most))
            value = standard;
    };
    if (FFTLogDB != -100 && FFTLogDB != -20)
        FFTLogDB = defaults.FFTLogDB;
    keepRange(AScanColor, 0, 3, defaults.AScanColor);
    keepRange(AScanLogic, TraceLogic::Minimum, TraceLogic::Off, defaults.AScanLogic);
    keepRange(ExtraTOFAccuracy, 0, 1, defaults.ExtraTOFAccuracy);
    keepRange(PeakCorrectionPercent, 50, 400, defaults.PeakCorrectionPercent);
    keepRange(Increment, 0, 5, defaults.Increment);
    keepRange(GainStepIndex, 0, 4, defaults.GainStepIndex);
    if (!InInches())
        MeasUnit = LengthUnit::Millimetres;
    keepRange(StripsOrientation, 0, 1, defaults.StripsOrientation);
}

bool CAppPreferences::Load() {
    const CRegistry key(RegistryPath);
    if (!key.Exists())
        return false;
    VisitValues(*this, [&](const char* name, auto& field) {
        int32_t value = 0;
        if (key.ReadInt(QLatin1String(name), value) == RegistryResult::Ok)
            field = std::remove_reference_t<decltype(field)>(value);
    });
    QByteArray folders;
    if (key.ReadBinary(FoldersName, folders) == RegistryResult::Ok && !folders.isEmpty())
        DefaultFolders = ReadFolders(folders);

    const CRegistry unitKey(UnitPath);
    if (int32_t unit = 0; unitKey.ReadInt(UnitName, unit) == RegistryResult::Ok)
        MeasUnit = LengthUnit(unit);
    return unitKey.Exists();
}

void CAppPreferences::Save() const {
    CRegistry key(RegistryPath);
    VisitValues(*this, [&](const char* name, auto value) {
        key.WriteInt(QLatin1String(name), int32_t(value));
    });
    if (!DefaultFolders.empty()) {
        DataVector folders;
        for (const auto& [id, folder] : DefaultFolders)
            folders.WriteInt32(id).WriteString(folder);
        key.WriteBinary(FoldersName, folders.Bytes());
    }
    CRegistry(UnitPath).WriteInt(UnitName, int32_t(MeasUnit));
}

float CAppPreferences::GetGainStep() const {
    constexpr float steps[] = {0.5f, 1, 2, 3, 6};
    return GainStepIndex < std::size(steps) ? steps[GainStepIndex] : 0;
}

QString CAppPreferences::GetDefaultFolder(ScanStage stage) const {
    const auto found = DefaultFolders.find(int(stage));
    return int(stage) >= 0 && found != DefaultFolders.end() ? found->second : QString();
}

double CAppPreferences::IncrementLength() const {
    const int finestSteps = Increment >= 1 && Increment <= 5 ? 1 << (Increment - 1) : 2;
    return finestSteps * (InInches() ? 0.02 : 0.5);
}

void CAppPreferences::SetDefaultFolder(ScanStage stage, const QString& folder) {
    if (int(stage) >= 0)
        DefaultFolders.insert_or_assign(int(stage), folder);
}

void CAppPreferences::ApplyToChannels() {
    Validate();
    ChannelsSettingsManager* channels = ChannelList();
    for (int n = 1; channels && n <= channels->Count(); ++n) {
        if (CPulrec* channel = channels->GetChannelSettings(n))
            channel->ApplyAppSettings();
    }
}

void CAppPreferences::SetFFTLogDB(int value) {
    FFTLogDB = value;
    ApplyToChannels();
}

void CAppPreferences::SetAScanLogic(int value) {
    AScanLogic = int16_t(std::clamp(value, -1, 4)); // out of range stays so for Validate
    ApplyToChannels();
}

void CAppPreferences::SetExtraTOFAccuracy(int value) {
    ExtraTOFAccuracy = value;
    ApplyToChannels();
}

CAppPreferences& GetAppPreferences() {
    static CAppPreferences defaults{CAppPreferences::DefaultsOnly()};
    CAppPreferences* provided = Provide<CAppPreferences>::Current();
    return provided ? *provided : defaults;
}
