#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "foundation/round.h"
#include "foundation/zip.h"
#include "model/channel/channel_fields.h"
#include "views/tofd/tofd_file.h"
#include "views/tofd/tofd_layout.h"

#include <algorithm>

namespace {

using Since = TofdLayout::Since;

void RequireOfTofd(bool condition, const char* damage) {
    if (!condition)
        throw FormatSizeManagerException(damage);
}

// ---- The lines

/// The content of an archive, unpacked in large pieces however small those that are asked for.
class ArchiveStream {
public:
    ArchiveStream(const FileSection& archive, const JobContext& context)
        : m_zip(archive), m_member(m_zip.OpenFirst()), m_context(context) {}

    void Read(std::span<std::byte> bytes) {
        while (!bytes.empty()) {
            RequireOfTofd(!m_rest.empty() || Refill(), "An archive that is shorter than its lines");
            const size_t count = std::min(bytes.size(), m_rest.size());
            std::copy_n(m_rest.begin(), count, bytes.begin());
            bytes = bytes.subspan(count);
            m_rest = m_rest.subspan(count);
        }
    }
    template <PlainValue T>
    T Read() {
        T value;
        Read(std::as_writable_bytes(std::span(&value, 1)));
        return value;
    }
    /// After `lines` lines of `samples` values of this size. Some spare bytes mean nothing, but
    /// what could be one more line, or one more value of each, says that the lines were cut
    /// wrongly. The checksum comes last.
    void Finish(size_t lines, size_t samples, size_t valueSize) {
        const size_t wrong = valueSize * std::min(std::max<size_t>(lines, 1), samples);
        size_t spare = m_rest.size();
        while (Refill())
            spare += m_rest.size();
        RequireOfTofd(spare < wrong, "An archive that is longer than its lines");
    }

private:
    bool Refill() {
        m_context.ThrowIfStopped();
        m_rest = std::span(m_buffer).first(m_member.Read(m_buffer));
        return !m_rest.empty();
    }

