#include "views/tofd/screen/display_dialog.h"

#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/preferences.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGroupBox>
#include <QRadioButton>

namespace tofd_display {
using enum CTFDDisplay::ControlIds;
enum { LogicGroup = 1533, ContrastGroup = 1534 };
constexpr ControlLayout Controls[] = {
    {.Id = LogicGroup, .Factory = Make<QGroupBox>},
    {.Id = ContrastGroup, .Factory = Make<QGroupBox>},
    {.Id = Positive, .Factory = Make<QRadioButton>, .TextId = Text::PositivePhase},
    {.Id = Negative, .Factory = Make<QRadioButton>, .TextId = Text::NegativePhase},
    {.Id = Natural, .Factory = Make<QRadioButton>, .TextId = Text::Natural},
    {.Id = Soft, .Factory = Make<QRadioButton>, .TextId = Text::Soft},
    {.Id = Sharp, .Factory = Make<QRadioButton>, .TextId = Text::Sharp},
    {.Id = Rectified, .Factory = Make<QCheckBox>, .TextId = Text::Rectified},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
constexpr DialogLayout Layout = {.Controls = Controls, .CaptionId = Text::TofdDisplayButton};

struct Group {
    int Id;
    Text Title;
    int First, Last;
};
constexpr Group Groups[] = {{LogicGroup, Text::Logic, Positive, Negative},
                            {ContrastGroup, Text::Contrast, Natural, Sharp}};

const QString LogicValue = QStringLiteral("TOFDLogic");
const QString ContrastValue = QStringLiteral("TOFDHardness");
const QString RectifiedValue = QStringLiteral("TOFDRectified");

CRegistry KeyBelow(const QString& path) {
    return CRegistry(path + QStringLiteral("\\TOFDDisplay"));
}
} // namespace tofd_display

CTFDDisplay::CTFDDisplay(const Options& options, QWidget* parent)
    : CDialogNC(tofd_display::Layout, parent), m_registryPath(options.RegistryPath),
      m_choice(options.Preset ? *options.Preset : LoadSettings(m_registryPath)) {
    LayoutControls(options.ShowRectified);
    const int logic = m_choice.Logic == TofdLogic::Positive ? Positive : Negative;
    for (const int id : {logic, Natural + int(m_choice.Contrast)})
        Control<QRadioButton>(id).setChecked(true);
    Control<QCheckBox>(Rectified).setChecked(m_choice.Rectified);
}

void CTFDDisplay::LayoutControls(bool showRectified) {
    constexpr int Margin = 10, Column = 125, Row = 28, Title = 26;
    constexpr QSize Button(100, 40);
    constexpr int GroupHeight = Title + 3 * Row + 6;
    int x = Margin;
    for (const tofd_display::Group& group : tofd_display::Groups) {
        SetText(group.Id, LangText(group.Title) + u':');
        PlaceControl(group.Id, {x, Margin, Column, GroupHeight});
        auto* oneOf = new QButtonGroup(this);
        for (int id = group.First; id <= group.Last; ++id) {
            PlaceControl(id, {x + Margin, Margin + Title + (id - group.First) * Row,
                              Column - 2 * Margin, Row});
            oneOf->addButton(&Control<QRadioButton>(id));
        }
        x += Column + Margin;
    }
    PlaceControl(Rectified, {x, Margin + Title, Column, Row});
    FindControl(Rectified)->setVisible(showRectified);
    for (const ControlLayout& control : tofd_display::Controls)
        FindControl(control.Id)->setFont(UiFont(10));

    const int width = showRectified ? x + Column + Margin : x, top = GroupHeight + 3 * Margin;
    ResizeClient({width, top + Button.height() + Margin});
    SetResizable(false);
    PlaceControl(IDOK, {{(width - Margin) / 2 - Button.width(), top}, Button});
    PlaceControl(IDCANCEL, {{(width + Margin) / 2, top}, Button});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 11);
}

void CTFDDisplay::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}

void CTFDDisplay::OnCommand(int id) {
    if (id == Positive || id == Negative)
        m_choice.Logic = id == Positive ? TofdLogic::Positive : TofdLogic::Negative;
    else if (id >= Natural && id <= Sharp)
        m_choice.Contrast = TofdContrast(id - Natural);
    else if (id == Rectified)
        m_choice.Rectified = Control<QCheckBox>(Rectified).isChecked();
    else
        CDialogNC::OnCommand(id);
}

void CTFDDisplay::OnOK() {
    SaveSettings();
    CDialogNC::OnOK();
}

// --- The settings store

QString CTFDDisplay::TofdKey() {
    return GetAppPreferences().RegistryPath + QStringLiteral("TOFD");
}

TofdDisplay CTFDDisplay::LoadSettings(const QString& registryPath) {
    using namespace tofd_display;
    if (registryPath.isEmpty())
        return {};
    const auto read = [key = KeyBelow(registryPath)](const QString& name) {
        int32_t value = 0;
        key.ReadInt(name, value);
        return value;
    };
    return {.Logic = ToTofdLogic(read(LogicValue)),
            .Contrast = ToTofdContrast(read(ContrastValue)),
            .Rectified = read(RectifiedValue) != 0};
}

void CTFDDisplay::SaveSettings() const {
    using namespace tofd_display;
    if (m_registryPath.isEmpty())
        return;
    CRegistry key = KeyBelow(m_registryPath);
    key.Create();
    key.WriteInt(LogicValue, int(m_choice.Logic));
    key.WriteInt(ContrastValue, int(m_choice.Contrast));
    key.WriteInt(RectifiedValue, m_choice.Rectified);
}
