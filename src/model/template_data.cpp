#include "model/template_data.h"

#include "foundation/persistence.h"
#include "model/channel/channel_fields.h"
#include "model/preferences.h"
#include "platform/drives.h"

#include <QFileInfo>

#include <algorithm>

static const QString FileClass = QStringLiteral("CTemplateData");
static const QString EntriesClass = QStringLiteral("Templates");
static const QString EntryClass = QStringLiteral("CSingleTemplateData");

// Files count the colours of curves from the first one that a curve may have, and keep the number
// of an older program besides.
static constexpr int32_t FirstCurveColor = 6;
static constexpr int32_t SchemeColors = 21;

// ---- One curve

void CSingleTemplateData::SetFromAScan(const CAScan& scan) {
    const auto first = scan.GetSamples(), second = scan.GetSamples2();
    Trace1.assign(first.begin(), first.end());
    Trace2.assign(second.begin(), second.end());
    Length = int32_t(Trace1.size());
    Style = 0;
    Visible = true;
}

std::vector<int16_t> CSingleTemplateData::Spectrum(const CPulrec& channel) const {
    if (!OldSpectrum.empty())
        return StretchSpectrum(OldSpectrum, channel.FftLength());
    CAScan scan(Length);
    scan.SetData(Trace1, Trace2);
    return channel.ComputeSpectrum(scan, 190);
}

void CSingleTemplateData::WriteRecord(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, EntryClass, OldSpectrum.empty() ? 4 : 2);
    if (!OldSpectrum.empty()) {
        file.Write(std::span<const int16_t>(OldSpectrum));
    } else {
        file.Write(std::span<const int16_t>(Trace1));
        file.Write(std::span<const int16_t>(Trace2));
    }
    file.Write(std::clamp(ColorIndex - 1, 5, 10));
    file.Write(Style);
    file.Write(int32_t(Visible));
    file.Write(ColorIndex - FirstCurveColor);
}

bool CSingleTemplateData::ReadRecord(FileReader& file, bool ofSpectrum) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, EntryClass, version) != HeaderResult::Ok || version > 4)
        return false;
    if (ofSpectrum && version < 3) {
        OldSpectrum = file.ReadVector<int16_t>(Length);
    } else {
        Trace1 = file.ReadVector<int16_t>(Length);
        Trace2 = file.ReadVector<int16_t>(Length);
    }
    file.Read(ColorIndex);
    file.Read(Style);
    Visible = file.Read<int32_t>();
    const int64_t color =
        version == 1 ? int64_t(ColorIndex) + 1 : int64_t(file.Read<int32_t>()) + FirstCurveColor;
    ColorIndex = color >= 0 && color < SchemeColors ? int32_t(color) : FirstCurveColor;
    return true;
}

// ---- The template

CTemplateData::CTemplateData(CPulrec& channel)
    : Channel(&channel), HardwareType(channel.HardwareTypeOfAScans()) {}

void CTemplateData::AddEntry(const CAScan& scan, int colorIndex) {
    const bool fits = Entries.empty() || scan.SampleCount() == SampleCount;
    if (Entries.size() >= MaxEntries || !scan.HasSamples() || !fits)
        return;
    SampleCount = scan.SampleCount();
    CSingleTemplateData& entry = Entries.emplace_back();
    entry.SetFromAScan(scan);
    entry.ColorIndex = colorIndex;
}

bool CTemplateData::MatchesSetup(const CPulrec& other) const {
    constexpr size_t IsGainZoneB = 54, GainB = 55, IsGainZoneA = 58, GainA = 59;
    // The operator may change these on an open template: gates, readouts, freeze state and the
    // spectrum's band. Behind water the delays are those of the latest echo.
    const auto isFree = [&other](size_t i) {
        return i == 12 || i == 13 || (i >= 19 && i <= 26) || i == 43 || i == 44 || i == 46 ||
               i == 61 || i == 62 || ((i == 10 || i == 31) && other.FollowsInterfaceEcho());
    };
    const auto a = other.ExportParamArray(), b = Channel->ExportParamArray();
    for (size_t i = 0; i < a.size(); ++i) {
        const bool counts = !isFree(i) && (i != GainA || a[IsGainZoneA] != 0) &&
                            (i != GainB || a[IsGainZoneB] != 0);
        if (counts && a[i] != b[i])
            return false;
    }
    return true;
}

ResultCode CTemplateData::SaveFile(const QString& path, const FileSaver& save) {
    FileWriter file;
    {
        const ObjectSizeFrame frame(file);
        WriteVersionHeader(file, FileClass, 1);
        Channel->WriteRecord(file, {.IncludeDgs = true});
        file.Write(GetAppPreferences().AScanColor);
        WriteEntries(file);
    }
    const bool isNew = Answers(path) && !QFileInfo::exists(path);
    const ResultCode result = save(file, path);
    if (result == ResultCode::Ok)
        NewFile = isNew;
    return result;
}

ResultCode CTemplateData::LoadFile(const QString& path) {
    const ResultCode result = GuardFileOperation([&] {
        FileReader file(FileReader::LoadBytes(path));
        const ObjectSizeFrame frame(file);
        int16_t version = 0;
        if (ReadVersionHeader(file, FileClass, version) != HeaderResult::Ok || version > 1)
            return ResultCode::Damaged;
        CPulrec fresh;
        if (const ResultCode read = Channel->ReadFresh(file, fresh, nullptr);
            read != ResultCode::Ok)
            return read;
        const auto colorScheme = file.Read<int32_t>();
        CTemplateData curves(fresh);
        if (const ResultCode read = curves.ReadEntries(file); read != ResultCode::Ok)
            return read;

        ColorScheme = colorScheme;
        NewFile = false;
        SampleCount = curves.SampleCount;
        HardwareType = fresh.RecordedHardwareType;
        Reserved = curves.Reserved;
        Entries = std::move(curves.Entries);
        Channel->SetTemplateMode(true);
        fresh.TemplateMode = true;
        fresh.TemplateData.reset();
        Channel->TakeOver(fresh, false);
        return ResultCode::Ok;
    });
    return result == ResultCode::FileMissing ? ResultCode::SystemError : result;
}

void CTemplateData::WriteEntries(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, EntriesClass, 2);
    file.Write(SampleCount);
    file.Write(int16_t(Entries.size()));
    file.Write(Reserved);
    for (const CSingleTemplateData& entry : Entries)
        entry.WriteRecord(file);
}

ResultCode CTemplateData::ReadEntries(FileReader& file) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, EntriesClass, version) != HeaderResult::Ok || version > 2)
        return ResultCode::Damaged;
    SampleCount = version > 1 ? file.Read<int32_t>() : file.Read<int16_t>();
    const auto count = file.Read<int16_t>();
    file.Read(Reserved);
    const bool ofSpectra = Channel->GetDisplayMode() == DisplayMode::Spectrum;
    Clear();
    file.CheckCount(count, 16); // a frame each
    for (int i = 0; i < count; ++i) {
        CSingleTemplateData& entry = Entries.emplace_back();
        entry.Length = SampleCount;
        if (!entry.ReadRecord(file, ofSpectra))
            Entries.pop_back();
    }
    return ResultCode::Ok;
}

double CTemplateData::SampleScale() const {
    return HardwareType ? InstrumentInfo::SampleScaleOf(*HardwareType) : Channel->SampleScale();
}
