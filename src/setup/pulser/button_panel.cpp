#include "setup/pulser/button_panel.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "model/template_data.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/base_dialog.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>

/// What a button shows.
struct ButtonPanel::Face {
    QString Caption = {};
    PictureId Icon = {};
    QString Tip = {};
    QColor Swatch = {}; ///< in place of the icon
};

namespace {

struct ButtonPlace {
    PulserButton Id;
    QRect Place;
    int IconSize;
    double FontSize;
};

constexpr ButtonPlace InBottomRow(PulserButton id, int index) {
    return {id, PulserLayout::Cell(PulserLayout::BottomRow, index, 8), 32, 10};
}
constexpr ButtonPlace InToolRow(PulserButton id, int index, double fontSize = 11) {
    return {id, PulserLayout::Cell(PulserLayout::ToolRow, index, 14), 32, fontSize};
}
constexpr ButtonPlace OnDacPage(PulserButton id, int index) {
    return {id, PulserLayout::CurveButton(index), 12, 9};
}
constexpr ButtonPlace InOffsetRow(PulserButton id, int index) {
    return {id, PulserLayout::Cell(PulserLayout::OffsetRow, index, 6), 24, 9};
}
constexpr ButtonPlace InApiTools(PulserButton id, int index) {
    return {id, PulserLayout::Cell(PulserLayout::ApiTools.adjusted(0, 45, 0, 0), index, 4), 0, 10};
}
constexpr ButtonPlace InMotorRow(PulserButton id, int index) {
    return {id, PulserLayout::Cell(PulserLayout::MotorRow, index, 3), 0, 8};
}
constexpr ButtonPlace InDgsRow(PulserButton id, int index) {
    return {id, PulserLayout::Cell(PulserLayout::DgsRow, index, 3), 0, 12};
}

constexpr ButtonPlace ButtonPlaces[] = {
    OnDacPage(PulserButton::Curve1, 0),
    OnDacPage(PulserButton::Curve2, 1),
    OnDacPage(PulserButton::Curve3, 2),
    OnDacPage(PulserButton::DacLock, 3),

    InOffsetRow(PulserButton::OffsetUp, 0),
    InOffsetRow(PulserButton::Template1, 1),
    InOffsetRow(PulserButton::Template2, 2),
    InOffsetRow(PulserButton::Template3, 3),
    InOffsetRow(PulserButton::OffsetDown, 4),
    InOffsetRow(PulserButton::OffsetZero, 5),
    InApiTools(PulserButton::Define, 0),
    InApiTools(PulserButton::Evaluate, 2),
    InMotorRow(PulserButton::MarkZ, 0),
    InMotorRow(PulserButton::GoToZ, 1),
    InMotorRow(PulserButton::GoToXY, 2),

    InToolRow(PulserButton::InterfaceGate, 0),
    InToolRow(PulserButton::FiringLevel, 1),
    InToolRow(PulserButton::PrfLock, 2),
    InToolRow(PulserButton::Reference, 3),
    InToolRow(PulserButton::GainA, 4),
    InToolRow(PulserButton::GainB, 5),
    InToolRow(PulserButton::MeasurementTools, 6),
    InToolRow(PulserButton::Dbmm, 7, 9),
    InToolRow(PulserButton::ViewA, 8),
    InToolRow(PulserButton::ViewB, 9),
    InToolRow(PulserButton::Averaging, 10),
    InToolRow(PulserButton::StandardLevel, 11),
    InToolRow(PulserButton::Api, 12),
    InToolRow(PulserButton::Gps, 13),
    InToolRow(PulserButton::SpectrumMode, 0),
    InToolRow(PulserButton::SpectrumAveraging, 1),
    InToolRow(PulserButton::SpectrumGps, 2),

    InBottomRow(PulserButton::Close, 0),
    InBottomRow(PulserButton::Freeze, 1),
    InBottomRow(PulserButton::NextPage, 2),
    InBottomRow(PulserButton::Dgs, 3),
    InBottomRow(PulserButton::Save, 4),
    InBottomRow(PulserButton::Open, 5),
    InBottomRow(PulserButton::Print, 6),
    InBottomRow(PulserButton::Next, 7),

    InDgsRow(PulserButton::DgsModify, 0),
    InDgsRow(PulserButton::DgsApply, 1),
    InDgsRow(PulserButton::DgsClose, 2),
};

QIcon SwatchIcon(const QColor& color) {
    QPixmap square(24, 24);
    square.fill(ThemeColor(ThemeSmallButtonText));
    QPainter(&square).fillRect(square.rect().adjusted(2, 2, -2, -2), color);
    return square;
}

} // namespace

