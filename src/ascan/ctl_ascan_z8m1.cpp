#include "ascan/ctl_ascan_z8m1.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/echo_path.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "ui/zoom_label.h"

#include <QMouseEvent>
#include <QPainter>

#include <utility>

CCTL_AScanZ8M1::CCTL_AScanZ8M1(QWidget* parent) : CCTL_AScan(parent), EmptyText(Text::NoAScanMark) {
    Presenter.UpdateColors();
    RegisterColorSchemeWindow(this);
    connect(this, &CCTL_AScan::GateMoved, this, &CCTL_AScanZ8M1::OnGateMoved);
}

CCTL_AScanZ8M1::~CCTL_AScanZ8M1() {
    if (IsLookingAround())
        Channel()->RestoreDisplayDelay();
}

// --- The channel

void CCTL_AScanZ8M1::AttachPulrec(CPulrec* channel) {
    if (channel == Channel())
        return;
    CancelDrag();
    EndLookingAround();
    Presenter.SetChannel(channel);
    UpdateAll();
}

void CCTL_AScanZ8M1::UpdateAll() {
    const DisplayMode displayBefore = Drawing.DisplayMode;
    Presenter.UpdateAll();
    if (Drawing.DisplayMode != DisplayMode::Spectrum)
        m_pointing.Cancel();
    SetGrid(Drawing.Extended ? 11 : 10, 10);
    if (Drawing.DisplayMode != displayBefore) {
        // The numbers of the trace and a gate's height mean something else now.
        CancelDrag();
        Presenter.UpdateGates();
        AScan.Invalidate();
        Presenter.ShowAScan(AScan);
    }
    if (m_zoomLabel)
        ShowZoomLabel(true); // with the gain and the gates of now
    update();
    Redraw();
}

void CCTL_AScanZ8M1::UpdateCurves() {
    Presenter.UpdateCurves();
    Redraw();
}

void CCTL_AScanZ8M1::UpdateGates(int gates) {
    Presenter.UpdateGates(gates);
    Redraw();
}

void CCTL_AScanZ8M1::UpdateColors() {
    Presenter.UpdateColors();
    update();
}

intptr_t CCTL_AScanZ8M1::OnMessage(const Message& message) {
    if (message.id == MessageId::ColorSchemeChanged)
        UpdateColors();
    else
        return CCTL_AScan::OnMessage(message);
    return 0;
}

void CCTL_AScanZ8M1::OnGateMoved(int gate) {
    CPulrec* const channel = Channel();
    if (!channel)
        return;
    const auto [visible, draggable, start, width, level, color] = Drawing.Gates[size_t(gate)];
    const auto percent = int16_t(GatePercentOf(level, Drawing.DisplayMode));
    channel->SetGateFromScreen(1 << gate, start, width, percent);
    UpdateGates(); // the channel counts in steps
}

// --- The trace

void CCTL_AScanZ8M1::ShowAScan(const CAScan& scan) {
    AScan = scan;
    ProcessAndShow();
}

void CCTL_AScanZ8M1::RefreshFromPulrec() {
    if (Channel())
        ShowAScan(Channel()->CurrentAScan());
}

void CCTL_AScanZ8M1::ProcessAndShow() {
    if (!Presenter.ShowAScan(AScan))
        Drawing.Trace.clear();
    Redraw();
}

// --- Drawing

void CCTL_AScanZ8M1::DrawContents(QPainter& painter) {
    if (!IsDrawingShown()) {
        DrawGrid(painter);
        if (m_message.isEmpty())
            DrawBox(painter, LangText(EmptyText), Qt::green);
        else if (m_blinkOn)
            DrawBox(painter, m_message, Qt::red);
        return;
    }
    CCTL_AScan::DrawContents(painter);
    const QSize size = ClientSize();
    if (GainShown) {
        painter.setPen(Drawing.TraceColor);
        painter.setFont(UiFont(10 * ZoomOf(*this)));
        painter.drawText(QRect(0, 1, size.width() - 3, size.height()), Qt::AlignRight,
                         Drawing.GainText);
    }
    if (StateShown && Drawing.Extended) {
        const int x = size.width() - size.width() / 11;
        painter.setPen(QColor(230, 92, 0));
        painter.drawLine(x, 0, x, size.height());
    }
    if (!Channel())
        return;
    if (Drawing.DisplayMode == DisplayMode::Logarithmic)
        DrawLogarithmicLines(painter);
    if (Drawing.DisplayMode == DisplayMode::Spectrum)
        DrawFftMarkers(painter);
    if (StateShown)
        DrawFreezeState(painter);
    if (const QString warning = Warning(); !warning.isEmpty())
        DrawBox(painter, warning, Qt::red, Qt::AlignHCenter | Qt::AlignTop);
}

