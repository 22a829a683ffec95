#include "tools/palette_editor.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/round.h"
#include "platform/paths.h"
#include "tools/palette_file.h"
#include "ui/buttons.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/progress.h"
#include "ui/theme.h"

#include <QDir>
#include <QLabel>
#include <QSlider>

namespace palette_editor {
using enum CDLG_CustomColor::Id;
enum { ColorsLabel = 1132, OriginLabel = 1136, IntervalLabel = 1139, Fewest = 1143, Most = 1145 };
constexpr int FewestColors = 2, MostColors = 255;

struct Button {
    int Id;
    QRect Place;
    PictureId Icon;
    int Repeat = 0; ///< milliseconds; those that repeat are the steps
    Text Label = Text::NoText;
};
constexpr Button Buttons[] = {
    {RaiseUpper, {12, 170, 20, 20}, PictureId::ArrowUp, 50},
    {LowerUpper, {32, 170, 20, 20}, PictureId::ArrowDown, 50},
    {RaiseLower, {518, 170, 20, 20}, PictureId::ArrowUp, 50},
    {LowerLower, {538, 170, 20, 20}, PictureId::ArrowDown, 50},
    {FewerColors, {290, 205, 35, 35}, PictureId::ArrowDown, 100},
    {MoreColors, {530, 205, 35, 35}, PictureId::ArrowUp, 100},
    {OriginDown, {290, 241, 35, 35}, PictureId::ArrowDown, 100},
    {OriginUp, {530, 241, 35, 35}, PictureId::ArrowUp, 100},
    {IntervalDown, {290, 277, 35, 35}, PictureId::ArrowDown, 200},
    {IntervalUp, {530, 277, 35, 35}, PictureId::ArrowUp, 200},
    {IDCANCEL, {5, 330, 80, 40}, PictureId::Cancel, 0, Text::Cancel},
    {Default, {160, 330, 80, 40}, PictureId::Reset, 0, Text::Default},
    {Open, {245, 330, 80, 40}, PictureId::Open, 0, Text::Open},
    {Save, {330, 330, 80, 40}, PictureId::Save, 0, Text::Save},
    {IDOK, {485, 330, 80, 40}, PictureId::Accept, 0, Text::Apply},
};

/// How far the ends of an amplitude window go, and in which steps.
struct Window {
    float CColorRepresentation::*Lower, CColorRepresentation::*Upper;
    double Least, Most, Step;
};
using Colors = CColorRepresentation;
constexpr Window LinearWindow = {&Colors::MinDB, &Colors::MaxDB, Colors::LeastHeight,
                                 Colors::GreatestHeight, 0.01};
constexpr Window DacWindow = {&Colors::MinDBDAC, &Colors::MaxDBDAC, Colors::LeastOverDac,
                              Colors::GreatestOverDac, 0.2};

FileDialogOptions FileOptions(const QString& folder) {
    return {.Folder = folder,
            .Kinds = {{LangText(Text::ColorPaletteTitle), QStringLiteral("kcrt")}},
            .Prefix = QStringLiteral("CP"),
            .Title = LangText(Text::SelectFile)};
}
} // namespace palette_editor

CDLG_CustomColor::CDLG_CustomColor(CColorRepresentation& colors, const PaletteEditorInput& input,
                                   QWidget* parent)
    : CDialogNC({}, parent), m_target(colors), m_input(input),
      m_folder(QDir(Paths::ResultsRoot()).filePath(QStringLiteral("Color Palettes"))) {
    QDir().mkpath(m_folder);
    PlaceControls();
    CColorRepresentation first;
    first.CopyFrom(colors);
    if (input.Cap100) {
        first.MaxDB = 1;
        first.MinDB = std::min(first.MinDB, 0.99F);
    }
    Show(first);
    m_kept = first;
    for (const int id : {int(Open), int(Save), IDOK})
        EnableControl(id, first.ColorPaletteNum != PaletteBands);
    TakeKeys();
}