std::pair<Text, PictureId> FreezeButtonFace(FreezeMode next) {
    if (next == FreezeMode::Frozen)
        return {Text::Freeze, PictureId::Freeze};
    return next == FreezeMode::PeakHold ? std::pair(Text::PeakHold, PictureId::PeakHold)
                                        : std::pair(Text::Unfreeze, PictureId::Start);
}

ButtonPanel::ButtonPanel(CBaseDialog& screen, const CPulrec& channel, const ScreenState& state)
    : m_screen(screen), m_channel(channel), m_state(state) {
    for (const ButtonPlace& row : ButtonPlaces) {
        auto* button = new CSmallButton(screen.Client());
        screen.AddControl(button, int(row.Id));
        button->setGeometry(row.Place);
        button->SetCornerSize(4);
        button->SetFontSize(row.FontSize);
    }
    constexpr int RepeatInterval = 150; // ms
    Button(PulserButton::OffsetUp).SetAutoRepeat(RepeatInterval);
    Button(PulserButton::OffsetDown).SetAutoRepeat(RepeatInterval);
}

CSmallButton& ButtonPanel::Button(PulserButton button) const {
    return m_screen.Control<CSmallButton>(int(button));
}

ButtonPanel::Face ButtonPanel::FaceOf(PulserButton button, bool ready) const {
    const bool recording = m_state.Source == ChannelSource::Recording;
    const auto tool = [](PictureId icon, Text tip) {
        return Face{.Icon = icon, .Tip = LangText(tip)};
    };
    const auto word = [](const char* caption, Text tip) {
        return Face{.Caption = QLatin1String(caption), .Tip = LangText(tip)};
    };
    switch (button) {
    case PulserButton::Close:
        return recording ? Face{LangText(Text::Cancel), PictureId::Cancel}
                         : Face{LangText(Text::Close), PictureId::Close};
    case PulserButton::Freeze: {
        const auto [caption, icon] =
            FreezeButtonFace(m_state.IsLive() ? m_channel.NextFreeze() : FreezeMode::Frozen);
        return {LangText(caption), icon};
    }
    case PulserButton::NextPage:
        return {LangText(Text::NextPage), PictureId::NextPage};
    case PulserButton::Dgs:
        return {LangText(Text::Dgs), PictureId::Dgs};
    case PulserButton::Save:
        return {LangText(Text::Save), PictureId::Save};
    case PulserButton::Open:
        return {LangText(Text::Open), PictureId::Open};
    case PulserButton::Print:
        return {LangText(Text::Print), PictureId::Print};
    case PulserButton::Next:
        return recording
                   ? Face{LangText(Text::Apply), PictureId::Accept}
                   : Face{LangText(Text::Next), ready ? PictureId::Next : PictureId::NextWarning};

    case PulserButton::InterfaceGate:
        return word("IE", Text::IeGate);
    case PulserButton::FiringLevel:
        return tool(PictureId::FiringLevel, Text::FiringLevel);
    case PulserButton::PrfLock:
        return word("TRG", Text::LockPrf);
    case PulserButton::Reference:
        return tool(PictureId::Logarithmic, Text::ReferenceAScan);
    case PulserButton::GainA:
        return tool(PictureId::GateAGain, Text::AGain);
    case PulserButton::GainB:
        return tool(PictureId::GateBGain, Text::BGain);
    case PulserButton::MeasurementTools:
        return tool(PictureId::MeasurementTools, Text::MeasurementTools);
    case PulserButton::Dbmm: {
        const QString unit =
            LangText(m_channel.InInches() ? Text::DecibelPerInch : Text::DecibelPerMillimetre);
        return {.Caption = unit, .Tip = unit};
    }
    case PulserButton::ViewA:
        return tool(PictureId::GateAView, Text::GateAView);
    case PulserButton::ViewB:
        return tool(PictureId::GateBView, Text::GateBView);
    case PulserButton::Averaging:
    case PulserButton::SpectrumAveraging:
        return tool(PictureId::Averaging, Text::Averaging);
    case PulserButton::StandardLevel:
        return tool(PictureId::StandardLevel, Text::StandardLevelButton);
    case PulserButton::Api:
        return word("API", Text::ApiEvaluation);
    case PulserButton::Gps:
    case PulserButton::SpectrumGps:
        return tool(PictureId::Gps, Text::Gps);
    case PulserButton::SpectrumMode:
        return tool(PictureId::Logarithmic, Text::SpectrumMode);

    case PulserButton::Curve1:
    case PulserButton::Curve2:
    case PulserButton::Curve3: {
        const int curve = int(button) - int(PulserButton::Curve1);
        const int offset = m_channel.GetParamInt(Param(int(Param::Curve1) + curve));
        const bool apart = offset != 0 && StateOf(button, m_channel, m_state).Enabled;
        return {.Caption = apart ? QString::asprintf("%+d ", offset) + LangText(Text::Decibel)
                                 : LangText(Text::Off),
                .Swatch = AScanColor(CurrentAScanScheme(), AScanCurve + curve)};
    }
    case PulserButton::DacLock:
        return {QStringLiteral("DAC"), PictureId::Lock, LangText(Text::DacLock)};

    case PulserButton::OffsetUp:
        return {.Icon = PictureId::ArrowUp};
    case PulserButton::OffsetDown:
        return {.Icon = PictureId::ArrowDown};
    case PulserButton::OffsetZero:
        return {.Icon = PictureId::Clear};
    case PulserButton::Template1:
    case PulserButton::Template2:
    case PulserButton::Template3: {
        const auto curve = size_t(int(button) - int(PulserButton::Template1));
        return {.Swatch = AScanColor(CurrentAScanScheme(),
                                     m_channel.TemplateData->Entries[curve].ColorIndex)};
    }

    case PulserButton::Define:
        return {LangText(Text::ApiDefine)};
    case PulserButton::Evaluate:
        return {LangText(Text::ApiEvaluate)};
    case PulserButton::MarkZ:
        return {LangText(Text::MarkZPosition)};
    case PulserButton::GoToZ:
        return {LangText(Text::GoToZPosition)};
    case PulserButton::GoToXY:
        return {LangText(Text::GoToXyPosition)};
    case PulserButton::DgsModify:
        return {LangText(Text::Modify)};
    case PulserButton::DgsApply:
        return {LangText(Text::Apply)};
    case PulserButton::DgsClose:
        return {LangText(Text::Close)};
    case PulserButton::DgsBlockGain: // the DGS panel draws these two
    case PulserButton::DgsBackWallGain:
        break;
    }
    return {};
}

