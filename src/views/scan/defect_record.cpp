#include "views/scan/defect_record.h"

#include "foundation/language.h"
#include "foundation/persistence.h"

#include <algorithm>

QString StatusText(DefectStatus status) {
    static constexpr Text Texts[] = {Text::Note, Text::Ignore, Text::RejectDefect};
    return LangText(Texts[int(status)]);
}

DefectStatus SeverestOf(DefectStatus a, DefectStatus b) {
    using enum DefectStatus;
    for (const DefectStatus status : {Reject, Note})
        if (a == status || b == status)
            return status;
    return Ignore;
}

bool DefectEntriesEqual(const CDefectRecord& a, const CDefectRecord& b) {
    constexpr float Tolerance = 0.0001F;
    return a.Id == b.Id && a.Status == b.Status && a.ChannelMask == b.ChannelMask &&
           std::abs(a.Start - b.Start) < Tolerance && std::abs(a.End - b.End) < Tolerance;
}

std::vector<float> PositionSteps(float finest, bool imperial) {
    const float largest = imperial ? 20 : 500;
    std::vector<float> steps = {std::max(finest, 1e-4F)};
    while (steps.back() < largest * 0.999F) // 20 in comes out as a little less
        steps.push_back(steps.back() * (steps.size() % 2 ? 10 : 5));
    return steps;
}

bool DefectEntriesEqual(const DefectMap& a, const DefectMap& b) {
    return std::ranges::equal(a, b, [](const auto& one, const auto& other) {
        return DefectEntriesEqual(one.second, other.second);
    });
}

QStringList FoundDefects::SettingsTexts() const {
    return Settings.value_or(QStringList(LangText(Text::SearchSettingsNotKnown)));
}

bool FoundDefects::Hold(const CDefectRecord& defect) const {
    return Defects && Defects->contains(defect.Id) &&
           DefectEntriesEqual(Defects->at(defect.Id), defect);
}

CDefectRecord* FindDefect(DefectMap* defects, int32_t id) {
    return defects && defects->contains(id) ? &defects->at(id) : nullptr;
}

int32_t NextDefectId(const DefectMap& defects) {
    return defects.empty() ? 1 : defects.rbegin()->first + 1;
}

CDefectRecord& AddDefect(DefectMap& defects, CDefectRecord record) {
    record.Id = NextDefectId(defects);
    return defects[record.Id] = record;
}

void WriteDefectRecord(FileWriter& file, const CDefectRecord& record) {
    file.Write(record.Id);
    file.Write(record.ChannelMask);
    file.Write(record.Start);
    file.Write(record.End);
    file.Write(record.Status);
}

CDefectRecord ReadDefectRecord(FileReader& file) {
    CDefectRecord record;
    file.Read(record.Id);
    file.Read(record.ChannelMask);
    file.Read(record.Start);
    file.Read(record.End);
    file.Read(record.Status);
    if (std::ranges::count(DefectStatuses, record.Status) == 0)
        throw FormatSizeManagerException("A defect of unknown status");
    return record;
}

void WriteDefects(FileWriter& file, const DefectMap& defects) {
    file.Write(int32_t(defects.size()));
    for (const auto& [id, record] : defects)
        WriteDefectRecord(file, record);
}

void ReadDefects(FileReader& file, DefectMap& defects) {
    constexpr int RecordSize = 20;
    const auto count = file.Read<int32_t>();
    file.CheckCount(count, RecordSize);
    for (int i = 0; i < count; ++i) {
        const CDefectRecord record = ReadDefectRecord(file);
        // The highest number would leave none for the next defect.
        if (record.Id < 0 || record.Id == INT32_MAX || !std::isfinite(record.Start) ||
            !std::isfinite(record.End))
            throw FormatSizeManagerException("A defect without a place");
        defects.emplace(record.Id, record);
    }
}

void SaveDefectMap(FileWriter& file, const DefectMap& defects) {
    const ObjectSizeFrame frame(file);
    WriteDefects(file, defects);
}

void LoadDefectMap(FileReader& file, DefectMap& defects) {
    const ObjectSizeFrame frame(file);
    ReadDefects(file, defects);
}