    ZipArchive m_zip;
    ZipMember m_member;
    const JobContext& m_context;
    std::vector<std::byte> m_buffer = std::vector<std::byte>(256 << 10);
    std::span<const std::byte> m_rest;
};

/// Both traces, then the times of both if there are any: an archive for each.
using LineArchives = std::vector<FileSection>;

std::span<std::byte> ArrayOfLine(const WritableTraces& line, size_t archive) {
    return archive < 2 ? std::as_writable_bytes(archive == 0 ? line.First : line.Second)
                       : std::as_writable_bytes(archive == 2 ? line.FirstTimes : line.SecondTimes);
}

LineArchives TakeLineArchives(FileReader& file, int version) {
    LineArchives archives{TakeFramed(file), TakeFramed(file)};
    if (version < Since::Times)
        return archives;
    FileReader first(TakeFramed(file));
    const FileSection second = TakeFramed(file);
    if (first.Read<int32_t>() != 0)
        archives.insert(archives.end(), {first.TakeSection(first.BytesLeft()), second});
    return archives;
}

void ReadLines(const LineArchives& archives, std::span<const int32_t> filled, TofdData& data,
               JobContext& context) {
    std::vector<int> columns;
    for (size_t i = 0; i < filled.size(); ++i)
        if (filled[i])
            columns.push_back(int(i));
    constexpr int64_t BestPacking = 1032; // of the deflate method
    for (const FileSection& archive : archives)
        RequireOfTofd(archive.Size() * BestPacking >= std::ssize(columns) * 2 * data.SampleCount(),
                      "An archive that cannot hold its lines");

    ParallelFor(columns.size(), [&](size_t i) { data.WritableLine(columns[i]); });
    ParallelFor(archives.size(), [&](size_t archive) {
        JobContext part(context, 1.0 / double(archives.size()));
        if (columns.empty() && archives[archive].Size() == 0)
            return;
        ArchiveStream stream(archives[archive], part);
        for (size_t i = 0; i < columns.size(); ++i) {
            stream.Read(ArrayOfLine(data.WritableLine(columns[i]), archive));
            if (i % 64 == 0)
                part.SetProgress(double(i) / double(columns.size()));
        }
        stream.Finish(columns.size(), size_t(data.SampleCount()),
                      archive < 2 ? sizeof(int16_t) : sizeof(int32_t));
    });
}

/// Older archives say themselves which lines are filled.
void ReadMarkedLines(const LineArchives& archives, int version, TofdData& data,
                     JobContext& context) {
    constexpr int16_t EmptyMark = -1; // in place of the first sample
    const int columns = data.GetAScanCount();
    for (size_t archive = 0; archive < archives.size(); ++archive) {
        JobContext part(context, 1.0 / double(archives.size()));
        ArchiveStream stream(archives[archive], part);
        const auto trace = [&](int column) {
            const WritableTraces line = data.WritableLine(column);
            return archive == 0 ? line.First : line.Second;
        };
        size_t filled = 0;
        for (int column = 0; column < columns; ++column) {
            if (version >= Since::FlagsInTraces) {
                if (stream.Read<int32_t>() != 0) {
                    stream.Read(std::as_writable_bytes(trace(column)));
                    ++filled;
                }
            } else if (const auto first = stream.Read<int16_t>(); first != EmptyMark) {
                trace(column)[0] = first;
                stream.Read(std::as_writable_bytes(trace(column).subspan(1)));
                ++filled;
            }
            part.SetProgress(double(column) / columns);
        }
        stream.Finish(filled, size_t(data.SampleCount()), sizeof(int16_t));
    }
}

// ---- The set-up

/// What stands before the lines, whose number comes last.
struct StoredSetup {
    QString ScanName, EncoderName;
    bool Imperial = false;
    float Length = 0, Separation = 0;
    std::optional<float> Spacing;
    TofdPalette Palette = {};
    int16_t Averaging = 0, AScanLogic = 0, ScanTime = 0, StartDelay = 0;
    std::array<float, CurveWidth> TcgTable{};
    TofdData::Layout Lines;
};

float ReadSeparation(FileReader& file) {
    const auto separation = file.Read<float>();
    RequireOfTofd(separation >= 0 && separation == Bounded(separation), "An impossible separation");
    return separation;
}

/// The oldest files are all as wide as a new scan, but divide inches otherwise.
int ColumnsOfOldestFile(float length, bool imperial) {
    constexpr int Width = TofdData::MapWidth;
    if (imperial && length > 200 && length <= 275)
        return RoundToInt(double(length) / 22 * Width);
    return TofdData::ColumnsOfMap(int(length), imperial);
}

StoredSetup ReadSetup(FileReader& file, int version) {
    StoredSetup setup;
    setup.ScanName = ReadCountedString(file);
    const auto unit = file.Read<int16_t>();
    setup.Imperial = unit == 1;
    file.Skip(2); // the palette, which comes again
    setup.Length = version >= Since::FloatLength ? file.Read<float>() : file.Read<int16_t>();
    RequireOfTofd((unit == 0 || unit == 1) && setup.Length > 0 &&
                      setup.Length == Bounded(setup.Length),
                  "A scan of impossible length");
    setup.Separation = ReadSeparation(file);
    file.Skip(8);
    file.Read(setup.Lines.Samples);
    file.Skip(8);
    setup.Palette = ToTofdPalette(file.Read<int16_t>());
    file.Read(setup.Averaging);
    file.Skip(8);
    file.Read(setup.AScanLogic);
    for (float& factor : setup.TcgTable) {
        file.Read(factor);
        factor = std::isnan(factor) ? 1 : Bounded(factor);
    }
    file.Skip(4);
    const float spacing = version >= Since::Spacing ? file.Read<float>() : 1;
    if (version >= Since::Direction) {
        setup.Lines.Flipped = file.Read<int32_t>() != 0;
        if (file.Read<int32_t>() != 0) {
            RequireOfTofd(spacing > 0 && spacing == Bounded(spacing), "A-scans without a distance");
            setup.Spacing = spacing;
        }
    }
    file.Read(setup.ScanTime);
    if (setup.ScanTime == 0)
        setup.EncoderName = ReadCountedString(file);
    else
        file.Read(setup.StartDelay);
    setup.Lines.Columns = version >= Since::ColumnCount
                              ? file.Read<int32_t>()
                              : ColumnsOfOldestFile(setup.Length, setup.Imperial);
    RequireOfTofd(setup.Lines.Columns > 0 && setup.Lines.Columns <= TofdData::MaxColumns &&
                      setup.Lines.Samples > 0 && setup.Lines.Samples <= TofdData::MaxSamples,
                  "A scan of impossible size");
    return setup;
}

std::unique_ptr<TofdData> MakeScanOf(const StoredSetup& setup) {
    auto data = std::make_unique<TofdData>(setup.Lines);
    data->ScanName = setup.ScanName;
    data->InspectionName = setup.EncoderName;
    data->Imperial = setup.Imperial;
    data->ScanLength = setup.Length;
    data->ProbeSeparation = setup.Separation;
    data->Spacing = setup.Spacing;
    data->Averaging = setup.Averaging;
    data->AScanLogic = ToTraceLogic(setup.AScanLogic);
    data->ScanTime = setup.ScanTime;
    data->StartDelay = setup.StartDelay;
    data->TcgTable = setup.TcgTable;
    return data;
}

// ---- What the operator had done

void ReadMeasurements(FileReader& file, TofdData& data) {
    const int count = file.Read<int16_t>();
    for (int i = 0; i < TofdData::MaxMeasurements; ++i) {
        const bool isHeight = file.Read<int16_t>() != TofdLayout::LengthKind;
        file.Skip(2);
        MeasurementItem item;
        for (const auto& [column, end] :
             {std::pair(&item.Column1, &item.Sample1), {&item.Column2, &item.Sample2}}) {
            file.Read(*column);
            *end = file.Read<int32_t>();
        }
        file.Skip(4 * sizeof(int32_t)); // the label, which every view places anew
        if (isHeight && item.Sample1 > item.Sample2)
            std::swap(item.Sample1, item.Sample2);
        if (i < count && isHeight == item.IsHeight())
            data.Measurements.push_back(item);
    }
}

/// Its samples are still rows.
TofdWindow ReadWindowRows(FileReader& file) {
    TofdWindow window;
    for (int* field :
         {&window.Left, &window.FirstSample, &window.Right, &window.LastSample, &window.Reference})
        file.Read(*field);
    return window;
}

void ReadViewState(FileReader& file, int version, TofdData& data, CPulrec& recorded,
                   TofdData::Processing& done) {
    const ObjectSizeFrame frame(file);
    const auto flag = [&file] { return file.Read<int32_t>() != 0; };
    if (!flag())
        return;
    ReadMeasurements(file, data);
    file.Read(data.InSight.rx());
    file.Read(data.View.CursorColumn);
    done.Linearized = flag();
    done.SaftOn = flag();
    done.LateralWaveRemoved = flag();
    const bool straightened = flag();
    ReadWindowRows(file); // that of the removal is a copy of the next
    TofdWindow window = ReadWindowRows(file);
    data.ProbeSeparation = ReadSeparation(file);
    file.Skip(4); // the lateral wave follows from the settings; the count of measurements again
    done.ZoomLevel = file.Read<int16_t>();
    data.InSight.setY(file.Read<int16_t>());
    file.Skip(sizeof(float)); // the time of that row
    data.View.FollowCursor = flag();
    data.View.CalibrationPicked = flag();

    const int rows = data.RowsAtZoom(done.ZoomLevel);
    if (straightened && window.FirstSample >= 0 && window.LastSample < rows) {
        for (int* row : {&window.FirstSample, &window.LastSample})
            *row = Respace(*row, rows, data.SampleCount());
        done.Straightened = window;
    }
    if (version < Since::RecordedSettings)
        return;
    recorded.ReadRecord(file, {.ApplyFreeze = false}); // else the same as the base settings
    recorded.LeaveFreeze();
    if (version >= Since::StandardLevelFlag && version < Since::StandardLevelInRecord)
        data.BaseSettings().EnableStandardLevel(flag());
    constexpr int64_t EndsSize = 2 * sizeof(double);
    if (version < TofdLayout::Version ||
        file.BytesLeft() < std::ssize(data.Measurements) * EndsSize)
        return;
    for (size_t i = 0; i < data.Measurements.size(); ++i) {
        const auto first = file.Read<double>();
        done.ExactEnds.emplace_back(first, file.Read<double>());
    }
    if (file.BytesLeft() < int64_t(sizeof(int32_t) + sizeof(float)))
        return;
    CPulrec& settings = data.BaseSettings();
    data.View.ZeroLineColumn = file.Read<int32_t>();
    settings.At(Param::ProbeDelay).ForceValue(file.Read<float>());
    settings.UpdateGates(CPulrec::AllGates);
    settings.RebuildDacTable();
}

TofdOpened ReadTofd(FileReader& file, JobContext& context, const TofdDisplay& display) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, TofdLayout::ClassName, version) != HeaderResult::Ok || version < 0)
        return {ResultCode::Damaged, nullptr};
    auto own = std::make_unique<CPulrec>();
    CameraFrameSet frames;
    own->Recorded = true;
    ResultCode result = own->ReadRecord(file, {.CameraFrames = &frames});
    if (!IsRead(result))
        return {result, nullptr};
    own->LeaveFreeze();
    own->ApplyParamChanges();

    StoredSetup setup = ReadSetup(file, version);
    const bool hasFlags = version >= Since::FlagsBeforeTraces;
    const auto filled = file.ReadVector<int32_t>(hasFlags ? setup.Lines.Columns : 0);
    const LineArchives archives = TakeLineArchives(file, version);
    setup.Lines.Times = archives.size() > 2;
    auto data = MakeScanOf(setup);
    // The file begins with the base settings. Where there is a state, it has the recorded ones.
    CPulrec& recorded = *own;
    data->SetRecordedSettings(std::move(own));
    data->Frames = std::move(frames);

    TofdData::Processing done{.Display = {setup.Palette, display.Logic, display.Contrast}};
    if (version >= Since::ViewState)
        ReadViewState(file, version, *data, recorded, done);
    RequireOfTofd(data->Geometry().TimeRange() > 0, "A scan that took no time");
    if (version >= Since::Display) {
        done.Display.Contrast = ToTofdContrast(file.Read<int16_t>());
        done.Display.Logic = ToTofdLogic(file.Read<int16_t>());
    }
    const int shots = data->GetAScanCount();
    if (version >= Since::CameraImages)
        data->Pictures = version >= Since::NamedCameraImages ? ReadCameraImages(file, shots)
                                                             : ReadLegacyCameraImages(file, shots);
    if (version >= Since::RecordedSettings)
        data->MapSettingsChanged = file.Read<int32_t>() != 0;
    if (version >= Since::Segments)
        KeepResult(result, data->LoadSegments(file));
    data->SetLogic(data->AScanLogic); // the records may have that of a later day

    if (hasFlags)
        ReadLines(archives, filled, *data, context);
    else
        ReadMarkedLines(archives, version, *data, context);
    data->LeaveOutMissingSurfaces();
    data->ApplyViewState(done);
    return {version > TofdLayout::Version ? ResultCode::NewerVersion : result, std::move(data)};
}

} // namespace

TofdOpened OpenTofd(const QString& path, JobContext& context, const TofdDisplay& display) {
    return OpenScanFile(path, context,
                        [&](FileReader& file) { return ReadTofd(file, context, display); });
}