void CDLG_CustomColor::PlaceControls() {
    using namespace palette_editor;
    ResizeClient({570, 375});
    SetSizeLimits(size(), size());
    AddControl(new PaletteBar, Preview);
    FindControl(Preview)->move(5, 5);
    for (const Button& entry : Buttons) {
        auto* button = new CSmallButton(LangText(entry.Label));
        AddControl(button, entry.Id);
        button->setGeometry(entry.Place);
        button->SetIcon(PictureIcon(entry.Icon), 14, 14);
        button->SetAutoRepeat(entry.Repeat);
        if (entry.Label == Text::NoText)
            button->setAccessibleName(
                LangText(entry.Icon == PictureId::ArrowUp ? Text::StepUp : Text::StepDown));
    }
    const auto addLabel = [this](int id, const QRect& place, const QString& text = {}) {
        auto* label = new QLabel(text);
        AddControl(label, id);
        label->setGeometry(place);
        label->setAlignment(Qt::AlignCenter);
        label->setFont(UiFont(9));
        label->setFrameShape(text.isEmpty() ? QFrame::StyledPanel : QFrame::NoFrame);
    };
    for (int top = 205; const int id : {ColorsLabel, OriginLabel, IntervalLabel})
        addLabel(id, {326, std::exchange(top, top + 36), 203, 35});
    addLabel(Fewest, {5, 205, 20, 35}, QString::number(FewestColors));
    addLabel(Most, {252, 205, 34, 35}, QString::number(MostColors));

    auto* slider = new QSlider(Qt::Horizontal);
    AddControl(slider, Slider);
    slider->setGeometry(25, 205, 227, 35);
    slider->setRange(FewestColors, MostColors);
    connect(slider, &QSlider::valueChanged, this, [this](int count) {
        CColorRepresentation colors = m_edited;
        PaletteGradient gradient = GradientOf(colors, m_input.Mode);
        gradient.colors = count;
        SetGradient(colors, m_input.Mode, gradient);
        Show(colors);
    });
}

CColorRepresentation CDLG_CustomColor::Stepped(int id) const {
    using namespace palette_editor;
    CColorRepresentation colors = m_edited;
    const Window& window = m_input.Mode == ColorMode::Dac ? DacWindow : LinearWindow;
    float &lower = colors.*window.Lower, &upper = colors.*window.Upper;
    // Rounded, so that many steps arrive exactly at the end.
    const auto raise = [&window](float& limit, double most) {
        limit = std::max(limit, float(RoundToDecimals(std::min(limit + window.Step, most), 3)));
    };
    const auto reduce = [&window](float& limit, double least) {
        limit = std::min(limit, float(RoundToDecimals(std::max(limit - window.Step, least), 3)));
    };
    PaletteGradient gradient = GradientOf(colors, m_input.Mode);
    const int room = gradient.origin + gradient.interval < LevelNoData ? 1 : 0;
    switch (id) {
    case RaiseUpper:
        raise(upper, window.Most);
        break;
    case LowerUpper:
        reduce(upper, lower + window.Step);
        break;
    case RaiseLower:
        raise(lower, upper - window.Step);
        break;
    case LowerLower:
        reduce(lower, window.Least);
        break;
    case MoreColors:
        gradient.colors += gradient.colors < MostColors;
        break;
    case FewerColors:
        gradient.colors -= gradient.colors > FewestColors;
        break;
    case OriginUp:
        gradient.origin += room;
        break;
    case OriginDown:
        gradient.origin -= gradient.origin > 1;
        break;
    case IntervalUp:
        gradient.interval += room;
        break;
    case IntervalDown:
        gradient.interval -= gradient.interval > 1;
        break;
    default:
        break;
    }
    SetGradient(colors, m_input.Mode, gradient);
    return colors;
}

CColorRepresentation CDLG_CustomColor::Defaults() const {
    const CColorRepresentation defaults;
    CColorRepresentation colors = m_edited;
    SetGradient(colors, m_input.Mode, {});
    if (m_input.Mode == ColorMode::Dac) {
        colors.MinDBDAC = defaults.MinDBDAC;
        colors.MaxDBDAC = m_input.Cap100 ? 40 : defaults.MaxDBDAC;
    } else {
        colors.MinDB = defaults.MinDB;
        colors.MaxDB = m_input.Cap100 ? 1 : defaults.MaxDB;
    }
    return colors;
}

