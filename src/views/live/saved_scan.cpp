#include "views/live/saved_scan.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/zip.h"

/// Empty for a file without samples, or none.
static std::vector<uint32_t> SamplesIn(const QString& path) {
    std::vector<uint32_t> samples;
    GuardFileOperation([&] {
        samples = ChecksumsOfStreams(FileSection::Open(path));
        return ResultCode::Ok;
    });
    return samples;
}

SavedScan::SavedScan(const QString& path)
    : m_file(path, FileState::Content::ReadLater), m_samples(SamplesIn(path)) {}

QString SavedScan::SaveQuestion() const {
    const bool isLost =
        m_file.IsGone() && (m_samples.empty() || SamplesIn(m_file.Path()) != m_samples);
    return isLost ? LangText(Text::SaveGoneFileQuestion).arg(GetFileNameFromPath(m_file.Path()))
                  : QString();
}
