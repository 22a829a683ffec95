#include "foundation/persistence.h"
#include "foundation/round.h"
#include "foundation/text.h"
#include "model/camera_frames.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"
#include "model/channel/dgs_hive.h"
#include "model/channel/format_extras.h"
#include "model/echo_path.h"
#include "model/gps_block.h"
#include "model/template_data.h"

// The record of a channel: the head of every inspection file, and all that a settings file holds.

namespace {

const QString ClassName = QStringLiteral("VEX7-4");
constexpr int16_t Version = 11;
/// Visitors for ChannelFields: switches and integers take 4 bytes.
auto WriteTo(FileWriter& file) {
    return [&file]<class T>(const T& value, const char*, const T&) {
        if constexpr (std::is_same_v<T, float>)
            file.Write(value);
        else
            file.Write(int32_t(value));
    };
}
auto ReadFrom(FileReader& file) {
    return [&file]<class T>(T& value, const char*, const T&) {
        if constexpr (std::is_same_v<T, float>)
            value = ReadNumber(file);
        else
            value = T(file.Read<int32_t>());
    };
}

// ---- DAC points

void WriteDacPoint(FileWriter& file, const DacPoint& point) {
    file.Write(point.Time);
    file.Write(point.Gain);
    file.Write(point.Level);
    file.Write(point.Amplitude);
    file.Write(point.SampleLevel);
    file.Write(point.Offset);
}

DacPoint ReadDacPoint(FileReader& file) {
    DacPoint point;
    point.Time = ReadNumber(file);
    point.Gain = ReadNumber(file);
    file.Read(point.Level);
    point.Amplitude = ReadAmplitude(file);
    file.Read(point.SampleLevel);
    point.Offset = ReadCurveOffset(file);
    return point;
}

void ReadDacPoints(FileReader& file, CPulrec& channel) {
    const int count = channel.GetParamInt(Param::DACPoints);
    if (count < 0 || count > MaxDacPoints)
        throw FormatSizeManagerException("More DAC points than a channel has");
    channel.At(Param::DACPoints).SetMax(MaxDacPoints);
    std::vector<DacPoint> points(static_cast<size_t>(count));
    std::ranges::generate(points, [&file] { return ReadDacPoint(file); });
    channel.TakeStoredPoints(points);
    MoveCurve(channel, -channel.CurveShift()); // files have the times that belong to ProbeDelay
    TakeFormerShift(channel, points);
}

// ---- The A-scan with its spectrum

template <class T>
void WriteTrace(FileWriter& file, std::span<const T> trace) {
    file.Write(int32_t(!trace.empty()));
    file.Write(trace);
}

/// Zeros for a trace that is not there.
template <class T>
std::vector<T> ReadTrace(FileReader& file, int count, bool& present) {
    present = file.Read<int32_t>() != 0;
    return present ? file.ReadVector<T>(count) : std::vector<T>(size_t(count));
}

void WriteAScan(FileWriter& file, const CPulrec& channel) {
    const CAScan& scan = channel.CurrentAScan();
    const int32_t count = SamplesInRange(channel);
    file.Write(channel.Spectrum.FFTAPC);
    file.Write(count);
    if (count <= 0)
        return;
    const std::vector<int16_t> spectrum = SpectrumToStore(channel);
    file.Write(int32_t(spectrum.size()));
    file.Write(std::span<const int16_t>(spectrum));
    WriteTrace(file, Beginning(scan.GetSamples(), count));
    WriteTrace(file, Beginning(scan.GetSamples2(), count));
    WriteTrace(file, Beginning(scan.GetExtra(), count));
    WriteTrace(file, Beginning(scan.GetExtra2(), count));
    for (const FftMarker& marker : channel.FftMarkers) {
        file.Write(marker.Frequency);
        file.Write(marker.Column);
        file.Write(marker.Row);
    }
}

void ReadSpectrum(FileReader& file, int version, CPulrec& channel) {
    const int shown = channel.FftLength();
    const int32_t length = version < 10 ? 1024 : version == 10 ? 32768 : file.Read<int32_t>();
    std::vector<int16_t> values = file.ReadVector<int16_t>(length);
    if (version == 10) // a buffer of the greatest length
        values.resize(size_t(std::clamp(shown, 0, length)));
    channel.Spectrum.FFT = StretchSpectrum(values, shown);
}

void ReadAScan(FileReader& file, int version, CPulrec& channel) {
    const auto readCount = [&] {
        return version < 10 ? file.Read<int16_t>() : file.Read<int32_t>();
    };
    CAScan& scan = channel.CurrentAScan();
    scan.Resize(0); // what it holds is of another set-up
    channel.Spectrum.FFTAPC = readCount();
    const int count = readCount();
    if (count <= 0)
        return;
    ReadSpectrum(file, version, channel);
    // The traces may be left out: the count has to be believable all the same.
    if (count > MaxStoredSamples)
        throw FormatSizeManagerException("More samples than an A-scan has");
    bool hasFirst = false, hasSecond = false, hasFirstTimes = false, hasSecondTimes = false;
    const auto first = ReadTrace<int16_t>(file, count, hasFirst);
    const auto second = ReadTrace<int16_t>(file, count, hasSecond);
    const auto firstTimes = ReadTrace<int32_t>(file, count, hasFirstTimes);
    const auto secondTimes = ReadTrace<int32_t>(file, count, hasSecondTimes);
    if (!hasFirst && count > AScanLayout::MaxPoints)
        throw FormatSizeManagerException("More samples than a channel asks for");
    scan.Resize(count);
    if (hasFirstTimes && hasSecondTimes)
        scan.SetData(first, second, firstTimes, secondTimes);
    else if (hasFirst || hasSecond) // else there was none
        scan.SetData(first, second);
    for (FftMarker& marker : channel.FftMarkers) {
        marker.Frequency = ReadNumber(file);
        file.Read(marker.Column);
        file.Read(marker.Row);
    }
}

// ---- Parameters

/// A live channel has the shapes of its own instrument.
void FitPulseShape(CPulrec& channel, int version) {
    CPulrecParam& shape = channel.At(Param::PulseShape);
    float set = shape.OwnValue();
    if (set == 1 && version < 9 && CurrentInstrument().HardwareType >= 10)
        set = 2;
    if (!channel.Recorded)
        channel.DefineParam(Param::PulseShape);
    shape.TakeOwnValue(set); // which this instrument may not have
    shape.Uncover(CPulrecParam::Layer::Mode);
}

Remarks ReadParams(FileReader& file, int version, CPulrec& channel) {
    const ObjectSizeFrame frame(file);
    Remarks remarks;
    const float tofdMode = channel.At(Param::TofdMode).OwnValue(); // the kind of scan decides it
    for (int i = 0; i < ParamCount; ++i)
        remarks.Take(Param(i), channel.At(Param(i)).ReadRecord(file));
    channel.RecordedHardwareType = remarks.HardwareType;
    if (channel.GetParamFloat(Param::TofdMode) != tofdMode) {
        channel.SetParamValue(Param::TofdMode, tofdMode);
        channel.At(Param::APIK).ForceValue(0); // which was defined with other points
    }
    FitPulseShape(channel, version);
    return remarks;
}

// ---- The last fields

bool HasEchoOffset(const CPulrec& channel) {
    return channel.FollowsInterfaceEcho() && channel.GateView.ShowsGate();
}

/// The start of the gate that is viewed behind the interface echo, as files have it: the path from
/// the pulse. GateViewBehindEcho tells the one that was set.
CPulrecParam ViewedGateFromPulse(const CPulrec& channel) {
    CPulrecParam start;
    if (HasEchoOffset(channel)) {
        const DisplayWindow window = channel.GetDisplayWindow();
        start.CopyFrom(channel.At(channel.GateView.ShowsA() ? Param::aStart : Param::bStart));
        start.ForceValue(float(window.PathOfTime(window.Delay)));
    }
    return start;
}

/// What the fields behind the motor positions take, if they begin here.
int64_t LastFieldsSize(FileReader& file, const CPulrec& channel) {
    if (file.BytesLeft() < 8)
        return file.BytesLeft() < 4 ? 0 : 4;
    const int64_t start = file.GetPosition();
    file.Skip(4);
    const auto gateBView = file.Read<int32_t>();
    file.Seek(start);
    const bool gateView = channel.GateView.ShowsGate() || gateBView;
    const bool hasEchoOffset = gateView && channel.FollowsInterfaceEcho();
    return 8 + (hasEchoOffset ? 8 : 0) + (gateBView ? 8 : 0);
}

/// The record does not say whether motor positions follow; what is left of it does.
bool MotorPositionsFollow(FileReader& file, const CPulrec& channel, bool expected) {
    constexpr int Size = 3 * sizeof(double);
    const int64_t left = file.BytesLeft();
    if (left < Size || LastFieldsSize(file, channel) == left)
        return false;
    const int64_t start = file.GetPosition();
    file.Skip(Size);
    const bool fits = LastFieldsSize(file, channel) == file.BytesLeft();
    file.Seek(start);
    return fits || expected;
}

/// Each group is there only in records that are new enough; the rest keeps its values.
void ReadLastFields(FileReader& file, CPulrec& channel) {
    const bool expectsMotorPositions = std::exchange(channel.MotorPositionsInRecord, false);
    const auto read = ReadFrom(file);
    const auto atEnd = [&file] { return file.BytesLeft() == 0; };
    if (atEnd())
        return;
    channel.StandardLevelOn = file.Read<int32_t>();
    channel.StandardLevel = ReadNumber(file);
    if (atEnd())
        return;
    ChannelFields::DacLock(channel, read);
    if (atEnd())
        return;
    channel.PrfEnabled = file.Read<int32_t>();
    channel.MotorPositionsInRecord = MotorPositionsFollow(file, channel, expectsMotorPositions);
    if (channel.MotorPositionsInRecord) {
        file.Read(channel.MotorZ);
        file.Read(channel.MotorX);
        file.Read(channel.MotorY);
    }
    if (atEnd())
        return;
    channel.Curves.DacThreshold = ReadNumber(file);
    if (atEnd())
        return;
    ChannelFields::ViewOf(ViewedGate::B, channel, read);
    if (HasEchoOffset(channel))
        ChannelFields::GateViewBehindEcho(channel, read);
    if (channel.GateView.ShowsB())
        ChannelFields::DisplayBeforeGateView(channel, read);
}

/// Whether a settings file of this name holds motor positions; nothing for another name.
std::optional<bool> NameTellsMotorPositions(const QString& path) {
    if (path.endsWith(QLatin1String(".prmm"), Qt::CaseInsensitive))
        return true;
    if (path.endsWith(QLatin1String(".prms"), Qt::CaseInsensitive))
        return false;
    return {};
}

} // namespace

