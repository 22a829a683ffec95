#include "views/cscan/control/end_view.h"

#include "foundation/language.h"
#include "report/white_sheet.h"
#include "ui/theme.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/control/cscan_painter.h"
#include "views/cscan/cscan_pictures.h"

CCTL_EndView::CCTL_EndView(CCTLT_CScan& plan, QWidget* parent) : QWidget(parent), m_plan(plan) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    connect(&plan, &CCTLT_CScan::AboutToSuspend, this, [this] { m_kept = grab(); });
    connect(&plan, &CCTLT_CScan::Refreshed, this, [this] {
        if (m_plan.Data())
            m_kept = {};
        update();
    });
}

static QRect EndImageBeside(const CScanGeometry& g, int width) {
    return {g.Grown(24), g.Plan.top(), std::max(width - g.Grown(52), 1), g.Plan.height()};
}

QRect CCTL_EndView::ImageRect() const {
    return m_plan.Data() ? EndImageBeside(m_plan.Geometry(), width()) : QRect();
}

static void DrawEndCursors(QPainter& painter, const CScanData& scan, const CScanGeometry& g,
                           const QRect& image) {
    const CScanView& view = scan.View;
    const auto drawDepth = [&](double depth) {
        const double x =
            image.right() + 1 - (depth - g.DepthStart) * image.width() / g.Depth.Extent;
        if (const auto pixel = LinePixel(x, image.left(), image.width()))
            painter.drawLine(*pixel, image.top(), *pixel, image.bottom());
    };
    for (const bool edges : {true, false})
        for (const int which : {0, 1}) {
            painter.setPen(edges ? MeasureEdge() : MeasurePen(which));
            const CScanMeasureItem& width = view.Cursor(CScanMeasure::Width, which);
            if (const auto y = LinePixel(g.YOf(width.Value), image.top(), image.height());
                y && width.On)
                painter.drawLine(image.left(), *y, image.right(), *y);
            if (const CScanMeasureItem& depth = view.Cursor(CScanMeasure::Depth, which); depth.On)
                drawDepth(depth.Value);
        }
    painter.setPen(ProfilePen());
    if (view.Section.Mode == CScanSectionState::Kind::Slice)
        drawDepth(scan.SliceDepth());
}

void CCTL_EndView::Draw(QPainter& painter, const CScanGeometry& g, const QRect& image,
                        const QColor& ink) const {
    const CScanData* scan = m_plan.Data();
    if (!scan->HasSections())
        return;
    const CScanGrid& grid = scan->Grid();
    DrawFramedPicture(painter, image,
                      SectionPicture(*scan, DepthProfile::Of::Columns, g.InDetail(g.Width),
                                     g.Scroll.y() * g.Detail, image.height() * g.Detail,
                                     grid.DepthAxis(image.width())));

    painter.setPen(ink);
    if (scan->Kind() != CScanKind::MotorXY) // that has its scale beside the plan
        DrawUpwards(painter, image.left() - 1, image, ExtentText(*scan, grid.WidthExtent),
                    ExtentText(*scan, 0), g.Zoom);
    painter.setFont(UiFont(7 * g.Zoom, QFont::Normal));
    const int line = g.Grown(13);
    const QRect below(image.left(), image.bottom() + 2, image.width(), line);
    painter.drawText(below, Qt::AlignLeft, ExtentText(*scan, grid.DepthEnd()));
    painter.drawText(below, Qt::AlignRight, ExtentText(*scan, grid.DepthStart));
    painter.setFont(UiFont(8 * g.Zoom));
    painter.drawText(QRect(image.left(), 1, image.width(), line),
                     Qt::AlignCenter | Qt::TextDontClip, LangText(Text::EndView));
    DrawEndCursors(painter, *scan, g, image);
}

void CCTL_EndView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor(ThemeBackground));
    if (m_plan.Data())
        Draw(painter, m_plan.Geometry(), ImageRect(), ThemeColor(ThemeScale));
    else
        painter.drawPixmap(0, 0, m_kept);
}

int CCTL_EndView::HeightFor(const CScanGeometry& plan) {
    return plan.Plan.bottom() + plan.Grown(17); // the depths
}

QImage CCTL_EndView::CreateSnapshotBitmap(const CScanGeometry& plan) const {
    constexpr int Width = 200;
    QImage image = WhiteSheet({Width, HeightFor(plan)}, plan.Detail);
    QPainter painter(&image);
    Draw(painter, plan, EndImageBeside(plan, Width), Qt::black);
    painter.end();
    return image;
}
