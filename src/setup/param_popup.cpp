#include "setup/param_popup.h"

#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "ui/param_control.h"
#include "ui/theme.h"

#include <QApplication>
#include <QLabel>
#include <QMouseEvent>
#include <QTimer>

CParamPopup::CParamPopup(QWidget* screen, CPulrec& channel, Kind kind)
    : CParamDialog(screen, channel, {.Frame = DialogLayout::ChildWindow}, {222, 110}),
      m_kind(kind) {
    switch (kind) {
    case Kind::Dbmm:
        AddSwitchable(Param::DBMM,
                      channel.InInches() ? Text::DecibelPerInch : Text::DecibelPerMillimetre);
        break;
    case Kind::GainB:
        AddSwitchable(Param::BGain, Text::BGain);
        break;
    case Kind::GainA:
    case Kind::DacPoints:
        AddSwitchable(Param::AGain, Text::AGain);
        break;
    case Kind::Averaging:
        AddSwitchable(Param::Averaging, Text::Averaging);
        break;
    case Kind::FiringLevel:
        ResizeClient({222, 83});
        AddParam(Param::FiringLevel, {3, 3, 216, ParamHeight}).SetKeyIndex(5, 0);
        AddButton(IDOK, {61, 46, 100, 34}, Text::Ok);
        break;
    case Kind::InterfaceEcho:
        ResizeClient({220, 170});
        for (int row = 0; const Param param :
                          {Param::IEActive, Param::IEStart, Param::IEEnd, Param::IEThreshold})
            AddParam(param, {5, 5 + ParamHeight * row++, 210, ParamHeight});
        break;
    }
    hide(); // a child would come with its parent
}

void CParamPopup::AddSwitchable(Param param, Text caption) {
    auto* label = new QLabel(LangText(caption));
    AddControl(label, -1);
    label->setGeometry(3, 3, 216, 20);
    label->setFont(UiFont(12));
    label->setAlignment(Qt::AlignCenter);
    AddParam(param, {3, 26, 216, ParamHeight});
    AddButton(IDOK, {3, 71, 104, 34}, Text::Ok);
    AddButton(OffButton, {115, 71, 104, 34}, Text::Off);
}

void CParamPopup::OnInitDialog() {
    if (m_kind == Kind::DacPoints) {
        Place();
        setEnabled(false);
    } else {
        CParamDialog::OnInitDialog();
        m_selection.Select(0);
    }
    raise();
    Refresh();
    qApp->installEventFilter(this);
}

void CParamPopup::Refresh() {
    const bool gateGain = m_kind == Kind::GainA || m_kind == Kind::GainB;
    const bool fixed =
        m_channel.Recorded && (m_kind == Kind::Dbmm || (gateGain && m_channel.TemplateMode));
    EnableControl(OffButton, !fixed);
}

bool CParamPopup::eventFilter(QObject* receiver, QEvent* event) {
    const auto* screen = qobject_cast<CBaseDialog*>(parentWidget());
    if (event->type() == QEvent::Resize && screen && receiver == screen->Client())
        QTimer::singleShot(0, this, [this] { Place(); }); // when the screen has followed
    if (event->type() != QEvent::MouseButtonPress || !receiver->isWidgetType() || !isVisible() ||
        m_kind == Kind::DacPoints)
        return false;
    // By place, not by receiver: a press that nobody here wants climbs on to the screen.
    const auto* press = static_cast<QMouseEvent*>(event);
    if (static_cast<QWidget*>(receiver)->window() == window() &&
        !rect().contains(mapFromGlobal(press->globalPosition().toPoint())))
        EndDialog(IDCANCEL);
    return false;
}

void CParamPopup::OnCommand(int id) {
    if (id == OffButton)
        SwitchOff();
    else
        CParamDialog::OnCommand(id);
}

void CParamPopup::SwitchOff() {
    if (m_kind == Kind::Dbmm)
        m_channel.ClearDbmm();
    else if (m_kind == Kind::GainB)
        m_channel.SetBGainFromGain();
    else if (m_kind == Kind::GainA)
        m_channel.SetAGainFromGain();
    else
        m_channel.ChangeParamValue(Param::Averaging, 0);
}

void CParamPopup::OnKey(InstrumentKey key) {
    if (TakesFirst && TakesFirst(key))
        return;
    const bool vertical = key == InstrumentKey::Up || key == InstrumentKey::Down;
    if (vertical && m_kind == Kind::InterfaceEcho)
        emit KeyForOwner(key);
    else
        CParamDialog::OnKey(key == InstrumentKey::Escape ? InstrumentKey::Enter : key);
}

void CParamPopup::OnOK() {
    // First out of the way: what follows may make the screen open another popup.
    EndDialog(IDOK);
    if (m_kind == Kind::Dbmm && !m_channel.Recorded && !m_channel.HasDbmm())
        m_channel.ClearDbmm();
    if (FindControl(OffButton))
        Send(m_channel.OwnerWindow(), {MessageId::ParamValue, int(Param::DBMM)});
}