/// What stands in a record in place of what was set, and in which modes. Row i is bit i of
/// m_savedInModes; SavedBehindEcho is the first. Of the others only older records don't tell more.
static constexpr struct {
    bool (*IsOn)(const CPulrec& channel);
    std::array<Param, 2> Covered;
} CoveringModes[] = {
    {[](const CPulrec& c) { return c.FollowsInterfaceEcho(); },
     {Param::ProbeDelay, Param::DisplayDelay}},
    {[](const CPulrec& c) { return c.GetDisplayMode() == DisplayMode::Logarithmic; },
     {Param::aSwitch, Param::bSwitch}},
    {[](const CPulrec& c) { return c.GetDisplayMode() == DisplayMode::RF; },
     {Param::Reject, Param::None}},
};

static int32_t ModesThatCover(const CPulrec& channel) {
    int32_t modes = 0;
    for (size_t i = 0; i < std::size(CoveringModes); ++i)
        modes |= int32_t(CoveringModes[i].IsOn(channel)) << i;
    return modes;
}

void CPulrec::TellWhatModesLeft() {
    const int32_t ended = m_savedInModes & ~ModesThatCover(*this);
    if (!ended || DgsPanelOpen || DgsApplied) // all comes back after DGS
        return;
    if (!m_ownerWindow) // the next screen tells it
        return;
    m_savedInModes &= ~ended;
    std::vector<Param> left;
    if (At(Param::IEActive).IsCovered()) // it was the instrument that has ended the mode
        left.push_back(Param::IEActive);
    for (size_t i = 0; i < std::size(CoveringModes); ++i)
        if (ended >> i & 1)
            std::ranges::copy_if(CoveringModes[i].Covered, std::back_inserter(left),
                                 [](Param param) { return param != Param::None; });
    const bool lacksGate = At(Param::IEActive).IsCovered() && !CurrentInstrument().IEAvailable;
    const Text why = lacksGate ? Text::InstrumentLacksIeGate : Text::NotInSettingsFile;
    Send(m_ownerWindow, {MessageId::LeftByMode, int(why), left});
}

