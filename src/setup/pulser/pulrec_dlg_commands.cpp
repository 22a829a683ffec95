// What the operator asks of the pulser/receiver screen, by its buttons and by keys.

#include "foundation/language.h"
#include "link/devices/gps_receiver.h"
#include "link/instrument_link.h"
#include "model/channel/channel_fields.h"
#include "model/channel/settings_to_compare.h"
#include "model/preferences.h"
#include "setup/channel_files.h"
#include "setup/devices/gps_dialog.h"
#include "setup/pulser/pulrec_dlg_parts.h"
#include "ui/screen_tools.h"

// --- Buttons

void CPulrecDlg::OnCommand(int id) {
    if (id == IDCANCEL)
        OnCancel();
    else
        Press(PulserButton(id));
}

void CPulrecDlg::Press(PulserButton button) {
    if (!m_parts || !StateOf(button, Channel(), m_parts->State).CanPress())
        return;
    const auto run = [this, button] {
        Run(button);
        Refresh();
    };
    m_parts->Traces.EndLookingAround(); // or a trace would be kept that was only looked at
    // A scan and a file would take the tenth more for the range.
    if (button == PulserButton::Next ||
        (button == PulserButton::Save && Channel().Freeze == FreezeMode::Live))
        Channel().SetExtendedView(false);
    if (KeepsAScan(button))
        m_parts->KeepAScan.Then(m_parts->Live(), run,
                                button == PulserButton::Freeze ? nullptr : this);
    else
        run();
}

bool CPulrecDlg::KeepsAScan(PulserButton button) const {
    if (button == PulserButton::Freeze)
        return Channel().NextFreeze() != FreezeMode::Live;
    return button == PulserButton::Save || button == PulserButton::Print;
}

void CPulrecDlg::Run(PulserButton button) {
    using Popup = CParamPopup::Kind;
    Parts& parts = *m_parts;
    CPulrec& channel = Channel();
    switch (button) {
    case PulserButton::Close:
        // Over a recording it is called Cancel, and means that.
        return m_record ? EndDialog(IDCANCEL) : OnCancel();
    case PulserButton::Freeze:
        parts.Camera().CloseCamera();
        return channel.SetFreezeMode(channel.NextFreeze());
    case PulserButton::NextPage:
        return parts.Pages.ShowNextPage();
    case PulserButton::Dgs:
        parts.Dgs.Open();
        return parts.Pages.ShowFirstPage();
    case PulserButton::Save:
        Save();
        return;
    case PulserButton::Open:
        return OnOpen();
    case PulserButton::Print:
        return PrintChannel(this, channel, parts.Views());
    case PulserButton::Next:
        return OnApply();

    case PulserButton::InterfaceGate:
        return parts.Popups.Open(Popup::InterfaceEcho);
    case PulserButton::FiringLevel:
        return parts.Popups.Open(Popup::FiringLevel);
    case PulserButton::GainA:
        return parts.Popups.Open(Popup::GainA);
    case PulserButton::GainB:
        return parts.Popups.Open(Popup::GainB);
    case PulserButton::Dbmm:
        return parts.Popups.Open(Popup::Dbmm);
    case PulserButton::Averaging:
    case PulserButton::SpectrumAveraging:
        return parts.Popups.Open(Popup::Averaging);
    case PulserButton::PrfLock:
        return channel.SetPRFEnabled(!channel.PrfEnabled);
    case PulserButton::Reference:
        parts.State.LogarithmicReference = !parts.State.LogarithmicReference;
        return;
    case PulserButton::StandardLevel:
        parts.State.LogarithmicReference = false;
        return channel.EnableStandardLevel(!channel.HasStandardLevel());
    case PulserButton::MeasurementTools:
        parts.Tools.Run(this, channel, FindControl(int(button)));
        return parts.Pages.TakeParametersBack();
    case PulserButton::ViewA:
        return ToggleGateView(0);
    case PulserButton::ViewB:
        return ToggleGateView(1);
    case PulserButton::SpectrumMode:
        return parts.Traces.ToggleSpectrumMode();
    case PulserButton::Gps:
    case PulserButton::SpectrumGps:
        return parts.Gps ? parts.Gps->ShowPosition(this)
                         : ShowStoredGPSPosition(this, *channel.Gps);

    case PulserButton::Api:
        parts.State.ApiMode = !parts.State.ApiMode;
        return channel.BringGateABack();
    case PulserButton::Define:
        return parts.Api.Define();
    case PulserButton::Evaluate:
        return parts.Api.Evaluate();

    case PulserButton::MarkZ:
        return parts.Motor.MarkZ();
    case PulserButton::GoToZ:
        return parts.Motor.GoToZ();
    case PulserButton::GoToXY:
        return parts.Motor.GoToXY();

    case PulserButton::Curve1:
    case PulserButton::Curve2:
    case PulserButton::Curve3:
        return parts.Curves.ToggleSliders(int(button) - int(PulserButton::Curve1));
    case PulserButton::DacLock:
        return parts.Curves.ToggleDacLock();
    case PulserButton::OffsetUp:
    case PulserButton::OffsetDown:
        return parts.Curves.StepOffset(button == PulserButton::OffsetUp);
    case PulserButton::Template1:
    case PulserButton::Template2:
    case PulserButton::Template3:
        return parts.Curves.ToggleTemplateCurve(int(button) - int(PulserButton::Template1));
    case PulserButton::OffsetZero:
        return parts.Curves.ResetTemplateOffset();

    case PulserButton::DgsBlockGain:
    case PulserButton::DgsBackWallGain:
        return parts.Dgs.SetGain(button == PulserButton::DgsBlockGain);
    case PulserButton::DgsModify:
        return parts.Dgs.Modify();
    case PulserButton::DgsApply:
        return parts.Dgs.Apply();
    case PulserButton::DgsClose:
        if (!parts.Dgs.MayClose())
            return;
        parts.Dgs.Close();
        return parts.Pages.ShowFirstPage();
    }
}

