#include "careful/pulser_hands.h"

#include "setup/param_popup.h"
#include "support/dialog_script.h"
#include "ui/num_pad.h"

namespace {

/// The popup in which a parameter stands.
std::optional<PulserButton> PopupOf(Param param) {
    switch (param) {
    case Param::IEActive:
    case Param::IEStart:
    case Param::IEEnd:
    case Param::IEThreshold:
        return PulserButton::InterfaceGate;
    case Param::AGain:
        return PulserButton::GainA;
    case Param::BGain:
        return PulserButton::GainB;
    case Param::Averaging:
        return PulserButton::Averaging;
    case Param::FiringLevel:
        return PulserButton::FiringLevel;
    case Param::DBMM:
        return PulserButton::Dbmm;
    default:
        return {};
    }
}

/// The page on which a button can be pressed; -1 for any.
int PageOf(PulserButton button) {
    switch (button) {
    case PulserButton::InterfaceGate:
        return CPulrec::BasicsPage;
    case PulserButton::FiringLevel:
    case PulserButton::PrfLock:
        return CPulrec::PulserPage;
    case PulserButton::Reference:
        return CPulrec::ReceiverPage;
    case PulserButton::Dbmm:
    case PulserButton::DacLock:
    case PulserButton::Curve1:
        return CPulrec::DacPage;
    case PulserButton::MeasurementTools:
        return CPulrec::MeasurePage;
    default:
        return -1;
    }
}

} // namespace

bool TypeInto(CParamControl& control, float value) {
    CPulrecParam& param = *control.GetParam();
    if (!param.IsEnabled())
        return false;
    if (!param.IsNumeric()) {
        const QPointer shown = &control; // it may go, or show another one
        for (int step = 0; step < param.ItemCount() && param.GetValue() != value; ++step) {
            if (!shown || shown->GetParam() != &param)
                return true;
            shown->OnStepUp();
            PulserOperator::Settle();
        }
        return true;
    }
    control.OnEditValue();
    const auto pads = control.findChildren<CDLG_NumPad*>(); // with some that are on their way out
    const auto open = std::ranges::find_if(pads, &QWidget::isVisible);
    if (open == pads.end())
        return false;
    const QPointer pad = *open;
    pad->Type(QByteArray::number(double(param.RoundTyped(value)), 'f', param.TypedDecimals()));
    PressKeys(*pad, {InstrumentKey::Enter});
    const bool taken = !pad || !pad->isVisible();
    if (!taken)
        PressKeys(*pad, {InstrumentKey::Escape});
    PulserOperator::Settle();
    return taken;
}

CParamControl* ControlOf(const QWidget& screen, Param param) {
    for (auto* control : screen.findChildren<CParamControl*>())
        if (control->isVisible() && control->isEnabled() && control->GetParam() &&
            control->GetParam()->Id() == param)
            return control;
    return nullptr;
}

bool PulserHands::Press(PulserButton button) const {
    if (const int page = PageOf(button); page >= 0) {
        auto& menu = Screen.Control<CMenuControl>(1024);
        if (!menu.isVisible() || !menu.isEnabled())
            return false;
        menu.SelectPage(page);
        PulserOperator::Settle();
    }
    auto& control = Screen.Control<QAbstractButton>(int(button));
    if (!control.isVisible() || !control.isEnabled())
        return false;
    control.click();
    PulserOperator::Settle();
    return true;
}

CParamControl* PulserHands::Find(Param param) const {
    if (const auto popup = PopupOf(param))
        return Press(*popup) ? ControlOf(Screen, param) : nullptr;
    if (auto* control = ControlOf(Screen, param))
        return control;
    auto& menu = Screen.Control<CMenuControl>(1024);
    if (!menu.isVisible() || !menu.isEnabled())
        return nullptr;
    for (int page = 0; page < CMenuControl::PageCount; ++page)
        for (int slot = 0; slot < CPulrec::PageSlots; ++slot)
            if (Screen.Channel().PageParam(page, slot) == param) {
                menu.SelectPage(page);
                PulserOperator::Settle();
                return ControlOf(Screen, param);
            }
    return nullptr;
}

bool PulserHands::Type(Param param, float value) const {
    CParamControl* control = Find(param);
    return control && TypeInto(*control, value);
}

void PulserHands::ClosePopup() const {
    if (const auto* popup = Screen.findChild<CParamPopup*>(); popup && popup->isVisible())
        QTest::keyClick(&Screen, Qt::Key_Return);
}

void PulserHands::LookFarther() const {
    CCTL_AScanZ8M1& trace = PulserOperator{&Screen}.AScan();
    const auto touch = [&] {
        QTest::mouseDClick(&trace, Qt::LeftButton, {}, {trace.width() - 5, 20});
        PulserOperator::Settle();
    };
    touch();
    if (!Screen.FindControl(int(PulserButton::Close))
             ->isVisible()) // it fills the whole screen instead
        touch();
}