void ButtonPanel::Refresh(bool ready) {
    for (const ButtonPlace& row : ButtonPlaces) {
        const ButtonState state = StateOf(row.Id, m_channel, m_state);
        CSmallButton& button = Button(row.Id);
        button.setVisible(state.Visible);
        button.setEnabled(state.Enabled);
        if (button.IsPressed() != state.Latched)
            button.SetPressed(state.Latched);
        if (!state.Visible)
            continue;

        // Most changes of the channel concern no button, and nothing is painted for them.
        const Face face = FaceOf(row.Id, ready);
        const QColor ink = state.Latched ? ThemeColor(ThemeSmallButtonTextPressed) : QColor();
        const QVariantList picture{int(face.Icon), face.Swatch, ink};
        if (button.property("picture") != picture) {
            button.setProperty("picture", picture);
            button.SetIcon(face.Swatch.isValid() ? SwatchIcon(face.Swatch)
                                                 : PictureIcon(face.Icon, ink),
                           row.IconSize, row.IconSize);
        }
        button.setText(face.Caption);
        if (button.toolTip() != face.Tip)
            button.setToolTip(face.Tip);
    }
    PlaceTemplateRow();
}

/// The buttons that are shown stand together, from the left.
void ButtonPanel::PlaceTemplateRow() {
    int place = 0;
    for (const PulserButton id :
         {PulserButton::OffsetUp, PulserButton::Template1, PulserButton::Template2,
          PulserButton::Template3, PulserButton::OffsetDown, PulserButton::OffsetZero})
        if (!Button(id).isHidden())
            PlaceZoomed(Button(id), InOffsetRow(id, place++).Place);
}
