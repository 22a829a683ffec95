#include "ascan/float_ascan.h"

#include "ui/zoom.h"

static constexpr DialogLayout FloatLayout = {.Size = {316, 183}};

DLG_FloatAScan::DLG_FloatAScan(QWidget* parent) : CBaseDialog(FloatLayout, parent) {
    constexpr int AScanId = 1187;
    AddControl(&AScan, AScanId);
    Create();
}

void DLG_FloatAScan::OnInitDialog() {
    if (!parentWidget())
        return;
    const QRect parent = parentWidget()->window()->frameGeometry();
    const QSize quarter(parent.width() / 4, parent.height() / 4);
    MoveWindow(
        {parent.right() + 1 - quarter.width(), parent.top(), quarter.width(), quarter.height()});
}

void DLG_FloatAScan::OnSize(const QSize& size) {
    PlaceZoomed(AScan, {QPoint(), size});
}
