#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/volume/view_3d_dialog.h"

#include <dlfcn.h>
#include <link.h>

static void PickOnPlan(Operator& inspector, std::initializer_list<CScanPlace> places) {
    inspector.WaitUntil("No pick has begun",
                        [] { return TheOnly<CCTLT_CScan>().MouseMode() != CScanMouseMode::Off; });
    for (const CScanPlace place : places) {
        QPointF part;
        Operator::Ask([&] {
            const CCTLT_CScan& plan = TheOnly<CCTLT_CScan>();
            const QPointF point = plan.Geometry().PositionOf(place);
            part = {point.x() / plan.width(), point.y() / plan.height()};
        });
        inspector.ClickAt(Operator::Widget("CCTLT_CScan"), part);
    }
}

/// In the colours of depths its flanks are the only yellow, and it lies to the right as on the
/// plan.
static bool ShowsThePocket() {
    const QImage picture = TheOnly<CCTL_3DViewer>().CreateSnapshot();
    int left = 0, right = 0;
    for (int y = 2; y < picture.height() - 2; y += 2) {
        for (int x = 2; x < picture.width() - 2; x += 2) {
            const QColor color = picture.pixelColor(x, y);
            if (color.green() > 200 && color.blue() < 80 && color.red() > 100)
                ++(x < picture.width() / 2 ? left : right);
        }
    }
    return right > 100 && right > 10 * left;
}

/// Unloaded, Mesa's driver leaves its globals behind: leaks for which the sanitizer has no name.
static void KeepLibrariesLoaded() {
    std::vector<std::string> names;
    dl_iterate_phdr(
        [](dl_phdr_info* library, size_t, void* list) {
            static_cast<decltype(names)*>(list)->emplace_back(library->dlpi_name);
            return 0;
        },
        &names);
    for (const std::string& name : names)
        dlopen(name.c_str(), RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}

void MeasurePocket(Operator& inspector) {
    inspector.DoubleClick(Operator::Row("Tank 12 - shell plate 4, patch A.lxyc"));
    inspector.Choose({LangText(Text::View), LangText(Text::Mapping), LangText(Text::Distance)});
    inspector.Choose({LangText(Text::MeasurementItem), LangText(Text::LProjectionLength)});
    PickOnPlan(inspector, {{44, 32}, {88, 32}});
    inspector.Choose({LangText(Text::Mark), LangText(Text::On)});
    PickOnPlan(inspector, {{66, 32}});
    inspector.Picture("C-scan");

    inspector.Choose({LangText(Text::View3D), LangText(Text::Full)});
    inspector.WaitFor(Operator::Widget("CCTL_3DViewer"));
    inspector.WaitUntil("The 3D view does not show the pocket", ShowsThePocket);
    KeepLibrariesLoaded();
    for (const int id : {CDLG_3DView::TurnLeft, CDLG_3DView::TurnUp})
        inspector.Click(Operator::Control("CDLG_3DView", id));
    inspector.Picture("the pocket in 3D");
    inspector.Click(Operator::Control("CDLG_3DView", IDOK));

    inspector.Choose({LangText(Text::File), LangText(Text::Print), LangText(Text::FullReport)});
    PrintAs(inspector, "C-scan report.pdf");
    inspector.Choose({LangText(Text::File), LangText(Text::Back)});
    Discard(inspector);
}
