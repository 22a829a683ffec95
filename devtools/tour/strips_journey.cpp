#include "devtools/tour/journeys.h"
#include "foundation/language.h"

void EvaluateStrips(Operator& inspector) {
    inspector.DoubleClick(Operator::Row("Tank 12 - shell plate 4, two probes.lmss"));
    inspector.WaitFor(Operator::Widget("StripChart"));
    inspector.Choose({LangText(Text::DefectsHeading), LangText(Text::AutoDetect)});
    inspector.MoveTo(Operator::Widget("CCTL_AScanStrip"), {0.6, 0.5});
    inspector.Picture("strips");
    inspector.Choose({LangText(Text::File), LangText(Text::Print)});
    PrintAs(inspector, "strip report.pdf");
    inspector.Choose({LangText(Text::File), LangText(Text::ExitItem)}); // a search is no work
}
