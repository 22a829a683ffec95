#include "views/strips/screen/strip_edit_dialog.h"

#include "foundation/language.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QRadioButton>

namespace strip_edit {

using enum CDLG_StripEdit::ControlIds;

constexpr ControlLayout Controls[] = {
    {ViewGroup, Make<QGroupBox>, {}, Text::View},
    {SettingsGroup, Make<QGroupBox>, {}, Text::Settings},
    {TypeGroup, Make<QGroupBox>, {}, Text::Type},
    {SegmentGroup, Make<QGroupBox>, {}, Text::SegmentSettings},
    {HiddenBox, Make<QCheckBox>, {}, Text::Hidden},
    {LevelBox, Make<QCheckBox>, {}, Text::StandardLevelItem},
    {RestoreButton, Make<CSmallButton>, {}, Text::Restore},
    {ChangeButton, Make<CSmallButton>, {}, Text::Change},
    {MapChoice, Make<QRadioButton>, {}, Text::Map},
    {PeChoice, Make<QRadioButton>, {}, Text::Pe},
    {TofdChoice, Make<QRadioButton>, {}, Text::TofdScan},
    {SegmentChangeButton, Make<CSmallButton>, {}, Text::ChangeStripSegment},
    {SegmentDeleteButton, Make<CSmallButton>, {}, Text::DeleteStripSegment},
    {SegmentInstrumentButton, Make<CSmallButton>, {}, Text::StripSegmentInstrument},
    {ShowSegmentsBox, Make<QCheckBox>, {}, Text::ShowStripSegments},
    {IDOK, Make<CSmallButton>, {}, Text::Close},
    {InstrumentButton, Make<CSmallButton>, {}, Text::Instrument},
};

constexpr std::pair<int, StripType> Types[] = {
    {MapChoice, StripType::Map}, {PeChoice, StripType::Pe}, {TofdChoice, StripType::Tofd}};

constexpr std::pair<int, StripEditRecord::Result> Results[] = {
    {InstrumentButton, StripEditRecord::ShowInstrument},
    {ChangeButton, StripEditRecord::EditSettings},
    {SegmentChangeButton, StripEditRecord::AddSegment},
    {SegmentDeleteButton, StripEditRecord::DeleteSegment},
    {SegmentInstrumentButton, StripEditRecord::ShowSegmentInstrument},
};

constexpr int Margin = 5, Gap = 10, GroupHeight = 125, ButtonHeight = 40;
constexpr QSize Size = {540, 2 * (Margin + GroupHeight + Gap) + ButtonHeight};

} // namespace strip_edit

CDLG_StripEdit::CDLG_StripEdit(const StripEditRecord& record, const CPulrec& settings,
                               QWidget* parent)
    : CDialogNC({.Controls = strip_edit::Controls}, parent), m_settings(settings) {
    setWindowTitle(LangText(Text::EditChannel).arg(record.Channel));
    for (const ControlLayout& control : strip_edit::Controls)
        if (auto* button = qobject_cast<CSmallButton*>(FindControl(control.Id)))
            button->SetFontSize(10);
        else
            FindControl(control.Id)->setFont(UiFont(10));
    ResizeClient(strip_edit::Size);
    SetSizeLimits(size());
    SetRecord(record);
}

void CDLG_StripEdit::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}