void CPulrec::WriteRecord(FileWriter& file, const WriteOptions& options) const {
    const auto write = WriteTo(file);
    const bool hasTemplate = TemplateMode && TemplateData;
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, ClassName, Version);
    file.Write(int32_t(MetricUnit));
    {
        const ObjectSizeFrame params(file);
        Remarks remarks{.HardwareType = HardwareTypeOfAScans(), .Surface = CurrentAScan().Surface};
        if (!(m_savedInModes & ~SavedBehindEcho))
            remarks.RestingGate = int(GateView.RestingGate);
        if (hasTemplate)
            remarks.HardwareTypeOfTemplate = TemplateData->HardwareType;
        if (DgsApplied)
            remarks.DgsChoice = m_dgsData->ChoiceText();
        const CPulrecParam viewed = ViewedGateFromPulse(*this);
        for (const CPulrecParam& own : m_params) {
            const auto other = std::ranges::find(options.Params, own.Id(), &CPulrecParam::Id);
            const CPulrecParam& param = own.Id() == viewed.Id()         ? viewed
                                        : other == options.Params.end() ? own
                                                                        : *other;
            if (options.Texts)
                param.WriteRecord(file, remarks.TextOf(param.Id()));
            else
                param.WriteValues(file);
        }
    }
    const bool atSearch = m_surface && !IsInterfaceEcho(*this, *m_surface);
    std::vector<DacPoint> points = PointsToStore();
    // A lock moves no curve in dB/mm; what it has done to the one behind it stays with the points.
    const bool lockRests = Curves.DACLock && HasDbmm();
    for (size_t i = 1; lockRests && i < points.size() && i <= Curves.RecordedPoints.size(); ++i)
        points[i].SampleLevel =
            RoundToInt(points[i].SampleLevel * std::pow(10.0, Curves.DACLockOffsetGain / 20));
    file.Write(CurrentAScan().SurfaceMissing  ? WithoutSurface
               : atSearch                     ? SurfaceAtSearch
               : Freeze == FreezeMode::Frozen ? WhileFrozen
                                              : WhileLive);
    file.Write(int32_t(DgsApplied));
    file.Write(int32_t(options.IncludeDgs));
    if (options.IncludeDgs)
        m_dgsData->WriteRecord(file);
    ChannelFields::CurveOffsets(*this, write);
    for (DacPoint& point : points) {
        point.Time = float(TimeOf(point));
        WriteDacPoint(file, point);
    }
    ChannelFields::GainZoneSwitches(*this, write);
    WriteAScan(file, *this);
    ChannelFields::LogSignal(*this, write);
    file.Write(TraceLogic::IsKnown(RecordedAScanLogic) ? RecordedAScanLogic : LogicOfAScans());
    ChannelFields::SpectrumScale(*this, write);
    ChannelFields::ViewOf(ViewedGate::A, *this, write);
    if (GateView.ShowsA())
        ChannelFields::DisplayBeforeGateView(*this, write);
    file.Write(int32_t(hasTemplate));
    if (hasTemplate)
        TemplateData->WriteEntries(file);
    if (DgsApplied) {
        const QByteArray hive = m_beforeDgs ? MakeDgsHive(*m_beforeDgs) : PreDgsHive;
        file.Write(int32_t(hive.size()));
        file.WriteBytes(hive);
    }
    WriteGPSBlock(file, Gps);
    file.Write(int32_t(options.CameraFrames != nullptr));
    if (options.CameraFrames)
        WriteCameraFrameBlock(file, options.CameraFrames);
    file.Write(int32_t(GetTOFAccuracy()));
    file.Write(int32_t(StandardLevelOn));
    file.Write(StandardLevel);
    const auto writeLock = [&]<class T>(const T& value, const char* name, const T& standard) {
        write(lockRests ? T() : value, name, standard);
    };
    ChannelFields::DacLock(*this, writeLock);
    file.Write(int32_t(PrfEnabled));
    if (options.MotorPositions)
        for (const double position :
             {Recorded ? MotorZ : CurrentInstrument().MotorZ, MotorX, MotorY})
            file.Write(position);
    file.Write(Curves.DacThreshold);
    ChannelFields::ViewOf(ViewedGate::B, *this, write);
    if (HasEchoOffset(*this))
        ChannelFields::GateViewBehindEcho(*this, write);
    if (GateView.ShowsB())
        ChannelFields::DisplayBeforeGateView(*this, write);
}

