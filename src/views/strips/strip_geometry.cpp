#include "views/strips/strip_geometry.h"

#include "foundation/round.h"

#include <algorithm>

void StripGeometry::Fit(int viewLength) {
    const int first = SlotAtContent(Scroll);
    ViewLength = std::max(viewLength, 1);
    Extent = std::max(Slots, ViewLength);
    Scroll = std::clamp(ContentOf(first), 0, MaxScroll());
}

StripGeometry StripGeometry::Piece(int from, int to) const {
    StripGeometry piece = *this;
    piece.Scroll = from;
    piece.ViewLength = to - from;
    return piece;
}

float StripGeometry::PositionOf(int slot) const {
    return float(double(Origin) + double(slot) * Step);
}

int StripGeometry::SlotOf(float position) const {
    const double far = 10.0 * Slots; // what a file has out there is out of sight all the same
    return RoundToInt(std::clamp((double(position) - Origin) / Step, -far, far));
}

int StripGeometry::ContentOf(int slot) const {
    const int64_t scaled = int64_t(slot) * Extent;
    return int(scaled / Slots + (scaled % Slots > 0)); // rounded up
}

int StripGeometry::SlotAtContent(int pixel) const {
    const int64_t scaled = int64_t(pixel) * Slots;
    return int(scaled / Extent - (scaled % Extent < 0)); // rounded down
}

ColumnRange StripGeometry::VisibleSlots() const {
    return {SlotAtContent(Scroll), SlotAtContent(Scroll + ViewLength - 1) + 1};
}

int StripGeometry::ContentToView(int pixel) const {
    return Flipped ? Scroll + ViewLength - 1 - pixel : pixel - Scroll;
}

int StripGeometry::ViewToContent(int pixel) const {
    return Flipped ? Scroll + ViewLength - 1 - pixel : pixel + Scroll;
}

int StripGeometry::SlotAtView(int pixel) const {
    return SlotAtContent(ViewToContent(std::clamp(pixel, 0, ViewLength - 1)));
}

int StripGeometry::EdgeOf(float position) const {
    return ContentToView(ContentOf(SlotOf(position))) + (Flipped ? 1 : 0);
}

int StripGeometry::MiddleOf(float position) const {
    const int slot = SlotOf(position);
    return ContentToView(ContentOf(slot) + (ContentOf(slot + 1) - ContentOf(slot) - 1) / 2);
}

QSize StripGeometry::ViewSize(int thickness) const {
    return Vertical ? QSize(thickness, ViewLength) : QSize(ViewLength, thickness);
}

QRect StripGeometry::LineAt(int pixel, int thickness) const {
    return Vertical ? QRect(0, pixel, thickness, 1) : QRect(pixel, 0, 1, thickness);
}
