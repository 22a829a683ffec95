#include "setup/devices/screen_devices.h"

#include "foundation/language.h"
#include "link/devices/gps_receiver.h"
#include "link/devices/trigger_box.h"
#include "setup/devices/gps_dialog.h"
#include "ui/gray_cover.h"
#include "ui/modal.h"
#include "ui/modeless_notice.h"

static CGPSReceiver::State GpsState() {
    return GpsReceiver() ? GpsReceiver()->GetState() : CGPSReceiver::State::NoPort;
}

ScreenGps::ScreenGps() {
    if (CGPSReceiver* receiver = GpsReceiver()) {
        receiver->StartReader();
        connect(receiver, &CGPSReceiver::StateChanged, this, &ScreenGps::Changed);
    }
}

ScreenGps::~ScreenGps() {
    if (CGPSReceiver* receiver = GpsReceiver()) {
        receiver->disconnect(this);
        receiver->StopReader();
    }
}

bool ScreenGps::HasFix() const {
    return GpsState() == CGPSReceiver::State::Fix;
}

QString ScreenGps::Caption(const QString& caption) const {
    if (GpsState() == CGPSReceiver::State::NoPort)
        return caption;
    const QString state = LangText(HasFix() ? Text::GpsActive : Text::GpsNoSignal);
    return caption.isEmpty() ? state : caption + QLatin1String(" - ") + state;
}

void ScreenGps::ShowPosition(QWidget* screen) const {
    if (GpsState() == CGPSReceiver::State::NoPort)
        return;
    const auto position = [] { return GpsReceiver()->Position().value_or(GpsPosition()); };
    CDLG_GPSDataDisp display(position(), CDLG_GPSDataDisp::Live, screen);
    connect(GpsReceiver(), &CGPSReceiver::PositionChanged, &display,
            [&] { display.Refresh(position()); });
    DoModalOverGrayCover(screen, display);
}

void ScreenGps::NotePlace() {
    if (const std::optional<GpsPosition> here = PresentGpsPosition())
        m_place = here;
}

void ScreenGps::PutPlace(CPulrec& channel) const {
    PutGpsPosition(channel, m_place);
}

static bool TakesInput(const QWidget& screen) {
    return screen.isVisible() && screen.isEnabled() && !HasModalDialog(&screen) &&
           !IsBlocked(&screen);
}

void PressF8OnTrigger(QWidget& screen) {
    if (!TriggerBox())
        return;
    QObject::connect(TriggerBox(), &CTriggerBoxPoller::Triggered, &screen, [&screen] {
        if (TakesInput(screen))
            Send(KeyTargetOf(&screen), {MessageId::InstrumentKey, int(InstrumentKey::F8)});
    });
}