ResultCode CPulrec::ReadFresh(FileReader& file, CPulrec& fresh,
                              CameraFrameSet* cameraFrames) const {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, ClassName, version) != HeaderResult::Ok)
        return ResultCode::Damaged;
    const auto unit = LengthUnit(file.Read<int32_t>());
    if (unit != LengthUnit::Millimetres && unit != LengthUnit::Inches)
        return ResultCode::Damaged;
    if (unit != MetricUnit)
        return InInches() ? ResultCode::FileIsMetric : ResultCode::FileIsImperial;

    fresh.CopyFrom(*this);
    fresh.m_savedInModes = 0; // of the file before
    fresh.GateView = {};
    const auto read = ReadFrom(file);
    const Remarks remarks = ReadParams(file, version, fresh);
    if (!Recorded) // else there is no A-scan of it
        fresh.GateView.RestingGate = ViewedGate(remarks.RestingGate.value_or(0));
    const auto state = file.Read<int16_t>();
    const bool withoutSurface = state == WithoutSurface || state == WithoutSurfaceYet;
    const float delay = fresh.GetParamFloat(Param::ProbeDelay);
    fresh.m_surface = state == SurfaceAtSearch || IsInterfaceEcho(fresh, delay)
                          ? std::optional(delay)
                          : std::nullopt;
    fresh.DgsApplied = file.Read<int32_t>();
    if (file.Read<int32_t>())
        fresh.m_dgsData->ReadRecord(file);
    else if (fresh.DgsApplied)
        fresh.m_dgsData->SelectByText(remarks.DgsChoice);
    ChannelFields::CurveOffsets(fresh, read);
    ReadDacPoints(file, fresh);
    if (state == WithoutSurfaceYet)
        fresh.Curves.Anchor = {.Surface = fresh.GetParamFloat(Param::ProbeDelay),
                               .MadeWithoutGate = false};
    ChannelFields::GainZoneSwitches(fresh, read);
    ReadAScan(file, version, fresh);
    fresh.CurrentAScan().Surface = remarks.Surface;
    fresh.UpdateFftLimits(); // now its samples are known
    fresh.CurrentAScan().SurfaceMissing = withoutSurface;
    if (withoutSurface) // then it begins where the search does
        fresh.CurrentAScan().IETime = fresh.GetParamFloat(Param::IEStart);
    ChannelFields::LogSignal(fresh, read);
    file.Read(fresh.RecordedAScanLogic);
    ChannelFields::SpectrumScale(fresh, read);
    ChannelFields::ViewOf(ViewedGate::A, fresh, read);
    if (fresh.GateView.ShowsA())
        ChannelFields::DisplayBeforeGateView(fresh, read);
    fresh.TemplateMode = file.Read<int32_t>() != 0;
    if (fresh.TemplateMode) {
        // Curves of a newer program are left out.
        fresh.TemplateData = std::make_unique<CTemplateData>(fresh);
        fresh.TemplateData->ReadEntries(file);
        fresh.TemplateData->HardwareType =
            remarks.HardwareTypeOfTemplate ? remarks.HardwareTypeOfTemplate : remarks.HardwareType;
    }
    fresh.PreDgsHive.clear();
    if (fresh.DgsApplied) {
        const auto hive = file.Take(file.Read<int32_t>());
        fresh.PreDgsHive =
            QByteArray(reinterpret_cast<const char*>(hive.data()), qsizetype(hive.size()));
    }
    fresh.Gps.reset();
    CameraFrameSet frames;
    if (version >= 2) {
        fresh.Gps = ReadGPSBlock(file);
        if (file.Read<int32_t>())
            ReadCameraFrameBlock(file, cameraFrames ? &frames : nullptr);
    }
    fresh.ExtraTOFAccuracy = version >= 3 ? file.Read<int32_t>() : 0;
    fresh.PrfEnabled = true;
    ReadLastFields(file, fresh);
    fresh.m_savedInModes = ModesThatCover(fresh) & (remarks.RestingGate ? SavedBehindEcho : ~0);
    if (cameraFrames)
        *cameraFrames = std::move(frames);
    return version > Version ? ResultCode::NewerVersion : ResultCode::Ok;
}

