#include "views/cscan/cscan_file_pixels.h"

#include "views/cscan/cscan_data.h"

CScanFilePixels::CScanFilePixels(const CScanData& data) : m_data(data) {
    const CScanGrid& grid = data.Grid();
    if (data.Kind() == CScanKind::MotorXY) {
        Length = grid.LengthAxis(514).Fine();
        Width = grid.WidthAxis(data.HasSections() ? 309 : 462).Fine();
    } else {
        Length = data.IsFloorMap() ? grid.LengthAxis(530) : grid.LengthAxis(530).Fine();
        Width = grid.WidthAxis(data.HasSections() ? 315 : 470);
    }
}

QPoint CScanFilePixels::PixelOf(CScanPlace place) const {
    const auto along = [](const CScanAxis& axis, double millimetres) {
        const int cell = axis.CellAt(millimetres), pixel = axis.PixelAt(millimetres);
        const CScanAxis::Range shown = axis.CellsOf(pixel);
        return cell >= shown.First && cell < shown.End ? pixel
                                                       : axis.PixelAt(axis.MiddleOfCell(cell));
    };
    return {along(Length, place.Length), along(Width, place.Width)};
}

CScanPlace CScanFilePixels::PlaceOf(QPoint pixel) const {
    const CScanCell cell =
        m_data.Volume().StrongestOf(Length.CellsOf(pixel.x()), Width.CellsOf(pixel.y()));
    const auto along = [](const CScanAxis& axis, int at, int shown) {
        const double middle = axis.ToMillimetres(at + 0.5);
        return axis.CellAt(middle) == shown ? middle : axis.MiddleOfCell(shown);
    };
    return {along(Length, pixel.x(), cell.Row), along(Width, pixel.y(), cell.Column)};
}