void CDLG_StripEdit::OnSize(const QSize& size) {
    using namespace strip_edit;
    constexpr int Inset = 8, Title = 28, Line = 30;
    const int all = size.width() - 2 * Margin, third = (all - 2 * Gap) / 3;
    const auto placeGroup = [this](int group, QRect place, std::initializer_list<int> ids,
                                   int height, int spacing) {
        PlaceControl(group, place);
        for (int y = place.top() + Title; const int id : ids) {
            PlaceControl(id, {place.left() + Inset, y, place.width() - 2 * Inset, height});
            y += height + spacing;
        }
    };
    QRect place(Margin, Margin, third, GroupHeight);
    placeGroup(ViewGroup, place, {HiddenBox, LevelBox}, Line, 0);
    place.translate(third + Gap, 0);
    placeGroup(SettingsGroup, place, {RestoreButton, ChangeButton}, ButtonHeight, 5);
    place.translate(third + Gap, 0);
    placeGroup(TypeGroup, place, {MapChoice, PeChoice, TofdChoice}, Line, 0);

    place = {Margin, Margin + GroupHeight + Gap, all, GroupHeight};
    const int half = (all - 2 * Inset - Gap) / 2;
    PlaceControl(SegmentGroup, place);
    for (int i = 0; const int id : {SegmentChangeButton, SegmentInstrumentButton,
                                    SegmentDeleteButton, ShowSegmentsBox}) {
        PlaceControl(id, {Margin + Inset + i % 2 * (half + Gap),
                          place.top() + Title + i / 2 * (ButtonHeight + 5), half, ButtonHeight});
        ++i;
    }
    const QRect close(Margin, place.bottom() + 1 + Gap, 110, ButtonHeight);
    PlaceControl(IDOK, close);
    PlaceControl(InstrumentButton, close.translated(close.width() + Gap, 0));
}

void CDLG_StripEdit::SetRecord(const StripEditRecord& record) {
    m_record = record;
    ShowStates();
}

void CDLG_StripEdit::ShowStates() {
    const StripEditRecord& is = m_record;
    Control<QCheckBox>(HiddenBox).setChecked(is.Hidden);
    Control<QCheckBox>(LevelBox).setChecked(is.StandardLevel);
    Control<QCheckBox>(ShowSegmentsBox).setChecked(is.ShowSegments);
    for (const auto& [id, type] : strip_edit::Types)
        Control<QRadioButton>(id).setChecked(is.Type == type);

    const bool shown = !is.Hidden;
    const bool types = shown && is.TypeChangeAllowed;
    const bool segments = shown && is.SegmentsAllowed && !is.StandardLevel;
    const std::pair<int, bool> states[] = {
        {HiddenBox, is.HidingAllowed && !is.HideLocked},
        {LevelBox, shown && !is.StandardLevelLocked && m_settings.CanUseStandardLevel()},
        {RestoreButton, shown},
        {ChangeButton, shown},
        {InstrumentButton, shown},
        {TypeGroup, is.TypeChangeAllowed},
        {MapChoice, types},
        {PeChoice, types && m_settings.IsGateInRange(0)},
        {TofdChoice, types && m_settings.GetDisplayMode() == DisplayMode::RF},
        {SegmentGroup, is.SegmentsAllowed},
        {SegmentChangeButton, segments},
        {ShowSegmentsBox, segments},
        {SegmentDeleteButton, segments && is.ShowSegments},
        {SegmentInstrumentButton, segments && is.ShowSegments},
    };
    for (const auto& [id, enabled] : states)
        EnableControl(id, enabled);
}

void CDLG_StripEdit::OnCommand(int id) {
    for (const auto& [button, result] : strip_edit::Results)
        if (id == button)
            return EndDialog(result);
    for (const auto& [choice, type] : strip_edit::Types) {
        if (id == choice) {
            m_record.Type = type;
            return Apply(StripEditRecord::TypeChange);
        }
    }
    switch (id) {
    case HiddenBox:
        m_record.Hidden = Control<QCheckBox>(id).isChecked();
        return Apply(StripEditRecord::Visibility);
    case LevelBox:
        m_record.StandardLevel = Control<QCheckBox>(id).isChecked();
        return Apply(StripEditRecord::Level);
    case ShowSegmentsBox:
        m_record.ShowSegments = Control<QCheckBox>(id).isChecked();
        return Apply(StripEditRecord::SegmentMarks);
    case RestoreButton:
        return Apply(StripEditRecord::Restore);
    default:
        return CDialogNC::OnCommand(id);
    }
}

void CDLG_StripEdit::Apply(StripEditRecord::Change change) {
    m_record.Changed = change;
    emit Changed(StripEditRecord(m_record));
    if (change == StripEditRecord::Restore)
        m_record.StandardLevel = m_settings.HasStandardLevel();
    ShowStates();
}