void CPulrec::TakeOver(CPulrec& fresh, bool applyFreeze) {
    DropGateView();
    if (!Recorded && !applyFreeze) // where they were saved is not where they are used
        fresh.Gps = Gps;
    CopyFrom(fresh);
    FftMarkers = fresh.FftMarkers;
    RecordedAScanLogic = fresh.RecordedAScanLogic;
    FrozenAScanLogic = -1;
    RecordedHardwareType = fresh.RecordedHardwareType;
    if (Recorded)
        SetRecordedLogic(fresh.RecordedAScanLogic);
    // In template mode without curves of the record the template that is open brings its own.
    const bool bringsCurves = fresh.TemplateData != nullptr;
    if (bringsCurves || !TemplateMode)
        TemplateData = std::move(fresh.TemplateData);
    if (bringsCurves)
        TemplateData->Channel = this;

    m_beforeDgs.reset();
    PreDgsHive = fresh.PreDgsHive;
    if (DgsApplied && !Recorded) { // which doesn't end it, and keeps the hive as it is
        m_beforeDgs = ReadDgsHive(std::exchange(PreDgsHive, {}), *this);
        m_dgsData->SaveToRegistry(ContextName);
    }

    MotorPositionsInRecord = fresh.MotorPositionsInRecord;
    if (MotorPositionsInRecord) {
        MotorX = fresh.MotorX;
        MotorY = fresh.MotorY;
        MotorZ = fresh.MotorZ;
        if (!Recorded)
            CurrentInstrument().MotorZ = MotorZ;
        Send(m_ownerWindow, {MessageId::MotorPositionsRead});
    }
    ApplyLoadedRecord(applyFreeze);
}

