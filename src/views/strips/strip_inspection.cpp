#include "views/strips/strip_inspection.h"

#include "foundation/date_text.h"
#include "foundation/language.h"
#include "model/two_traces.h"
#include "ui/display_services.h"
#include "views/live/scan_parameters.h"

#include <QDateTime>

#include <algorithm>
#include <cmath>

bool StripColoring::IsOverDac(const Strip& strip) const {
    return NormalizeToDac && strip.Settings().GetDacMode() == DacMode::Curve;
}

// --- The scan

static float OffsetOrZero(float offset) {
    return std::abs(offset) < 0.0001F ? 0 : offset;
}

void StripInspection::DefineScanParams() {
    float span = 0; // that the probes need
    for (const CChannelSettingsEntry* entry : Channels.CollectActiveChannels())
        span = std::max(span, 2 * std::abs(OffsetOrZero(entry->Offset)));
    const auto inSteps = [this](float length) {
        return std::ceil((length - 0.0001F) / Step) * Step;
    };
    CPulrecParamDesc length = ScanLengthParam(Imperial);
    length.Decimals = Imperial ? 2 : 1;
    length.Max = float(MaxLength(Imperial));
    length.Min = std::min(inSteps(std::max(Imperial ? 2.0F : 50.0F, span)), length.Max);
    length.Value =
        Imperial ? 4 + inSteps(std::max(span - 4, 0.0F)) : inSteps(std::max(span, 100.0F));
    length.Value = std::min(length.Value, length.Max);
    length.Steps = PositionSteps(Step, Imperial);
    length.StepIndex = std::min(3, int(length.Steps.size()) - 1);
    ScanLength.Setup(length);
    ScanTime.Setup(ScanTimeParam(3600));
    TimeOut.Setup(StartDelayParam());
}

int StripInspection::ColumnsOf(float length) const {
    constexpr double Grain = 0.01; // of a column: what single precision loses at 20 m
    return int(std::ceil(double(length) / Step - Grain));
}

static float OriginOf(const std::vector<Strip>& strips) {
    const auto offset = [](const Strip& strip) { return strip.Entry().Offset; };
    return strips.empty() ? 0 : OffsetOrZero(offset(*std::ranges::min_element(strips, {}, offset)));
}

void StripInspection::CreateStrips() {
    Strips.clear();
    for (CChannelSettingsEntry* entry : Channels.CollectActiveChannels()) {
        Strip& strip = Strips.emplace_back(*entry, Step, Wide.get());
        strip.Tofd.SetContrast(TofdStripLook::Sharp);
        strip.FitWindow();
    }
    if (Wide)
        SetWideColumns(std::make_shared<StripColumns>(Wide->GetTOFAccuracy() != 0));
    for (const float origin = OriginOf(Strips); Strip & strip : Strips)
        strip.SetOrigin(origin);
    SetTofdThermal(Coloring.TofdThermal);
    ActiveStrip = 0;
}

void StripInspection::SetWideColumns(const std::shared_ptr<StripColumns>& columns) {
    for (Strip& strip : Strips) {
        strip.Columns = columns;
        strip.FitWindow();
    }
}

void StripInspection::SetInspectionDateNow() {
    const QDateTime now = QDateTime::currentDateTime();
    InspectionTime = now.toSecsSinceEpoch();
    InspectionDate = DateTimeText(now);
}

StripGeometry StripInspection::Geometry(int viewLength) const {
    StripGeometry geometry = {.Origin = OriginOf(Strips), .Step = Step};
    float lastOffset = 0;
    for (const Strip& strip : Strips) {
        lastOffset = std::max(lastOffset, OffsetOrZero(strip.Entry().Offset));
        geometry.Slots = std::max(geometry.Slots, strip.Lead() + strip.Count());
    }
    const float span = lastOffset + ScanLength.GetValue() - geometry.Origin;
    geometry.Slots = std::max(geometry.Slots, ColumnsOf(span));
    geometry.Fit(viewLength);
    return geometry;
}

// --- How it is shown

bool StripInspection::NamesItsStrips() const {
    return std::ranges::none_of(Strips,
                                [](const Strip& strip) { return strip.Type() == StripType::Fft; });
}

std::vector<int> StripInspection::VisibleStrips() const {
    std::vector<int> visible;
    for (size_t i = 0; i < Strips.size(); ++i)
        if (!Strips[i].Hidden)
            visible.push_back(int(i));
    return visible;
}

void StripInspection::SetTofdThermal(bool on) {
    Coloring.TofdThermal = on;
    for (Strip& strip : Strips)
        strip.Tofd.Thermal = on;
}

bool StripInspection::AlignsMarkers() const {
    return AlignMarkers && VisibleStrips().size() > 1;
}

