#include "setup/encoders/encoder_test.h"

#include "foundation/inch.h"
#include "foundation/language.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QLabel>
#include <QPainter>

static constexpr ControlLayout EncoderTestControls[] = {
    {CEncTest::Title, Make<QLabel>, {}, Text::Position},
    {CEncTest::Readout, Make<QLabel>},
    {CEncTest::Zero, Make<CSmallButton>, {}, Text::Zero},
    {IDOK, Make<CSmallButton>, {}, Text::Ok},
    {CEncTest::Repeat, Make<CSmallButton>, {}, Text::CalibrateAgain},
};

CEncTest::CEncTest(float scale, bool isNew, bool inInches, QWidget* parent)
    : CEncoderStep({.Controls = EncoderTestControls, .CaptionId = Text::EncoderTest}, parent),
      m_scale(scale), m_isNew(isNew), m_inInches(inInches) {
    ResizeClient({300, 110});
    PlaceControl(Title, {10, 10, 180, 16});
    PlaceControl(Readout, {10, 26, 180, 24});
    for (const int id : {Title, Readout}) {
        auto& label = Control<QLabel>(id);
        QPalette colors = label.palette();
        colors.setColor(QPalette::WindowText, ThemeColor(ThemePanelText));
        label.setPalette(colors);
        label.setAlignment(Qt::AlignCenter);
        label.setFont(UiFont(id == Title ? 9 : 13));
    }
    PlaceControl(Zero, {200, 10, 90, 40});
    PlaceControl(IDOK, {10, 60, 90, 40});
    PlaceControl(Repeat, {110, 60, 180, 40});
    CSmallButton::SetCommonFontSize({&Control<CSmallButton>(Zero), &Control<CSmallButton>(IDOK),
                                     &Control<CSmallButton>(Repeat)},
                                    12);
}

void CEncTest::OnTicks(std::span<const int32_t> counters) {
    const double millimetres = double(SignedTicks(counters.back())) * double(m_scale) + 0.0;
    SetText(Readout, m_inInches
                         ? QString::asprintf("%5.3f ", millimetres / MillimetresPerInch) +
                               LangText(Text::Inch)
                         : QString::asprintf("%3.1f ", millimetres) + LangText(Text::Millimetre));
}

void CEncTest::OnCommand(int id) {
    if (id == Zero)
        ZeroCounter();
    else if (id == Repeat)
        EndDialog(Again);
    else
        CEncoderStep::OnCommand(id);
}

void CEncTest::OnPaint(QPainter& painter) {
    painter.setPen(Qt::green);
    painter.setBrush(Qt::black);
    painter.drawRect(9, 9, 181, 41);
}