ResultCode CPulrec::ReadRecord(FileReader& file, const ReadOptions& options) {
    CPulrec fresh;
    const ResultCode result = ReadFresh(file, fresh, options.CameraFrames);
    if (IsRead(result))
        TakeOver(fresh, options.ApplyFreeze);
    return result;
}

/// The gate of a recording may have been moved since. One that fills the display lies where the
/// A-scan was taken.
static void ViewWhatWasRecorded(CPulrec& channel) {
    const GateViewState& view = channel.GateView;
    if (channel.Recorded || !view.ShowsGate())
        return;
    const auto [start, width] = view.ShowsA() ? std::pair(Param::aStart, Param::aWidth)
                                              : std::pair(Param::bStart, Param::bWidth);
    constexpr float Rounding = 0.001F;
    const DisplayWindow shown = channel.GetPieceWindow();
    const auto from = float(shown.PathOfTime(shown.Delay));
    if (std::abs(channel.GetParamFloat(start) - from) > Rounding)
        channel.At(start).ForceValue(from);
    const float least = channel.At(Param::Range).Min(); // of a view, however short its gate is
    if (std::abs(std::max(channel.GetParamFloat(width), least) - shown.Range) > Rounding)
        channel.At(width).ForceValue(float(shown.Range));
}

void CPulrec::ApplyLoadedRecord(bool applyFreeze) {
    const int32_t savedInModes = std::exchange(m_savedInModes, 0);
    const bool behindEcho = FollowsInterfaceEcho();
    const bool freezes = applyFreeze && !TemplateMode;
    if (freezes)
        ViewWhatWasRecorded(*this);
    else
        RestInterfaceGate(*this);
    Settle();
    if (freezes)
        SetFreezeMode(FreezeMode::Frozen);
    NoteSurface();
    if (Curves.DACLock && GetDacMode() == DacMode::Recording)
        Curves.DACLockOffsetGain = Curves.DACLockOriginalGain - GetParamFloat(Param::Gain);
    if (!Recorded)
        SetInstrumentFlag4118(Spectrum.FFTLogNormalize);
    if (GetParamInt(Param::Filter) == 1 && !Recorded) {
        SendLowCut();
        SendHighCut();
    }
    if (!Recorded)
        m_savedInModes = savedInModes & ModesThatCover(*this);
    if (behindEcho && At(Param::IEActive).IsCovered()) // this instrument has no such gate
        m_savedInModes |= SavedBehindEcho;
    CarrySetUpThrough();
    if (!DgsAllowed && GetDacMode() == DacMode::Dgs)
        LeaveDgsMode();
    TellInstrumentLimits(*this);
}

