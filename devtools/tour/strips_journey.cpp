#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "views/strips/screen/strip_panel.h"

void EvaluateStrips(Operator& inspector) {
    inspector.DoubleClick(Operator::Row("Tank 12 - shell plate 4, two probes.lmss"));
    inspector.WaitFor(Operator::Widget("StripChart"));
    inspector.Choose({LangText(Text::DefectsHeading), LangText(Text::AutoDetect)});
    inspector.Click(Operator::Text(LangText(Text::AlignMarkers)));
    const auto measure = [] { TheOnly<StripPanel>().MeasureButton.click(); };
    Operator::Ask(measure);
    for (const double part : {0.17, 0.32, 0.6}) // from flaw to flaw; then the pocket
        inspector.ClickAt(Operator::Widget("CCTL_AScanStrip"), {part, 0.5});
    inspector.Picture("strips");
    inspector.Choose({LangText(Text::File), LangText(Text::Print)});
    PrintAs(inspector, "strip report.pdf");
    Operator::Ask(measure); // takes it back: a search alone is no work
    inspector.Choose({LangText(Text::File), LangText(Text::ExitItem)});
}
