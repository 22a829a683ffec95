#include "app/file_types.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "ui/product_caption.h"

static constexpr FileType Types[] = {
    {"ltfd", Text::TofdInspection, true, ScreenId::TofdPP, ScreenCode::TofdPP, ScanKind::TofdPP},
    {"lbsi", Text::BScanInspection, true, ScreenId::BScanPP, ScreenCode::BScanPP,
     ScanKind::BScanPP},
    {"prms", Text::PulserReceiverSettingsFile, true, ScreenId::Channel, ScreenCode::SettingsFile,
     ScanKind::SettingsFile},
    {"lmai", Text::MultiAScanInspection, true, ScreenId::MultiAScanPP, ScreenCode::MultiAScanFile,
     ScanKind::MultiAScanPP},
    {"lxyc", Text::XyCScan, false, ScreenId::CScanXYPP, ScreenCode::XYPP, ScanKind::None,
     CScanKind::XY},
    {"lfmc", Text::FloorMapCScan, false, ScreenId::CScanFloorMapPP, ScreenCode::FloorMapPP,
     ScanKind::None, CScanKind::FloorMap},
    {"mxyc", Text::MotorizedXyCScan, false, ScreenId::CScanXYPP, ScreenCode::MotorXYPP,
     ScanKind::None, CScanKind::MotorXY},
    {"prmm", Text::PulserReceiverSettingsFile, true, ScreenId::Channel, ScreenCode::SettingsFile,
     ScanKind::SettingsFile},
    {"prmt", Text::PulserReceiverTemplate, true, ScreenId::Channel, ScreenCode::SettingsFile,
     ScanKind::SettingsFile},
    {"lbdf",
     Text::BScanDefectList,
     true,
     ScreenId::BScanPP,
     ScreenCode::BScanPP,
     ScanKind::BScanPP,
     {},
     true},
    {"lmlt", Text::MultiAScanInspection, true, ScreenId::MultiAScan, ScreenCode::MultiAScan,
     ScanKind::MultiAScan},
    {"lfdb", Text::FdbScanInspection, true, ScreenId::FDBScanPP, ScreenCode::FDBScanPP,
     ScanKind::FDBScanPP},
    {"lfft", Text::FftStripView, true, ScreenId::FFTStripPP, ScreenCode::FFTStripPP,
     ScanKind::FFTStripPP},
    {"lmss", Text::MultiChannelStripInspection, false, ScreenId::MultiStripPP,
     ScreenCode::MultiStripPP, ScanKind::None},
    // Instruments write these too. They are listed, so that nobody takes them for lost.
    {"labi", Text::AbiInspection, true},
    {"ladf", Text::AbiDefectList, true},
    {"lfmp", Text::FieldSweepInspection, true},
    {"lfdf", Text::FieldSweepDefectList, true},
    {"lhrb", Text::HrBScanInspection, true},
    {"lhdf", Text::HrBScanDefectList, true},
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
