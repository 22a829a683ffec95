#include "setup/pulser/prompts.h"

#include "foundation/language.h"
#include "setup/pulser/curve_tools.h"
#include "setup/pulser/pulser_layout.h"
#include "setup/pulser/value_notice.h"
#include "ui/zoom.h"

void Prompts::Open(Purpose purpose, MessageBoxContent content) {
    m_purpose = purpose;
    m_hadHeight.invalidate();
    m_pointWanted = false;
    content.CloseOnAnswer = false;
    m_box = std::make_unique<CDLG_MessageBox>(&m_screen);
    m_box->SetContent(std::move(content));
    // Below the A-scan, so that the operator sees what it is about.
    m_box->SetPlacement([&area = *m_screen.Client()] {
        const QRect place = ZoomedPlace(area, PulserLayout::Reference);
        return QRect(area.mapToGlobal(place.topLeft()), place.size());
    });
    if (IsNotice()) {
        m_box->setAttribute(Qt::WA_ShowWithoutActivating);
    } else {
        m_screen.setFocus(); // or it would wander to some button
        m_screen.Client()->setEnabled(false);
    }
    m_box->Create();
}

void Prompts::Ask(Purpose purpose, Text caption, Text question) {
    if (m_box && !IsNotice())
        return;
    Dismiss();
    Open(purpose, {.Caption = QLatin1String("Pelvista - ") + LangText(caption),
                   .Text = LangText(question),
                   .Button1 = LangText(Text::Yes),
                   .Button2 = LangText(Text::No),
                   .Button1Keys = {InstrumentKey::Enter},
                   .Button2Keys = {InstrumentKey::Escape}});
}

void Prompts::AskForDacPoint() {
    if (!m_channel.IsAutoGainRunning())
        return;
    if (!m_channel.IsGateAPeakAtTarget())
        m_channel.AutoGainGateA(true);
    Ask(Purpose::DacPoint, Text::DacPoint, Text::AddDacPointQuestion);
}

void Prompts::AskToReleaseLock() {
    m_channel.AutoGainGateA(false);
    Ask(Purpose::DacLock, Text::DacLock, Text::ReleaseDacLockQuestion);
}

void Prompts::Tell(Purpose purpose, const QString& text) {
    Dismiss();
    Open(purpose, {.Caption = QStringLiteral("Pelvista"),
                   .Text = text,
                   .Button1 = LangText(Text::Close),
                   .TakesKeys = false});
}

void Prompts::Tell(const QString& text) {
    Tell(Purpose::Notice, text);
}

void Prompts::TellValues(const ValueNotice& notice) {
    const auto words = [=, this] { return notice.Words(m_channel); };
    m_isStillSo = [words, told = words()] { return words() == told; };
    Tell(Purpose::Values, words());
}

void Prompts::OnValues() {
    if (m_box && m_purpose == Purpose::Values && !m_isStillSo())
        Dismiss();
}

void Prompts::TellConditions(const QStringList& unmet) {
    Tell(Purpose::Conditions, unmet.join(u'\n'));
}

void Prompts::OnConditions(const QStringList& unmet) {
    if (!m_box || m_purpose != Purpose::Conditions)
        return;
    if (unmet.isEmpty())
        Dismiss();
    else
        m_box->ChangeText(unmet.join(u'\n'));
}

bool Prompts::OnKey(InstrumentKey key) {
    const bool closes =
        m_box && IsNotice() && (key == InstrumentKey::Enter || key == InstrumentKey::Escape);
    if (closes)
        Dismiss();
    return closes;
}

void Prompts::OnAnswer(int answer) {
    if (!m_box)
        return;
    const bool yes = answer == CDLG_MessageBox::Button1;
    const bool takesPoint = m_purpose == Purpose::DacPoint && yes && m_channel.CanRecordDacPoint();
    if (takesPoint && !m_channel.IsGateAPeakAtTarget()) { // the question stays
        if (HasPointHeight())
            m_pointWanted = true;
        else
            m_channel.AutoGainGateA(true);
        return;
    }
    const bool hadFocus = !IsNotice() || m_box->isActiveWindow();
    m_box.reset();
    m_screen.Client()->setEnabled(true);
    if (hadFocus)
        m_screen.activateWindow();
    // The channel may have something to tell in its place.
    if (takesPoint)
        m_channel.AddDacPointAtPeak();
    else if (m_purpose == Purpose::DacPoint)
        m_channel.AutoGainGateA(false);
    else if (m_purpose == Purpose::DacLock && yes)
        m_curves.ToggleDacLock();
}

bool Prompts::HasPointHeight() const {
    return m_hadHeight.isValid() && m_hadHeight.elapsed() < 1000;
}

void Prompts::Refresh() {
    if (!m_box || m_purpose != Purpose::DacPoint)
        return;
    if (m_channel.IsGateAPeakAtTarget()) {
        m_hadHeight.start();
        if (m_pointWanted)
            return OnAnswer(CDLG_MessageBox::Button1);
    }
    m_pointWanted &= HasPointHeight();
    m_box->SetButton1Text(LangText(HasPointHeight() ? Text::Yes : Text::Set));
}
