#include "foundation/compressor.h"
#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "views/scan/evaluation.h"
#include "views/tofd/tofd_file.h"
#include "views/tofd/tofd_layout.h"

#include <algorithm>

namespace {

void WriteReserved(FileWriter& file, int bytes) {
    file.WriteBytes(QByteArray(bytes, 0));
}

void WriteSetup(FileWriter& file, const TofdData& data) {
    WriteCountedString(file, data.ScanName);
    file.Write(int16_t(data.Imperial));
    file.Write(data.Display().Palette);
    file.Write(data.ScanLength);
    file.Write(data.ProbeSeparation);
    WriteReserved(file, 8);
    file.Write(int32_t(data.SampleCount()));
    WriteReserved(file, 8);
    file.Write(data.Display().Palette);
    file.Write(data.Averaging);
    WriteReserved(file, 8);
    file.Write(data.AScanLogic);
    file.Write(std::span(data.TcgTable));
    WriteReserved(file, 4);
    file.Write(data.Spacing.value_or(1));
    file.Write(int32_t(data.IsFlipped()));
    file.Write(int32_t(data.Spacing.has_value()));
    file.Write(data.ScanTime);
    if (data.ScanTime == 0)
        WriteCountedString(file, data.InspectionName);
    else
        file.Write(data.StartDelay);
    file.Write(int32_t(data.GetAScanCount()));
    for (int column = 0; column < data.GetAScanCount(); ++column)
        file.Write(int32_t(data.Traces(column).HasSamples()));
}

/// A copy of the filled lines, from left to right, so that the scan can be used while it is packed.
class FilledLines {
public:
    explicit FilledLines(const TofdData& data)
        : m_hasTimes(HasTimes(data)), m_lines({data.SampleCount(), m_hasTimes}) {
        std::vector<int> columns;
        for (int column = 0; column < data.GetAScanCount(); ++column)
            if (data.Traces(column).HasSamples())
                columns.push_back(column);
        m_lines.Grow(columns.size());
        ParallelFor(columns.size(), [&](size_t i) { m_lines.Set(i, data.Traces(columns[i])); });
    }

    void Write(FileWriter& file, JobContext& context) const {
        for (const auto trace : {&TraceRecord::First, &TraceRecord::Second}) {
            const ObjectSizeFrame frame(file);
            Pack(file, trace, context);
        }
        for (const auto times : {&TraceRecord::FirstTimes, &TraceRecord::SecondTimes}) {
            const ObjectSizeFrame frame(file);
            if (times == &TraceRecord::FirstTimes)
                file.Write(int32_t(m_hasTimes));
            if (m_hasTimes)
                Pack(file, times, context);
        }
    }

private:
    static bool HasTimes(const TofdData& data) {
        if (data.OwnSettings().GetTOFAccuracy() == 0)
            return false;
        for (int column = 0; column < data.GetAScanCount(); ++column)
            if (data.Traces(column).HasTimes())
                return true;
        return false;
    }

    /// An array that a line lacks is written as zeros.
    template <class T>
    void Pack(FileWriter& file, std::span<T> TraceRecord::*array, JobContext& context) const {
        JobContext part(context, m_hasTimes ? 0.25 : 0.5);
        const size_t length = size_t(m_lines.SampleCount()) * sizeof(T);
        DataStructureCompressor({.Count = m_lines.Count(), .Length = length}, part)
            .Pack(file, [&](size_t i, FileWriter& chunk) {
                if (const std::span<T> values = m_lines[i].*array; !values.empty())
                    chunk.Write(values);
                else
                    WriteReserved(chunk, int(length));
            });
    }

