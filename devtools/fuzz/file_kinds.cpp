#include "devtools/fuzz/file_kinds.h"

#include "app/file_types.h"
#include "devtools/samples/sample_inspections.h"
#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "foundation/language.h"
#include "foundation/language_file.h"
#include "foundation/path_functions.h"
#include "foundation/persistence.h"
#include "foundation/zip.h"
#include "link/identity_file.h"
#include "model/channel/channel_list.h"
#include "model/channel/dgs_data.h"
#include "model/channel/dgs_hive.h"
#include "model/cscan_settings.h"
#include "model/cscan_store.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "report/printer.h"
#include "setup/channel_files.h"
#include "setup/multi_ascan/view_package.h"
#include "setup/two_channels/channel_pair.h"
#include "tools/palette_editor.h"
#include "tools/palette_file.h"
#include "ui/theme.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_file.h"
#include "views/cscan/cscan_file.h"
#include "views/strips/fft/fft_file.h"
#include "views/strips/strip_file.h"
#include "views/tofd/tofd_file.h"

#include <QApplication>
#include <QFile>
#include <QHash>
#include <QtEndian>

#include <numeric>

namespace {

ResultCode ReadIf(bool read) {
    return read ? ResultCode::Ok : ResultCode::Damaged;
}

/// What the set-up screen does with a channel that has got new settings.
void Work(CPulrec& channel) {
    channel.Unfreeze();
    const std::vector<int16_t> trace(size_t(std::max(channel.ExpectedAScan().Shown, 0)), 1000);
    channel.SetCurrentAScanFromArrays(trace, trace);
    CPrinter report;
    WriteReport(channel, report, {});
    FileWriter file;
    channel.WriteRecord(file, {.IncludeDgs = true});
}

/// The reader alone comes first: a screen takes many times as long to refuse a file.
template <auto Read>
ResultCode InScreen(const QString& path, Inspector& inspector) {
    JobContext context;
    const ResultCode result = Read(path, context).Code;
    return IsRead(result) ? inspector.Open(path) : result;
}

auto ReadDefectList(const QString& path, JobContext& context) {
    return LoadDefectList(path, BScanDefectListKind(), context);
}

auto ReadTofd(const QString& path, JobContext& context) {
    return OpenTofd(path, context, {});
}

auto ReadCScan(const QString& path, JobContext& context) {
    return OpenCScan(FindFileType(path)->Kind, path, context);
}

template <const StripFileFormat& Format>
auto ReadStrips(const QString& path, JobContext& context) {
    return OpenStripFile(path, Format, context);
}

/// These are taken for a channel of the instrument, and also looked at as they are.
ResultCode UseSettings(const QString& path, Inspector& inspector) {
    CPulrec channel;
    const ResultCode result = LoadChannelFile(channel, path);
    if (!IsRead(result))
        return result;
    Work(channel);
    if (channel.DgsApplied)
        channel.LeaveDgsMode();
    channel.SaveToRegistry();
    return inspector.Open(path);
}

ResultCode UseViews(const QString& path, Inspector& inspector) {
    ViewPackage package;
    const ResultCode result = OpenViewPackage(path, package);
    return IsRead(result) ? inspector.Open(path) : result;
}

/// The channels that the program has for the instrument.
struct LiveChannels : ChannelsSettingsManager {
    LiveChannels() { Allocate(int(std::size(PairedChannels)), ChannelKind::Live); }
    Provide<ChannelsSettingsManager> Provided{*this};
};

ResultCode UseChannelPair(const QString& path, Inspector& inspector) {
    LiveChannels channels;
    int activePanel = 1;
    const ResultCode result = LoadSetupFile(path, channels, activePanel);
    channels.SetupFile = {path, true};
    return result == ResultCode::Ok ? inspector.Open(ScreenId::TwoChannels, {}) : result;
}

ResultCode UsePalette(const QString& path, Inspector& inspector) {
    CColorRepresentation colors;
    const ResultCode result = LoadPaletteFile(path, colors);
    if (result != ResultCode::Ok || inspector.IsAbsent())
        return result;
    for (const ColorMode mode : {ColorMode::Linear, ColorMode::Dac}) {
        CDLG_CustomColor editor(colors, {.Mode = mode});
        editor.show();
        inspector.Try(editor, 2);
    }
    return result;
}

ResultCode UseTheme(const QString& path, Inspector& inspector) {
    CTheme theme;
    const Provide<CTheme> provide(theme);
    return theme.LoadThemeFile(path) ? inspector.Open(ScreenId::GainStep, {}) : ResultCode::Damaged;
}

ResultCode UseLanguages(const QString& path, Inspector& inspector) {
    CLDBReader texts;
    if (!texts.Load(path))
        return ResultCode::Damaged;
    const Provide<CLDBReader> provide(texts);
    for (int i = 0; i < texts.LanguageCount(); ++i) {
        QImage::fromData(texts.GetLanguageIcon(i));
        texts.SelectLanguage(texts.GetLanguageName(i));
    }
    CPulrec channel;
    Work(channel);
    return inspector.Open(ScreenId::GainStep, {});
}

ResultCode UseProbeTable(const QString& path, Inspector&) {
    const auto table = DgsTable::Load(path);
    if (!table)
        return ResultCode::Damaged;
    CPulrec channel;
    channel.DgsData().~CDGSData(); // the channel knows only the delivered table
    std::construct_at(&channel.DgsData(), channel, std::make_shared<const DgsTable>(*table));
    channel.EnterDgsMode();
    for (int probe = 0; probe < std::min<int>(int(table->Probes.size()), 4); ++probe) {
        channel.DgsData().SelectProbe(probe);
        channel.DgsData().DiameterTexts();
        channel.RecomputeDgsCurves();
        channel.DgsData().SelectDiameter(probe * 4);
        channel.RecomputeDgsCurves();
        channel.SetGainFromDgs(true);
    }
    Work(channel);
    return ResultCode::Ok;
}

ResultCode UseHive(const QString& path, Inspector&) {
    CPulrec channel;
    channel.CopyFrom(*ReadDgsHive(FileReader::LoadBytes(path), channel));
    MakeDgsHive(channel);
    Work(channel);
    return ResultCode::Ok;
}

ResultCode UseStore(const QString& path, Inspector& inspector) {
    const QString copy = path + ".copy"; // it is written to, or put aside
    QFile::remove(copy);
    QFile::copy(path, copy);
    SettingsStore store(copy);
    if (!store.FileSetAside().isEmpty())
        return ResultCode::Damaged;
    const Provide<SettingsStore> provide(store);
    CAppPreferences preferences;
    const Provide<CAppPreferences> providePreferences(preferences);
    LiveChannels channels;
    RecallChannelList(channels);
    CPulrec& channel = GetActivePulrec();
    channel.LoadFromRegistry("BScan");
    Work(channel);
    CColorRepresentation().LoadFromRegistry("CScanXY");
    using enum ScreenId;
    constexpr ScreenId pages[] = {XYSettings,    FloorMapSettings, MotorXYSettings, MotorStrategy,
                                  SegmentColors, AScanColors,      PeakSettings};
    return inspector.Open(pages[qHash(FileReader::LoadBytes(path)) % std::size(pages)], {});
}

ResultCode UseIni(const QString& path, Inspector&) {
    return ReadIf(CZ8M1Settings(path).Load());
}

ResultCode UseIdentity(const QString& path, Inspector&) {
    return ReadIf(CheckIdentityFile(path).has_value());
}

// A package of views is an archive with a password, and holds one with another for each view.
constexpr const char* PackagePasswords[] = {"GridHoldWerk5Tamzo", "PaneBoxQ7vLr"};

/// Name and frame of each member.
template <int Depth>
QByteArray UnsealPackage(const QByteArray& file) try {
    const ZipArchive archive(std::as_bytes(std::span(file)), PackagePasswords[Depth]);
    FileWriter members;
    for (const QString& name : archive.Names()) {
        WriteCountedString(members, name);
        const ObjectSizeFrame frame(members);
        const QByteArray bytes = archive.Open(name).ReadAll();
        members.WriteBytes(name.endsWith("lpma") ? UnsealPackage<1>(bytes) : bytes);
    }
    return members.Bytes();
} catch (const CCException&) {
    return file;
}

template <int Depth>
QByteArray SealPackage(const QByteArray& content) try {
    std::vector<ZipContent> members;
    for (FileReader file(content); file.BytesLeft() > 0;) {
        const QString name = ReadCountedString(file);
        const ObjectSizeFrame frame(file);
        const auto inside = file.Take(frame.Size());
        const QByteArray bytes(reinterpret_cast<const char*>(inside.data()), std::ssize(inside));
        members.push_back({name, name.endsWith("lpma") ? SealPackage<1>(bytes) : bytes});
    }
    return ZipFiles(members, PackagePasswords[Depth]);
} catch (const CCException&) {
    return content;
}

QByteArray BytesOf(int32_t value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

constexpr FuzzedKind Kinds[] = {
    {"lbsi", InScreen<OpenInspection>},
    {"lbdf", InScreen<ReadDefectList>},
    {"ltfd", InScreen<ReadTofd>},
    {"lxyc", InScreen<ReadCScan>},
    {"mxyc", InScreen<ReadCScan>},
    {"lfmc", InScreen<ReadCScan>},
    {"lmss", InScreen<ReadStrips<MultiStripFormat>>},
    {"lfdb", InScreen<ReadStrips<FdbScanFormat>>},
    {"lfft", InScreen<OpenFftStripFile>},
    {"lmai", InScreen<ReadStrips<MultiAScanFormat>>},
    {"lmlt", UseViews, UnsealPackage<0>, SealPackage<0>},
    {"lmcs", UseChannelPair},
    {"prms", UseSettings},
    {"prmm", UseSettings},
    {"prmt", UseSettings},
    {"kcrt", UsePalette},
    {"theme", UseTheme},
    {"klg", UseLanguages, [](const QByteArray& file) { return file.mid(4); },
     [](const QByteArray& rest) {
         return BytesOf(int32_t((rest.size() + 4) ^ LanguageFile::LengthKey)) + rest;
     }},
    {"dgs", UseProbeTable},
    {"hive", UseHive},
    {"store", UseStore, [](const QByteArray& file) { return qUncompress(file.mid(8)); },
     [](const QByteArray& keys) { return QByteArray("PVSET\r\n\1" + qCompress(keys, 1)); }},
    {"ini", UseIni},
    {"identity", UseIdentity, [](const QByteArray& file) { return file.left(file.size() - 4); },
     [](const QByteArray& fields) {
         const auto* bytes = reinterpret_cast<const int8_t*>(fields.constData());
         return QByteArray(fields +
                           BytesOf(std::accumulate(bytes, bytes + fields.size(), 0) ^ 0x5A3C));
     }},
};

ResultCode TryFileIn(LengthUnit unit, const QString& path, Inspector::Zeal zeal) {
    SettingsStore store;
    const Provide<SettingsStore> provideStore(store);
    CAppPreferences preferences;
    const Provide<CAppPreferences> providePreferences(preferences);
    preferences.MeasUnit = unit;
    Inspector inspector(zeal, uint32_t(qHash(FileReader::LoadBytes(path))));
    return FuzzedKindOf(path)->Use(path, inspector);
}

} // namespace

std::span<const FuzzedKind> FuzzedKinds() {
    return Kinds;
}

const FuzzedKind* FuzzedKindOf(const QString& path) {
    for (const FuzzedKind& kind : Kinds)
        if (GetFileExtension(path) == QLatin1String(kind.Name))
            return &kind;
    return nullptr;
}

ResultCode TryFile(const QString& path, Inspector::Zeal zeal) {
    const ResultCode result = TryFileIn(LengthUnit::Millimetres, path, zeal);
    return result == ResultCode::FileIsImperial ? TryFileIn(LengthUnit::Inches, path, zeal)
                                                : result;
}
