#include "setup/encoders/encoder_calibration.h"

#include "foundation/language.h"
#include "model/instrument.h"
#include "ui/buttons.h"
#include "ui/message_box.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"

#include <QPainter>

static constexpr ControlLayout EncoderCalibrationControls[] = {
    {CEncCalib::Start, Make<CSmallButton>, {}, Text::CalibrationStart},
    {CEncCalib::Restart, Make<CSmallButton>, {}, Text::Restart},
    {CEncCalib::Finish, Make<CSmallButton>, {}, Text::Finish},
    {IDCANCEL, Make<CSmallButton>, {}, Text::Cancel},
};
static constexpr QRect EncoderPicture(5, 5, 296, 194);

CEncCalib::CEncCalib(bool inInches, QWidget* parent)
    : CEncoderStep({.Controls = EncoderCalibrationControls, .CaptionId = Text::EncoderCalibration},
                   parent),
      m_inInches(inInches) {
    ResizeClient(EncoderPicture.size() + QSize(10, 85));
    PlaceControl(Start, {5, 204, 92, 30});
    PlaceControl(Restart, {107, 204, 92, 30});
    PlaceControl(Finish, {209, 204, 92, 30});
    PlaceControl(IDCANCEL, {107, 244, 92, 30});
    CSmallButton::SetCommonFontSize({&Control<CSmallButton>(Start), &Control<CSmallButton>(Restart),
                                     &Control<CSmallButton>(Finish),
                                     &Control<CSmallButton>(IDCANCEL)},
                                    11);
    m_blinking.callOnTimeout(this, [this] { // the arrow blinks while the wheel turns
        EnableButtons();
        const bool turning = std::exchange(m_ticksShown, m_ticks) != m_ticks;
        const bool shown = !turning || !m_arrowShown;
        if (std::exchange(m_arrowShown, shown) != shown)
            Client()->update(EncoderPicture);
    });
    m_blinking.start(100);
    Enter(State::Ready);
}

void CEncCalib::Enter(State state) {
    m_state = state;
    m_ticks = m_ticksShown = 0;
    EnableButtons();
    Client()->setFocus(); // or Enter would press whichever button the focus has fled to
    Client()->update();
}

void CEncCalib::EnableButtons() {
    const FocusGuard focus(*this);
    const bool ready = m_state == State::Ready, heard = HearsInstrument();
    EnableControl(Start, ready && heard);
    EnableControl(Restart, !ready);
    EnableControl(Finish, !ready && heard);
}

void CEncCalib::OnTicks(std::span<const int32_t> counters) {
    if (m_state == State::WaitingForZero && std::ranges::count(counters, 0, SignedTicks))
        m_state = State::Counting;
    if (m_state == State::Counting)
        m_ticks = SignedTicks(counters.back());
}

void CEncCalib::OnCommand(int id) {
    // The wheel is where the next record tells, unless the network holds one up.
    if ((id == Start || id == Finish) &&
        !(HandleWaitingData(std::chrono::seconds(3)) && HearsInstrument()))
        return;
    if (id == Start || id == Restart) {
        ZeroCounter();
        Enter(id == Start ? State::WaitingForZero : State::Ready);
    } else if (id == Finish) {
        OnFinish();
    } else if (id == IDCANCEL) {
        OnCancel();
    }
}

void CEncCalib::OnFinish() {
    if (m_ticks == 0) {
        OnCommand(Restart);
        ModalMessageBox(this, LangText(Text::NoEncoderMovement));
        return;
    }
    m_scale = (m_inInches ? 304.8f : 300.0f) / float(m_ticks);
    EndDialog(IDOK);
}

void CEncCalib::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        OnCancel();
    else if (key == InstrumentKey::Enter)
        Control<QAbstractButton>(m_state == State::Ready ? Start : Finish).click();
}

/// A wheel at the start of a rule, and where it has to go.
void CEncCalib::OnPaint(QPainter& painter) {
    painter.setPen(ThemeColor(ThemeText));
    painter.drawLine(10, 239, ClientRect().width() - 10, 239);
    painter.fillRect(EncoderPicture, Qt::white);
    painter.translate(EncoderPicture.topLeft());
    painter.setRenderHint(QPainter::Antialiasing);

    constexpr int From = 51, To = 245, Rule = 120, Radius = 28, Marks = 12;
    const QColor ink(40, 48, 60), faint(170, 176, 186), accent(0, 110, 200);
    painter.setPen(ink);
    painter.setBrush(QColor(226, 230, 236));
    painter.drawRect(QRectF(14.5, Rule + 0.5, EncoderPicture.width() - 29, 20));
    for (int i = 0; i <= Marks; ++i) {
        const double x = From + (To - From) * double(i) / Marks;
        painter.drawLine(QLineF(x, Rule + 1, x, Rule + (i % Marks == 0 ? 20 : 8)));
    }
    const bool running = m_state != State::Ready;
    for (const int x : {From, To}) {
        const QPointF hub(x, Rule - Radius - 1);
        painter.setPen(QPen((x == To) == running ? ink : faint, 3));
        painter.setBrush(Qt::white);
        painter.drawEllipse(hub, Radius, Radius);
        painter.drawLine(hub, hub + QPointF(0, -Radius - 22));
        painter.drawRoundedRect(QRectF(x - 14, hub.y() - Radius - 38, 28, 18), 3, 3);
        painter.drawEllipse(hub, 4, 4);
    }
    if (running && m_arrowShown) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(accent);
        painter.drawPolygon(
            QPolygon({{96, 87}, {184, 87}, {184, 80}, {202, 91}, {184, 102}, {184, 95}, {96, 95}}));
    }

    const QString way = m_inInches ? QLatin1String("12 ") + LangText(Text::Inch)
                                   : QLatin1String("300 ") + LangText(Text::Millimetre);
    painter.setPen(Qt::black);
    painter.setFont(UiFont(10));
    constexpr int Align = Qt::AlignHCenter | Qt::AlignTop;
    painter.drawText(QRect(From - 51, 146, 102, 48), Align, LangText(Text::StartPosition));
    painter.drawText(QRect(To - 51, 146, 102, 48), Align,
                     LangText(Text::EndPosition) + QLatin1String("\n(+") + way + u')');
}