// --- Keys

void CPulrecDlg::OnKey(InstrumentKey key) {
    Parts& parts = *m_parts;
    if (Channel().IsAutoGainRunning() || !isEnabled() || parts.Prompt.OnKey(key))
        return;
    // These open dialogs, which must not run inside the key's own handling.
    const auto later = [this](auto command) { QTimer::singleShot(0, this, command); };
    if (parts.State.FullScreen) {
        OnFullScreenKey(key);
    } else if (Channel().DgsPanelOpen) {
        if (key == InstrumentKey::Escape)
            return Press(PulserButton::DgsClose);
        parts.Dgs.OnKey(key);
    } else if (!parts.Curves.OnKey(key) && !parts.Api.OnKey(key) && !parts.Pages.OnKey(key)) {
        switch (key) {
        case InstrumentKey::Up:
        case InstrumentKey::Down:
            Channel().StepGain(key == InstrumentKey::Up);
            break;
        case InstrumentKey::F6:
            return Press(PulserButton::Freeze);
        case InstrumentKey::F7:
            return Press(PulserButton::NextPage);
        case InstrumentKey::F8:
            return Press(PulserButton::Next);
        case InstrumentKey::F9:
            return later([this] { ReopenOnFile(); });
        case InstrumentKey::F11:
            return later([this] { Press(PulserButton::Open); });
        case InstrumentKey::F12:
            return later([this] { Press(PulserButton::Save); });
        case InstrumentKey::Escape:
            return later([this] { m_record ? OnCancel() : Press(PulserButton::Close); });
        default:
            return;
        }
    }
    Refresh();
}

void CPulrecDlg::OnFullScreenKey(InstrumentKey key) {
    switch (key) {
    case InstrumentKey::F6:
        return Press(PulserButton::Freeze);
    case InstrumentKey::Left:
        return Channel().StepParamDown(Param::MeasValue);
    case InstrumentKey::Right:
        return Channel().StepParamUp(Param::MeasValue);
    case InstrumentKey::Up:
    case InstrumentKey::Down:
        return Channel().StepGain(key == InstrumentKey::Up);
    case InstrumentKey::Escape:
        return m_parts->Traces.SetFullScreen(false);
    default:
        return;
    }
}

// --- Tools

void CPulrecDlg::ToggleGateView(int gate) {
    CPulrec& channel = Channel();
    const bool on = !IsGateViewed(channel, gate);
    channel.LeaveFreeze();
    channel.SetTemplateMode(false);
    gate == 0 ? channel.SetGateAView(on) : channel.SetGateBView(on);
}

// --- Files

/// True when it wrote a settings file.
bool CPulrecDlg::Save() {
    if (m_parts->State.IsLive() && !SavesGpsPosition())
        Channel().Gps.reset();
    ChannelViews views = m_parts->Views();
    views.OpenedFile = File();
    const auto path = SaveChannel(this, Channel(), views, m_parts->Motor.ForSaving());
    m_parts->Motor.OnFileDialogEnded();
    if (path && m_parts->State.Source == ChannelSource::File)
        KeepWork(FileState(*path), Evaluation());
    return path.has_value();
}