/// With the interface gate on: what keeps the A-scan from having depths, or those that its peaks
/// seem to have, or its spectrum from reaching as far as any probe.
QString CCTL_AScanZ8M1::Warning() const {
    constexpr float UsualEnd = 10; // MHz, at least
    const CPulrec& channel = *Channel();
    if (!channel.FollowsInterfaceEcho())
        return {};
    if (AScan.SurfaceMissing)
        return LangText(Text::NoSurface);
    if (Drawing.DisplayMode == DisplayMode::Spectrum) {
        const float end = channel.GetTopFrequency();
        return end < UsualEnd ? LangText(Text::SpectrumEnds).arg(double(end), 0, 'f', 1)
                              : QString();
    }
    if (MeasuringPoint(channel.GetMeasMode(), false) == EchoPoint::Flank)
        return {};
    const EchoPath path(channel);
    return AScan.HasSamples() && !path.KnowsSurface(AScan) ? LangText(Text::GateViewNeedsFlank)
                                                           : QString();
}

void CCTL_AScanZ8M1::DrawLogarithmicLines(QPainter& painter) const {
    const QSize size = ClientSize();
    const float gain = Channel()->GetParamFloat(Param::Gain);
    for (const int percent : {1, 50, 100}) {
        const double level = LogarithmicLevel(percent, gain) / 200;
        const int y = RoundToInt(size.height() - 1 - level * size.height());
        painter.setPen(percent == 50 ? QColor(180, 180, 0) : QColor(255, 255, 0));
        painter.drawLine(0, y, size.width(), y);
    }
}

void CCTL_AScanZ8M1::DrawFreezeState(QPainter& painter) const {
    const FreezeMode state = Channel()->Freeze;
    if (state != FreezeMode::Live)
        PictureIcon(state == FreezeMode::Frozen ? PictureId::Freeze : PictureId::PeakHold,
                    Drawing.TraceColor)
            .paint(&painter, 0, 0, 32, 32);
}

void CCTL_AScanZ8M1::DrawBox(QPainter& painter, const QString& text, const QColor& color,
                             Qt::Alignment place) const {
    constexpr int Space = 4;
    const QRect area = QRect(QPoint(), ClientSize()).adjusted(Space, Space, -Space, -Space);
    painter.setFont(UiPixelFont(int(11 * ZoomOf(*this))));
    const QRect box = painter.boundingRect(area, int(place) | Qt::TextWordWrap, text)
                          .adjusted(-Space, -Space, Space, Space);
    painter.setPen(color);
    painter.setBrush(Qt::black);
    painter.drawRect(box);
    painter.drawText(box, Qt::AlignCenter | Qt::TextWordWrap, text);
}

void CCTL_AScanZ8M1::ShowBlinkingMessage(const QString& text) {
    constexpr int Interval = 800; // ms
    m_message = text;
    if (text.isEmpty())
        m_blink.stop();
    else if (!m_blink.isActive())
        m_blink.start(Interval, this);
    Redraw();
}

void CCTL_AScanZ8M1::ShowZoomLabel(bool show) {
    if (!show || !Channel()) {
        delete std::exchange(m_zoomLabel, nullptr);
        return;
    }
    const CPulrec& channel = *Channel();
    if (!m_zoomLabel)
        m_zoomLabel = new CZoomLabel(this);
    m_zoomLabel->SetGates({.A = channel.GateA().On,
                           .B = channel.GateB().On,
                           .WithAngle = channel.GetParamFloat(Param::Angle) > 0});
    m_zoomLabel->HeadlineText = channel.At(Param::Gain).GetValueText();
    m_zoomLabel->move(ClientRect().right() + 1 - m_zoomLabel->width(), ClientRect().top());
    m_zoomLabel->show();
}

