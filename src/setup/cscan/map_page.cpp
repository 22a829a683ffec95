#include "setup/cscan/map_page.h"

#include "foundation/text.h"

CMapPage::~CMapPage() {
    SaveAmplitudeMapChoice(m_scan, IsChecked(Amplitude));
}

void CMapPage::AddMapGroups(const QRect& first, InspectionTechnique technique, bool normalize) {
    const QRect line(first.x() + 10, first.y() + 26, first.width() - 15, 24);
    const int next = first.width() + 5;
    AddGroup(1193, Text::InspectionTechnique, first);
    AddChoices({{PulseEcho, Text::PulseEcho}, {Attenuation, Text::Attenuation}}, line,
               technique != InspectionTechnique::PulseEcho);
    AddGroup(1473, Text::Mapping, first.translated(next, 0));
    AddChoices({{Amplitude, Text::AmplitudeValue}, {Distance, Text::Distance}},
               line.translated(next, 0), !LoadAmplitudeMapChoice(m_scan));
    AddNormalizeCheck(NormalizeToDAC, line.translated(next, 56), normalize, false);
}

InspectionTechnique CMapPage::ChosenTechnique() const {
    return IsChecked(PulseEcho) ? InspectionTechnique::PulseEcho : InspectionTechnique::Attenuation;
}