    bool m_hasTimes;
    TraceStore m_lines;
};

void WriteMeasurements(FileWriter& file, const TofdData& data, size_t count) {
    file.Write(int16_t(count));
    for (size_t i = 0; i < TofdData::MaxMeasurements; ++i) {
        const MeasurementItem item =
            i < count ? data.Measurements[i] : MeasurementItem{-1, 0, -1, 0};
        const auto end = [&](int column, double sample) {
            return i < count ? data.EndForFile(column, sample) : -1;
        };
        file.Write(item.IsHeight() ? int16_t(std::min(item.Column1, INT16_MAX))
                                   : TofdLayout::LengthKind);
        WriteReserved(file, 2);
        const QRect& box = item.Label;
        for (const int32_t field : {item.Column1, end(item.Column1, item.Sample1), item.Column2,
                                    end(item.Column2, item.Sample2), box.x(), box.y(),
                                    box.x() + box.width(), box.y() + box.height()})
            file.Write(field);
    }
}

void WriteWindow(FileWriter& file, const TofdData& data, bool inUse) {
    std::array<int32_t, 5> fields{0, 0, 0, 0, -1};
    if (const auto& window = data.StraightenWindow(); window && inUse)
        fields = {window->Left, data.SampleToRow(window->FirstSample), window->Right,
                  data.SampleToRow(window->LastSample), window->Reference};
    file.Write(std::span(fields));
}

/// A scan that was just recorded has none.
void WriteViewState(FileWriter& file, const TofdData& data) {
    const ObjectSizeFrame frame(file);
    file.Write(int32_t(data.IsRecorded()));
    if (!data.IsRecorded())
        return;
    const size_t count = std::min<size_t>(data.Measurements.size(), TofdData::MaxMeasurements);
    WriteMeasurements(file, data, count);
    file.Write(int32_t(data.InSight.x()));
    file.Write(int32_t(data.View.CursorColumn));
    for (const bool on :
         {data.IsLinearized(), data.IsSaftOn(), data.IsLateralWaveRemoved(), data.IsStraightened()})
        file.Write(int32_t(on));
    WriteWindow(file, data, data.IsLateralWaveRemoved());
    WriteWindow(file, data, data.IsStraightened());
    file.Write(data.ProbeSeparation);
    file.Write(int16_t(data.Geometry().LateralWaveSample().value_or(-1)));
    file.Write(int16_t(count));
    file.Write(int16_t(data.ZoomLevel()));
    file.Write(int16_t(data.InSight.y()));
    file.Write(float(data.RowToTime(data.InSight.y())));
    file.Write(int32_t(data.View.FollowCursor));
    file.Write(int32_t(data.View.CalibrationPicked));
    data.OwnSettings().WriteRecord(file, {.CameraFrames = &data.Frames});
    // The ends above are whole samples or rows. Readers that don't know what follows pass over it.
    for (size_t i = 0; i < count; ++i)
        for (const double end : {data.Measurements[i].Sample1, data.Measurements[i].Sample2})
            file.Write(end);
    if (data.View.CalibrationPicked) {
        file.Write(int32_t(data.View.ZeroLineColumn));
        file.Write(data.BaseSettings().GetParamFloat(Param::ProbeDelay));
    }
}

/// Other programs don't know of that column: they get the delay of the picture as it is shown.
std::vector<CPulrecParam> ParamsForOthers(const TofdData& data) {
    std::vector<CPulrecParam> params = data.SettingsAtStart;
    if (data.View.CalibrationPicked)
        params.emplace_back(data.BaseSettings().At(Param::ProbeDelay))
            .ForceValue(data.Geometry().ProbeDelay);
    return params;
}

/// A file that is written up to its lines, and copies of all that follows them.
class UnfinishedTofd {
public:
    explicit UnfinishedTofd(const TofdData& data) : m_lines(data), m_pictures(data.Pictures) {
        WriteVersionHeader(m_file, TofdLayout::ClassName, TofdLayout::Version);
        const std::vector<CPulrecParam> params = ParamsForOthers(data);
        data.BaseSettings().WriteRecord(m_file, {.CameraFrames = &data.Frames, .Params = params});
        WriteSetup(m_file, data);

        WriteViewState(m_afterLines, data);
        m_afterLines.Write(data.Display().Contrast);
        m_afterLines.Write(data.Display().Logic);

        m_afterPictures.Write(int32_t(data.MapSettingsChanged));
        data.SaveSegments(m_afterPictures);
    }

    ScanSaved Finish(const QString& path, JobContext& context) {
        return FinishScanFile(m_file, path, context, [&](FileWriter& file) {
            m_lines.Write(file, context);
            file.WritePart(m_afterLines);
            QStringList unreadable = WriteCameraImages(file, m_pictures);
            file.WritePart(m_afterPictures);
            m_frame.Detach();
            return unreadable;
        });
    }

private:
    FileWriter m_file, m_afterLines, m_afterPictures;
    ObjectSizeFrame m_frame{m_file};
    FilledLines m_lines;
    CameraImages m_pictures;
};

} // namespace

QByteArray EvaluationOf(const TofdData& data) {
    FileWriter file;
    const auto recorded = [&data](int column) {
        return int32_t(data.IsFlipped() ? data.GetAScanCount() - 1 - column : column);
    };
    for (const MeasurementItem& item : data.Measurements)
        for (const double end : {double(recorded(item.Column1)), item.Sample1,
                                 double(recorded(item.Column2)), item.Sample2})
            file.Write(end);
    for (const bool on :
         {data.IsLinearized(), data.IsSaftOn(), data.IsLateralWaveRemoved(), data.IsStraightened()})
        file.Write(int32_t(on));
    if (const auto& window = data.StraightenWindow()) {
        const auto [first, last] = std::minmax({recorded(window->Left), recorded(window->Right)});
        for (const int32_t end :
             {first, last, window->FirstSample, window->LastSample, recorded(window->Reference)})
            file.Write(end);
    }
    file.Write(data.ProbeSeparation);
    WriteSettings(file, data);
    return file.Bytes();
}

std::function<ScanSaved(JobContext&)> PrepareSave(const TofdData& data, const QString& path) {
    return [unfinished = std::make_shared<UnfinishedTofd>(data), path](JobContext& context) {
        return unfinished->Finish(path, context);
    };
}