void CCTL_AScanZ8M1::resizeEvent(QResizeEvent* event) {
    CCTL_AScan::resizeEvent(event);
    if (!m_zoomLabel)
        return;
    m_zoomLabel->Grow();
    m_zoomLabel->move(ClientRect().right() + 1 - m_zoomLabel->width(), ClientRect().top());
}

bool CCTL_AScanZ8M1::event(QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::Hide || type == QEvent::WindowBlocked || type == QEvent::EnabledChange) {
        // The release of the button would come too late, or never.
        CancelDrag();
        EndLookingAround();
    }
    return CCTL_AScan::event(event);
}

void CCTL_AScanZ8M1::timerEvent(QTimerEvent* event) {
    if (event->timerId() == m_blink.timerId()) {
        m_blinkOn = !m_blinkOn;
        Redraw();
    } else if (event->timerId() == m_lookBack.timerId()) {
        EndLookingAround();
    } else {
        CCTL_AScan::timerEvent(event);
    }
}

// --- Looking around: the trace follows the pointer, and is back a second after it was let go

void CCTL_AScanZ8M1::BeginLookingAround(QPoint position) {
    m_lookBack.stop();
    m_heldTime = Channel()->GetDisplayWindow().TimeAt(FractionsOf(position).x());
}

void CCTL_AScanZ8M1::LookAround(QPoint position) {
    const double duration = Channel()->GetDisplayWindow().Duration();
    Channel()->DragDisplayDelay(float(*m_heldTime - duration * FractionsOf(position).x()));
    UpdateAll();
}

void CCTL_AScanZ8M1::EndLookingAround() {
    if (!IsLookingAround())
        return;
    m_heldTime.reset();
    m_lookBack.stop();
    Channel()->RestoreDisplayDelay();
    UpdateAll();
}

void CCTL_AScanZ8M1::mousePressEvent(QMouseEvent* event) {
    m_pressTook = false;
    // Until the display is back, gates are not where they seem to be: the trace is taken again.
    if (event->button() == Qt::LeftButton && m_lookBack.isActive())
        return BeginLookingAround(PlaceOf(*event));
    const bool wasDragging = Drawing.HeldGate >= 0;
    CCTL_AScan::mousePressEvent(event);
    if (event->button() == Qt::LeftButton && DelayDrag && Channel() && !wasDragging &&
        !IsGateHovered())
        BeginLookingAround(PlaceOf(*event));
}

void CCTL_AScanZ8M1::mouseMoveEvent(QMouseEvent* event) {
    if (m_heldTime)
        LookAround(PlaceOf(*event));
    else
        CCTL_AScan::mouseMoveEvent(event);
}

void CCTL_AScanZ8M1::mouseReleaseEvent(QMouseEvent* event) {
    constexpr int LookBackAfter = 1000; // ms
    if (event->button() == Qt::LeftButton && std::exchange(m_heldTime, {}))
        m_lookBack.start(LookBackAfter, this);
    CCTL_AScan::mouseReleaseEvent(event);
}

bool CCTL_AScanZ8M1::IsOnLastColumn(QPoint position) const {
    const int width = ClientSize().width();
    return position.x() > width - width / (Drawing.Extended ? 11 : 10);
}

void CCTL_AScanZ8M1::mouseDoubleClickEvent(QMouseEvent* event) {
    if (std::exchange(m_pressTook, false))
        return; // the pick ended with its first half
    CCTL_AScan::mouseDoubleClickEvent(event);
    if (event->button() != Qt::LeftButton)
        return;
    EndLookingAround();
    if (Channel() && ExtendOnDoubleClick && IsOnLastColumn(PlaceOf(*event))) {
        Presenter.SetExtendedView(!Channel()->IsExtendedView());
        UpdateAll();
    } else {
        emit DoubleClicked();
    }
}
