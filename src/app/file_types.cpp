#include "app/file_types.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"

// The order is that of the type numbers, which other tables count on.
static constexpr FileType Types[] = {
    {"ltfd", 737_text, true, ScreenId::TofdPP, 19, 13},
    {"labi", 736_text, true, ScreenId::AbiPP, 16, 12},
    {"lfmp", 738_text, true, ScreenId::FieldSweepPP, 22, 14},
    {"lbsi", 735_text, true, ScreenId::BScanPP, 13, 11},
    {"lhrb", 739_text, true, ScreenId::HRBScanPP, 25, 15},
    {"prms", 733_text, true, ScreenId::Channel, 30, 0},
    {"lmai", 740_text, true, ScreenId::MultiAScanPP, 64, 23},
    {"lxyc", 546_text, false, ScreenId::CScanXYPP, 90, -1, 1},
    {"lfmc", 547_text, false, ScreenId::CScanFloorMapPP, 91, -1, 2},
    {"mxyc", 646_text, false, ScreenId::CScanXYPP, 204, -1, 3},
    {"prmm", 733_text, true, ScreenId::Channel, 30, 0},
    {"lbdf", 741_text, true, ScreenId::BScanPP, 13, 11, 0, true},
    {"ladf", 742_text, true, ScreenId::AbiPP, 16, 12, 0, true},
    {"lfdf", 760_text, true, ScreenId::FieldSweepPP, 22, 14, 0, true},
    {"lhdf", 761_text, true, ScreenId::HRBScanPP, 25, 15, 0, true},
    {"lmlt", 740_text, true, ScreenId::MultiAScan, 32, 22},
    {"lfdb", 833_text, true, ScreenId::FDBScanPP, 68, 26},
    {"lfft", 837_text, true, ScreenId::FFTStripPP, 70, 27},
    {"lmss", 609_text, false, ScreenId::MultiStripPP, 307, -1},
};

std::span<const FileType> FileTypes() {
    return Types;
}

const FileType* FindFileType(const QString& path) {
    const QString extension = GetFileExtension(path);
    for (const FileType& type : Types)
        if (extension.compare(QLatin1String(type.Extension), Qt::CaseInsensitive) == 0)
            return &type;
    return nullptr;
}

QString MakeProductCaption(const QString& text) {
    return QLatin1String("KAVORN Pelvista ") + text;
}

QString FileType::Description() const {
    QString text = LangText(TextId);
    text.replace(u'?', u'\u03B2'); // an older language file cannot spell the beta
    return ProductName ? MakeProductCaption(text) : text;
}
