#include "app/file_types.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "ui/product_caption.h"

static constexpr FileType Types[] = {
    {"ltfd", Text::TofdInspection, true, ScreenId::TofdPP, ScreenCode::TofdPP, ScanStage::TofdPP},
    {"lbsi", Text::BScanInspection, true, ScreenId::BScanPP, ScreenCode::BScanPP,
     ScanStage::BScanPP},
    {"prms", Text::PulserReceiverSettingsFile, true, ScreenId::Channel, ScreenCode::SettingsFile,
     ScanStage::SettingsFile},
    {"lmai", Text::MultiAScanInspection, true, ScreenId::MultiAScanPP, ScreenCode::MultiAScanFile,
     ScanStage::MultiAScanPP},
    {"lxyc", Text::XyCScan, false, ScreenId::CScanXYPP, ScreenCode::XYPP, ScanStage::None,
     CScanKind::XY},
    {"lfmc", Text::FloorMapCScan, false, ScreenId::CScanFloorMapPP, ScreenCode::FloorMapPP,
     ScanStage::None, CScanKind::FloorMap},
    {"mxyc", Text::MotorizedXyCScan, false, ScreenId::CScanXYPP, ScreenCode::MotorXYPP,
     ScanStage::None, CScanKind::MotorXY},
    {"prmm", Text::PulserReceiverSettingsFile, true, ScreenId::Channel, ScreenCode::SettingsFile,
     ScanStage::SettingsFile},
    {"prmt", Text::PulserReceiverTemplate, true, ScreenId::Channel, ScreenCode::SettingsFile,
     ScanStage::SettingsFile},
    {"lbdf",
     Text::BScanDefectList,
     true,
     ScreenId::BScanPP,
     ScreenCode::BScanPP,
     ScanStage::BScanPP,
     {},
     true},
    {"lmlt", Text::MultiAScanInspection, true, ScreenId::MultiAScan, ScreenCode::MultiAScan,
     ScanStage::MultiAScan},
    {"lfdb", Text::FdbScanInspection, true, ScreenId::FDBScanPP, ScreenCode::FDBScanPP,
     ScanStage::FDBScanPP},
    {"lfft", Text::FftStripView, true, ScreenId::FFTStripPP, ScreenCode::FFTStripPP,
     ScanStage::FFTStripPP},
    {"lmss", Text::MultiChannelStripInspection, false, ScreenId::MultiStripPP,
     ScreenCode::MultiStripPP, ScanStage::None},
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