void CDLG_CustomColor::Show(const CColorRepresentation& colors, const QString& fileName) {
    using namespace palette_editor;
    m_edited = colors;
    const PaletteGradient gradient = GradientOf(colors, m_input.Mode);
    setWindowTitle(LangText(Text::ColorPalette) +
                   (fileName.isEmpty() ? QString() : QStringLiteral(" - ") + fileName));
    Control<PaletteBar>(Preview).Show({BuildPalette(colors.ColorPaletteNum, gradient), colors,
                                       m_input.Mode, m_input.Cap100, m_input.Distances});
    const auto showValue = [this](int id, Text label, int value) {
        SetText(id, LangText(label) + QStringLiteral(": %1").arg(value));
    };
    showValue(ColorsLabel, Text::NumberOfColors, gradient.colors);
    showValue(OriginLabel, Text::OriginColor, gradient.origin);
    showValue(IntervalLabel, Text::Interval, gradient.interval);
    auto& slider = Control<QSlider>(Slider);
    const QSignalBlocker quiet(slider);
    slider.setValue(gradient.colors);

    const bool editable = colors.ColorPaletteNum != PaletteBands;
    for (const int id : {Slider, Default})
        EnableControl(id, editable);
    for (const Button& button : Buttons) {
        if (button.Repeat != 0)
            EnableControl(button.Id, editable && Stepped(button.Id) != colors);
    }
}

void CDLG_CustomColor::OnCommand(int id) {
    if (id == IDOK || id == IDCANCEL)
        CDialogNC::OnCommand(id);
    else if (id == Open)
        OpenPalette();
    else if (id == Save)
        SavePalette();
    else if (id != Default)
        Show(Stepped(id));
    else if (m_edited == Defaults() || MayLoseChanges())
        Show(Defaults());
}

bool CDLG_CustomColor::MayLoseChanges() {
    return m_edited == m_kept || Agrees(this, Text::LoseSettingsQuestion);
}

void CDLG_CustomColor::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        return reject();
    constexpr std::pair<InstrumentKey, int> Keys[] = {
        {InstrumentKey::F11, Open}, {InstrumentKey::F12, Save}, {InstrumentKey::Enter, IDOK}};
    for (const auto& [pressed, id] : Keys) {
        if (pressed == key && FindControl(id)->isEnabled())
            OnCommand(id);
    }
}

void CDLG_CustomColor::OnOK() {
    m_target.CopyFrom(m_edited);
    if (!m_input.ViewKey.isEmpty())
        m_target.SaveToRegistry(m_input.ViewKey);
    CDialogNC::OnOK();
}

void CDLG_CustomColor::OpenPalette() {
    const auto path = ShowOpenFileDialog(this, palette_editor::FileOptions(m_folder));
    if (!path)
        return;
    m_folder = SplitFilePath(*path).folder;
    CColorRepresentation colors;
    const ResultCode result = LoadPaletteFile(*path, colors);
    if (result == ResultCode::Ok && MayLoseChanges()) {
        Show(colors, GetFileNameFromPath(*path));
        m_kept = colors;
    }
    TellFailure(this, LangText(Text::FileNotOpened), *path, result);
}

void CDLG_CustomColor::SavePalette() {
    const auto path = ShowSaveFileDialog(this, palette_editor::FileOptions(m_folder));
    if (!path)
        return;
    m_folder = SplitFilePath(*path).folder;
    const ResultCode result = SavePaletteFile(*path, m_edited, SaverOf(this));
    if (result == ResultCode::Ok)
        m_kept = m_edited;
    TellFailure(this, LangText(Text::FileNotSaved), *path, result);
}

// --- Which half

CDLG_ColorPaletteSelection::CDLG_ColorPaletteSelection(QWidget* parent)
    : CDialogNC({.Size = {200, 40}, .CaptionId = Text::PaletteSelection}, parent) {
    AddControl(new CSmallButton(QStringLiteral("Linear")), Linear);
    AddControl(new CSmallButton(LangText(Text::DbToDacPalette)), DbToDac);
    TakeKeys();
}

void CDLG_ColorPaletteSelection::OnSize(const QSize& size) {
    const QSize button((size.width() - 15) / 2, size.height() - 10);
    PlaceControl(Linear, {{5, 5}, button});
    PlaceControl(DbToDac, {{button.width() + 10, 5}, button});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(Linear), &Control<CSmallButton>(DbToDac)}, 11);
}

std::optional<ColorMode> AskColorMode(QWidget* parent) {
    switch (CDLG_ColorPaletteSelection(parent).DoModal()) {
    case CDLG_ColorPaletteSelection::Linear:
        return ColorMode::Strip;
    case CDLG_ColorPaletteSelection::DbToDac:
        return ColorMode::Dac;
    default:
        return std::nullopt;
    }
}