bool CPulrecDlg::SaveSettingsFirst() {
    if (!HasSettingsInNoFile(Channel()))
        return true;
    const int answer = ModalMessageBox(this, LangText(Text::SaveSettingsQuestion),
                                       MessageIcon::Question, MessageButtons::YesNoCancel);
    if (answer == IDYES)
        Save(); // as a template, too
    return answer == IDNO || !HasSettingsInNoFile(Channel());
}

void CPulrecDlg::OnOpen() {
    const auto path =
        AskForChannelFile(this, ChannelFiles::SettingsAndTemplates, m_parts->State.Motorised);
    CameraFrameSet frames;
    if (path && !IsTemplateFile(*path))
        m_parts->Prompt.DismissNotice();
    const auto canBeRead = [&path] {
        CPulrec trial;
        trial.Recorded = true;
        return IsRead(LoadChannelFile(trial, *path));
    };
    if (path && (!canBeRead() || SaveSettingsFirst()) &&
        OpenChannelFile(this, Channel(), *path, &frames)) {
        m_parts->Motor.OnFileOpened(*path);
        ShowLoadedChannel();
        m_parts->OpenedPictures = std::move(frames);
    }
    m_parts->Motor.OnFileDialogEnded();
}

/// Shows a settings file in place of the live channel, which comes back afterwards.
void CPulrecDlg::ReopenOnFile() {
    const ScreenCode code = Setup().Code;
    const bool hasStep = code != ScreenCode::OwnWindow && code != ScreenCode::XYChannel &&
                         code != ScreenCode::FloorMapChannel && code != ScreenCode::MotorXYChannel;
    if (!hasStep || !StateOf(PulserButton::Open, Channel(), m_parts->State).CanPress())
        return;
    const auto path = AskForChannelFile(this, ChannelFiles::Settings);
    if (!path || ShowWindowOfFile(*path))
        return;
    m_chosenFile = *path;
    InstrumentLink().SendCalibrationKind(CalibrationKind::End);
    setEnabled(false);
    LeaveScreen(this, StageResult::OpenFile);
}

// --- Leaving

QStringList CPulrecDlg::UnmetConditionTexts() const {
    QStringList texts;
    for (const Text reason : UnmetConditions(Setup().Mask, Channel(), m_parts->Scanner()))
        texts << LangText(reason);
    return texts;
}

void CPulrecDlg::OnApply() {
    CPulrec& channel = Channel();
    if (const QStringList unmet = UnmetConditionTexts(); !unmet.isEmpty()) {
        // What has to be changed may be seen only then.
        const bool gateWaits =
            CurrentInstrument().IEAvailable && channel.At(Param::IEActive).IsCovered();
        if (ShowsAScanOfFile(channel) || gateWaits)
            channel.Unfreeze();
        if (m_parts->Notice.IsEmpty()) // else the next press tells them
            m_parts->Prompt.TellConditions(unmet);
        return;
    }
    if (m_record) {
        ApplySettings();
        emit Applied();
        return EndDialog(IDOK);
    }
    channel.Unfreeze();
    channel.SetTemplateMode(false);
    if (!m_parts->Notice.IsEmpty()) // he sees what is in force before he records with it
        return;
    m_parts->Motor.OnApply();
    setEnabled(false);
    LeaveScreen(this, StageResult::Next);
}

/// Esc and the cross are hit by accident, too.
void CPulrecDlg::LeaveRecording() {
    const QString question = SaveQuestion();
    if (question.isEmpty())
        return EndDialog(IDCANCEL);
    AfterKey(*this, [this, question] {
        const int apply =
            ModalMessageBox(this, question, MessageIcon::Question, MessageButtons::YesNoCancel);
        if (apply == IDYES)
            OnApply();
        else if (apply == IDNO)
            EndDialog(IDCANCEL);
    });
}

void CPulrecDlg::OnCancel() {
    if (!m_parts)
        return EndDialog(IDCANCEL);
    if (m_record)
        return LeaveRecording();
    if (m_parts->State.IsLive() && Channel().GetDacMode() == DacMode::Recording) {
        ModalMessageBox(this, LangText(Text::FinishDacRecording), MessageIcon::Error,
                        MessageButtons::Ok, LangText(Text::DacButton));
        return;
    }
    if (!m_parts->Dgs.MayClose())
        return;
    BeforeLoss(this, [this] {
        m_parts->Dgs.Close();
        m_parts->Traces.SetFullScreen(false);
        Channel().SendValue(Param::TofdMode, 0);
        m_parts->Motor.OnClose();
        LeaveScreen(this, StageResult::Back);
    });
}
