#include "tools/palette_file.h"

#include "foundation/persistence.h"

static const QString PaletteFileTag = QStringLiteral("CDLG_CustomColor");

template <class Representation, class Visit>
static void VisitPaletteFile(Representation& r, Visit visit) {
    const auto each = [&visit](auto&... values) { (visit(values), ...); };
    each(r.ColorPaletteNum, r.MinDB, r.MaxDB, r.NumOfColors, r.OriginColor, r.Interval, r.MinDBDAC,
         r.MaxDBDAC, r.NumOfColorsDAC, r.OriginColorDAC, r.IntervalDAC);
}

ResultCode SavePaletteFile(const QString& path, const CColorRepresentation& colors,
                           const FileSaver& save) {
    FileWriter file;
    {
        const ObjectSizeFrame frame(file);
        WriteVersionHeader(file, PaletteFileTag, 1);
        VisitPaletteFile(colors, [&file](auto value) { file.Write(value); });
    }
    return save(file, path);
}

ResultCode LoadPaletteFile(const QString& path, CColorRepresentation& colors) {
    return GuardFileOperation([&] {
        FileReader file(FileSection::Open(path));
        const ObjectSizeFrame frame(file);
        int16_t version = 0;
        if (ReadVersionHeader(file, PaletteFileTag, version) != HeaderResult::Ok)
            return ResultCode::Damaged;
        CColorRepresentation stored, checked;
        VisitPaletteFile(stored, [&file](auto& value) { file.Read(value); });
        checked.CopyFrom(stored);
        if (checked.MinDB >= checked.MaxDB || checked.MinDBDAC >= checked.MaxDBDAC)
            return ResultCode::Damaged;
        colors = checked;
        return ResultCode::Ok;
    });
}
