#include "views/bscan/bscan_defect_list.h"

#include "foundation/text.h"
#include "views/bscan/bscan_file.h"

DefectListKind BScanDefectListKind() {
    return {
        .Extension = QStringLiteral("lbdf"),
        .Description = Text::BScanDefectList,
        .Table = DefectTableKind::Thickness,
        .WriteScan =
            [](FileWriter& file, const LineScanData& scan, JobContext& context) {
                return WriteInspection(file, dynamic_cast<const BScanData&>(scan), context);
            },
        .ReadScan =
            [](FileReader& file, JobContext& context) {
                BScanOpened opened = ReadInspection(file, context);
                return DefectList{opened.Code, std::move(opened.Data)};
            },
    };
}
