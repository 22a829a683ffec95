#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "views/scan/defects/line_scan_defects.h"

void ListDefects(Operator& inspector) {
    using Dialog = CDLG_LineScanDefects;
    const auto button = [](int id) { return Operator::Control("CDLG_LineScanDefects", id); };
    inspector.Choose({LangText(Text::View), LangText(Text::DefectsItem)});
    inspector.WaitFor(Operator::Text(LangText(Text::EnterThicknessLimit)));
    inspector.Key("Left"); // a step before the back wall
    inspector.Picture("thickness limit");
    inspector.Click(Operator::Text(LangText(Text::Next)));

    inspector.WaitFor(Operator::Row("4"));
    inspector.Click(Operator::Row("4"), 3); // the thinnest
    inspector.Choose({LangText(Text::RejectDefect)});
    inspector.WaitFor(Operator::Text(LangText(Text::DefectEdit) + " - 4"));
    inspector.Picture("defects");

    inspector.Click(button(Dialog::SaveButton));
    SaveAs(inspector, "defects.lbdf");
    inspector.Click(button(Dialog::PrintButton));
    PrintAs(inspector, "defect report.pdf");
    inspector.Click(button(Dialog::CloseButton));
}
