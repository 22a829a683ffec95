#include "setup/template_manager.h"

#include "ascan/ascan_colors.h"
#include "foundation/exceptions.h"
#include "foundation/file_reader.h"
#include "foundation/file_writer.h"
#include "foundation/language.h"
#include "foundation/result_info.h"
#include "model/channel/pulrec.h"
#include "model/template_data.h"
#include "platform/drives.h"
#include "setup/channel_file_kinds.h"
#include "tools/color_palette.h"
#include "ui/buttons.h"
#include "ui/gray_cover.h"
#include "ui/message_box.h"
#include "ui/progress.h"
#include "ui/theme.h"

#include <QFileInfo>
#include <QLabel>

#include <cerrno>

static constexpr ControlLayout TemplateControls[] = {
    {.Id = CDLG_TemplateManager::Label, .Factory = Make<QLabel>, .TextId = Text::SelectColor},
    {.Id = CDLG_TemplateManager::Palette, .Factory = Make<CCTL_ColorPalette>},
    {.Id = CDLG_TemplateManager::Save, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};

CDLG_TemplateManager::CDLG_TemplateManager(QWidget* parent, CPulrec& channel)
    : CDialogNC({.Controls = TemplateControls, .CaptionId = Text::SaveTemplate}, parent),
      m_channel(channel) {
    ResizeClient({300, 250});
    PlaceControl(Label, {30, 12, 240, 20});
    Control<QLabel>(Label).setFont(UiFont(11));
    Control<QLabel>(Label).setAlignment(Qt::AlignCenter);
    PlaceControl(Palette, {75, 40, 150, 150});
    Control<CCTL_ColorPalette>(Palette).SetSchemeColors(AScanTemplate);
    PlaceControl(Save, {33, 205, 100, 35});
    PlaceControl(IDCANCEL, {167, 205, 100, 35});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(Save), &Control<CSmallButton>(IDCANCEL)}, 12);
}

CDLG_TemplateManager::~CDLG_TemplateManager() = default;

void CDLG_TemplateManager::OnInitDialog() {
    CentreWindow();
    TakeKeys({.ArrowCapture = true});
}

bool CDLG_TemplateManager::ChooseFile() {
    for (;;) {
        m_existing.reset();
        const auto path = ShowSaveFileDialog(Asker(), {.Folder = PulserReceiverFolder(),
                                                       .Kinds = {TemplateFileKind()},
                                                       .Prefix = QStringLiteral("TMPL"),
                                                       .Title = SelectFileTitle(),
                                                       .AskToReplace = false});
        if (!path)
            return false;
        m_path = *path;
        const QFileInfo file(m_path);
        m_time = file.lastModified();
        if (!file.exists())
            return true;

        CDLG_MessageBox question(Asker());
        question.SetContent({.Caption = QStringLiteral("Pelvista"),
                             .Text = file.fileName() + u' ' + LangText(Text::AddOrReplaceQuestion),
                             .Button1 = LangText(Text::Add),
                             .Button2 = LangText(Text::Replace),
                             .Cancel = true,
                             .Button1Keys = {InstrumentKey::F1, InstrumentKey::Enter},
                             .Button2Keys = {InstrumentKey::F2}});
        question.DoModal();
        if (question.Answer() != CDLG_MessageBox::Button1)
            return question.Answer() == CDLG_MessageBox::Button2;
        const auto refusal = OpenExistingFile();
        if (!refusal)
            return true;
        ModalMessageBox(Asker(), LangText(*refusal), MessageIcon::Error);
    }
}

/// Reading fits some values to their limits, such as an idle interface gate to a short range. So a
/// file is compared with what would be read of the channel.
static bool HasSetupOf(const CTemplateData& file, const CPulrec& channel) {
    FileWriter saved;
    channel.WriteRecord(saved, {.IncludeDgs = true});
    FileReader record(saved.Bytes());
    CPulrec setup;
    setup.Recorded = true;
    const ResultCode read = GuardFileOperation([&] { return setup.ReadRecord(record, {}); });
    return read == ResultCode::Ok && file.MatchesSetup(setup);
}

std::optional<Text> CDLG_TemplateManager::OpenExistingFile() {
    CPulrec setup;
    setup.Recorded = true; // looking into a file must not change the stored set-ups
    CTemplateData file(setup);
    if (file.LoadFile(m_path) != ResultCode::Ok)
        return Text::TemplateFileFailed;
    const bool sameLength =
        file.Entries.empty() || file.SampleCount == m_channel.CurrentAScan().SampleCount();
    const bool sameSamples = file.Entries.empty() || file.SampleScale() == m_channel.SampleScale();
    if (!HasSetupOf(file, m_channel) || !sameLength || !sameSamples)
        return Text::TemplateHasOtherSettings;
    if (file.Entries.size() >= CTemplateData::MaxEntries)
        return Text::TemplateIsFull;
    file.Channel = &m_channel; // it is written with the gates as they are now
    m_existing = std::make_unique<CTemplateData>(std::move(file));
    return {};
}

ResultCode CDLG_TemplateManager::SaveFile(CTemplateData& file) {
    if (Answers(m_path) && QFileInfo::exists(m_path) &&
        QFileInfo(m_path).lastModified() != m_time) {
        KeepResultDetail(ResultCode::SystemError, EEXIST);
        return ResultCode::SystemError;
    }
    return file.SaveFile(m_path, SaverOf(this));
}

void CDLG_TemplateManager::OnSave() {
    const bool adding = m_existing != nullptr;
    CTemplateData file = adding ? *m_existing : CTemplateData(m_channel);
    const size_t before = file.Entries.size();
    file.AddEntry(m_channel.CurrentAScan(),
                  AScanTemplate + Control<CCTL_ColorPalette>(Palette).Selected());
    const bool hasCurve = file.Entries.size() > before;
    const ResultCode result = hasCurve ? SaveFile(file) : ResultCode::NotSupported;
    if (result == ResultCode::Ok) {
        if (adding)
            ModalMessageBox(this, LangText(Text::AddedToTemplate), MessageIcon::Information);
        return EndDialog(IDOK);
    }
    const QString what = LangText(adding ? Text::TemplateFileFailed : Text::TemplateNotSaved);
    if (hasCurve)
        TellFailure(this, what, m_path, result);
    else
        TellFailure(this, what, m_path, LangText(Text::NoAScanHere));
    if (!hasCurve || !ChooseFile())
        EndDialog(IDCANCEL);
}

void CDLG_TemplateManager::OnCommand(int id) {
    if (id == Save || id == IDOK)
        OnSave();
    else
        CDialogNC::OnCommand(id);
}

void CDLG_TemplateManager::OnKey(InstrumentKey key) {
    auto& palette = Control<CCTL_ColorPalette>(Palette);
    if (key == InstrumentKey::Left || key == InstrumentKey::Right)
        palette.SetSelected((palette.Selected() + (key == InstrumentKey::Right ? 1 : 5)) % 6);
    else
        CDialogNC::OnKey(key);
}

bool SaveTemplate(QWidget* screen, CPulrec& channel) {
    CDLG_TemplateManager manager(screen, channel);
    return manager.ChooseFile() && DoModalOverGrayCover(screen, manager) == IDOK;
}