ResultCode CPulrec::LoadSettingsFile(const QString& path, CameraFrameSet* cameraFrames) {
    const ResultCode result = GuardFileOperation([&] {
        FileReader file(FileReader::LoadBytes(path));
        CPulrec fresh;
        fresh.MotorPositionsInRecord = NameTellsMotorPositions(path).value_or(false);
        const ResultCode read = ReadFresh(file, fresh, cameraFrames);
        if (IsRead(read)) {
            SetTemplateMode(false);
            TakeOver(fresh, true);
        }
        return read;
    });
    const bool noFile = result == ResultCode::FileMissing || result == ResultCode::SystemError;
    return noFile ? ResultCode::Damaged : result;
}

ResultCode CPulrec::SaveSettingsFile(const QString& path, const WriteOptions& options,
                                     const FileSaver& save) const {
    WriteOptions fileOptions = options;
    fileOptions.MotorPositions = NameTellsMotorPositions(path).value_or(options.MotorPositions);
    FileWriter file;
    WriteRecord(file, fileOptions);
    return save(file, path);
}

ResultCode CPulrec::OpenTemplate(const QString& path) {
    // In place before it is read: who hears of the template mode looks for its curves.
    auto before = std::exchange(TemplateData, std::make_unique<CTemplateData>(*this));
    const ResultCode result = TemplateData->LoadFile(path);
    if (result != ResultCode::Ok) {
        TemplateData = std::move(before);
        return result;
    }
    Settle();
    return result;
}