void StripInspection::SyncStripCursors() {
    const auto first = std::ranges::find(Strips, false, &Strip::Hidden);
    if (!AlignMarkers || first == Strips.end())
        return;
    for (Strip& strip : Strips) {
        strip.Cursor = first->Cursor;
        if (!strip.Measurement)
            strip.Measurement = first->Measurement;
    }
}

/// Calls `visit(value, name, largest)` for each choice that is remembered.
template <class Inspection, class Visit>
static void VisitViewSettings(Inspection& inspection, Visit&& visit) {
    visit(inspection.TimeBased, "IsTimeMode", 1);
    visit(inspection.Flip, "IsFlippedMode", 1);
    visit(inspection.AlignMarkers, "IsAlignMarkers", 1);
    visit(inspection.Coloring.Colors.ColorPaletteNum, "Color", StripPaletteCount - 1);
    visit(inspection.Coloring.TofdThermal, "TOFDColor", 1);
    visit(inspection.Coloring.NormalizeToDac, "NormalizeToDAC", 1);
}

void StripInspection::LoadViewSettings(const CRegistry& key) {
    for (CPulrecParam* param : {&ScanLength, &ScanTime, &TimeOut})
        param->LoadFromRegistry(key);
    VisitViewSettings(*this, [&]<class T>(T& value, const char* name, int largest) {
        int32_t stored = -1;
        key.ReadInt(QLatin1String(name), stored);
        if (stored >= 0 && stored <= largest)
            value = T(stored);
    });
}

void StripInspection::SaveViewSettings(CRegistry& key) const {
    for (const CPulrecParam* param : {&ScanLength, &ScanTime, &TimeOut})
        param->SaveToRegistry(key);
    VisitViewSettings(*this, [&](int32_t value, const char* name, int) {
        key.WriteInt(QLatin1String(name), value);
    });
}

// --- The settings as they were recorded

void StripInspection::KeepAsLoadedSettings() {
    if (AsLoaded.FirstActiveChannel() != 0)
        return;
    AsLoaded.Allocate(Channels.Count(), ChannelKind::Offline);
    AsLoaded.ParallelFiring = Channels.ParallelFiring;
    for (int n = 1; n <= Channels.Count(); ++n) {
        AsLoaded.SetChannel(n, *Channels.GetChannel(n));
        AsLoaded.GetChannel(n)->Channel = Channels.GetChannel(n)->Channel;
    }
}

const CPulrec* StripInspection::AsLoadedSettings(const Strip& strip) const {
    for (const CChannelSettingsEntry* entry : AsLoaded.CollectActiveChannels())
        if (entry->Channel == strip.Entry().Channel)
            return entry->Settings.get();
    return nullptr;
}

void StripInspection::SetLogic(int16_t logic) {
    for (const ChannelsSettingsManager* channels : {&Channels, &AsLoaded})
        for (const CChannelSettingsEntry* entry : channels->CollectActiveChannels())
            entry->Settings->AScanLogic = logic;
    if (Wide)
        Wide->AScanLogic = logic;
    for (const Strip& strip : Strips)
        strip.Segments.SetLogic(logic);
}

bool StripInspection::HasTwoTraces() const {
    for (const Strip& strip : Strips)
        for (int column = 0; column < strip.Count(); ++column)
            if (::HasTwoTraces(strip.Columns->StoredTraces(column)))
                return true;
    return false;
}

// --- From damaged files

bool StripsDamage::IsTotal() const {
    return !BrokenAt.empty() &&
           std::ranges::all_of(BrokenAt, [](const auto& column) { return column == 0; });
}

QString DescribeDamage(const StripInspection& inspection) {
    const StripsDamage& damage = inspection.Damage;
    QStringList lines;
    for (size_t i = 0; i < damage.BrokenAt.size(); ++i) {
        const Strip& strip = inspection.Strips[i];
        if (damage.SettingsAsRecorded.contains(i))
            lines << LangText(Text::StripSettingsAsRecorded).arg(StripName(strip));
        const std::optional<int> column = damage.BrokenAt[i];
        if (column == 0)
            lines << LangText(Text::StripNotRead).arg(StripName(strip));
        else if (column)
            lines << LangText(Text::StripReadUpTo)
                         .arg(StripName(strip),
                              FormatLengthWithUnit(strip.PositionOf(*column), inspection.Imperial));
    }
    if (damage.RecordedSettings)
        lines << LangText(Text::RecordedSettingsNotRead);
    if (damage.Evaluation)
        lines << LangText(Text::EvaluationNotRead);
    if (damage.Pictures)
        lines << LangText(Text::PicturesNotRead);
    if (!lines.empty())
        lines.prepend(LangText(Text::DamagedScanShown));
    return lines.join(u'\n');
}
