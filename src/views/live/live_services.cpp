#include "views/live/live_services.h"

#include "foundation/language.h"
#include "ui/under_way.h"

#include <QTimer>

using namespace std::chrono_literals;

namespace {

const QString Paragraph = QStringLiteral("\n\n");

/// Leaves the function keys to the screen behind it.
class StatusBox : public CDLG_MessageBox {
public:
    explicit StatusBox(CBaseDialog& screen) : CDLG_MessageBox(&screen), m_screen(screen) {}

protected:
    void OnKey(InstrumentKey key) override {
        if (key > InstrumentKey::F12)
            return CDLG_MessageBox::OnKey(key);
        // Not at once: the screen may close the box.
        QTimer::singleShot(0, &m_screen, [&screen = m_screen, key] {
            screen.OnMessage({MessageId::InstrumentKey, int(key)});
        });
    }

private:
    CBaseDialog& m_screen;
};

} // namespace

LiveServices::LiveServices(CBaseDialog& screen) : Camera(&screen), m_screen(screen) {
    PressF8OnTrigger(screen);
}

bool LiveServices::OnF10Key(InstrumentKey key) {
    // They may open dialogs, which must not run inside the key's own handling.
    if (key == InstrumentKey::F1)
        QTimer::singleShot(0, &Camera, [this] { Camera.ToggleCamera(); });
    else if (key == InstrumentKey::F2)
        QTimer::singleShot(0, &Camera, [this] { ShowGpsData(); });
    return key == InstrumentKey::F1 || key == InstrumentKey::F2;
}

void LiveServices::ShowGpsData() {
    if (const auto* work = dynamic_cast<IUnderWay*>(&m_screen); work && work->IsUnderWay())
        return; // it would keep the operator from Stop
    const CCameraManager::Aside aside(Camera);
    Gps.ShowPosition(&m_screen);
}

void LiveServices::TellSilence(const QString& caption, bool inScan) {
    if (m_status && m_status->Answer() < 0) {
        m_silent = true;
        ShowWhatIsSo();
    } else {
        ShowStatusMessage(caption, LangText(Text::NoDataFromInstrument));
        m_silent = true;
        m_told.clear();
    }
    if (const QString missing = LangText(Text::DataWereMissing);
        inScan && !m_told.contains(missing))
        m_told << missing;
}

void LiveServices::TellGap(const QString& caption) {
    const QString missing = LangText(Text::DataWereMissing);
    if (m_status && m_told.contains(missing))
        return;
    if (!m_status || m_status->Answer() >= 0)
        return ShowStatusMessage(caption, missing);
    m_told << missing;
    ShowWhatIsSo();
}

void LiveServices::OnRecord() {
    if (std::exchange(m_silent, false))
        ShowWhatIsSo();
}

void LiveServices::OnScanCleared() {
    if (m_told.removeAll(LangText(Text::DataWereMissing)) > 0)
        ShowWhatIsSo();
}

void LiveServices::ShowWhatIsSo() {
    QStringList texts = m_told;
    if (m_silent)
        texts << LangText(Text::NoDataFromInstrument);
    if (texts.isEmpty())
        CloseStatusMessage();
    else if (m_status)
        m_status->ChangeText(texts.join(Paragraph));
}

void LiveServices::ShowWaiting(std::optional<double> part) {
    if (!part) {
        m_progress.reset();
    } else if (m_progress) {
        m_progress->SetPart(*part);
    } else {
        m_progress = BeginProgress(&m_screen, ProgressText(ProgressKind::PleaseWait));
        // Over a poor network it takes far longer than it should.
        QTimer::singleShot(8s, m_progress.get(),
                           [this] { m_progress->AllowCancel([this] { m_screen.reject(); }); });
    }
}

void LiveServices::ShowStatusMessage(const QString& caption, const QString& text) {
    m_silent = false;
    m_told = {text};
    m_status = std::make_unique<StatusBox>(m_screen);
    m_status->SetContent({.Caption = caption,
                          .Text = text,
                          .Button1 = LangText(Text::Close),
                          .Button1Keys = {InstrumentKey::Enter, InstrumentKey::Escape}});
    m_status->CreateWhenFree();
}
