#include "app/file_types.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "ui/product_caption.h"

// The order is that of the type numbers, which other tables count on.
static constexpr FileType Types[] = {
    {"ltfd", 737_text, true, ScreenId::TofdPP, ScreenCode::TofdPP, ScanKind::TofdPP},
    {"labi", 736_text, true, ScreenId::AbiPP, ScreenCode::AbiPP, ScanKind::AbiPP},
    {"lfmp", 738_text, true, ScreenId::FieldSweepPP, ScreenCode::FieldSweepPP,
     ScanKind::FieldSweepPP},
    {"lbsi", 735_text, true, ScreenId::BScanPP, ScreenCode::BScanPP, ScanKind::BScanPP},
    {"lhrb", 739_text, true, ScreenId::HRBScanPP, ScreenCode::HRBScanPP, ScanKind::HRBScanPP},
    {"prms", 733_text, true, ScreenId::Channel, ScreenCode::SettingsFile, ScanKind::SettingsFile},
    {"lmai", 740_text, true, ScreenId::MultiAScanPP, ScreenCode::MultiAScanFile,
     ScanKind::MultiAScanPP},
    {"lxyc", 546_text, false, ScreenId::CScanXYPP, ScreenCode::XYPP, ScanKind::None, CScanKind::XY},
    {"lfmc", 547_text, false, ScreenId::CScanFloorMapPP, ScreenCode::FloorMapPP, ScanKind::None,
     CScanKind::FloorMap},
    {"mxyc", 646_text, false, ScreenId::CScanXYPP, ScreenCode::MotorXYPP, ScanKind::None,
     CScanKind::MotorXY},
    {"prmm", 733_text, true, ScreenId::Channel, ScreenCode::SettingsFile, ScanKind::SettingsFile},
    {"lbdf", 741_text, true, ScreenId::BScanPP, ScreenCode::BScanPP, ScanKind::BScanPP, {}, true},
    {"ladf", 742_text, true, ScreenId::AbiPP, ScreenCode::AbiPP, ScanKind::AbiPP, {}, true},
    {"lfdf",
     760_text,
     true,
     ScreenId::FieldSweepPP,
     ScreenCode::FieldSweepPP,
     ScanKind::FieldSweepPP,
     {},
     true},
    {"lhdf",
     761_text,
     true,
     ScreenId::HRBScanPP,
     ScreenCode::HRBScanPP,
     ScanKind::HRBScanPP,
     {},
     true},
    {"lmlt", 740_text, true, ScreenId::MultiAScan, ScreenCode::MultiAScan, ScanKind::MultiAScan},
    {"lfdb", 833_text, true, ScreenId::FDBScanPP, ScreenCode::FDBScanPP, ScanKind::FDBScanPP},
    {"lfft", 837_text, true, ScreenId::FFTStripPP, ScreenCode::FFTStripPP, ScanKind::FFTStripPP},
    {"lmss", 609_text, false, ScreenId::MultiStripPP, ScreenCode::MultiStripPP, ScanKind::None},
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

QString FileType::Description() const {
    QString text = LangText(TextId);
    text.replace(u'?', u'\u03B2'); // an older language file cannot spell the beta
    return ProductName ? MakeProductCaption(text) : text;
}
