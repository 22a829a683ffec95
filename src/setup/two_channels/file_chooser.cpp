#include "setup/two_channels/file_chooser.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "link/data_record.h"
#include "setup/channel_file_kinds.h"
#include "setup/pulser/live_data.h"
#include "setup/two_channels/channel_pair.h"
#include "ui/message_box.h"
#include "ui/modal.h"
#include "ui/splitter.h"
#include "ui/theme.h"

#include <QLabel>

static FileListKind SettingsFileList() {
    enum { Plain, Motorised };
    const auto group = [](const QString& name) -> std::optional<int> {
        const QString extension = GetFileExtension(name).toLower();
        if (extension != u"prms" && extension != u"prmm")
            return {};
        return extension == u"prms" ? Plain : Motorised;
    };
    const auto type = [=](const QString& name) {
        return group(name) == Plain ? SettingsFileKind("prms").Description
                                    : LangText(Text::PulserReceiverSettingsFile);
    };
    return {.GroupOf = group, .TypeOf = type, .EmptyText = Text::NoSettingsFilesHere};
}

CDLG_MultiChFileSel::CDLG_MultiChFileSel() : CChannelListScreen(IdNext) {
    setWindowTitle(LangText(Text::ChannelSettingsFiles));
    MakeControls();
    connect(&m_silence, &SilenceWatch::Silent, &m_preview, &CCTL_AScanZ8M1::RefreshFromPulrec);
}

CDLG_MultiChFileSel::~CDLG_MultiChFileSel() {
    if (IsInitialised())
        StoreChannelList(m_list);
}

void CDLG_MultiChFileSel::MakeControls() {
    const int width = DesignSize().width(), half = (width - 15) / 2;
    const int bottom = ButtonPlace(0).top() - 5, top = bottom - half / 2 - 5;
    const int treeWidth = width * 35 / 100;
    Put(&m_tree, IdTree, {5, 5, treeWidth, top - 10});
    Put(&m_files, IdFiles, {treeWidth + 10, 5, width - treeWidth - 15, top - 10});
    AddControl(new CSplitter, IdSplitter);
    m_files.SetKind(SettingsFileList());

    Put(&m_preview, IdPreview, {half + 10, top, half, bottom - top});
    m_preview.EmptyText = Text::NoAScan;
    m_preview.GateDrag = m_preview.StateShown = m_preview.ExtendOnDoubleClick = false;
    m_preview.GainShown = true;

    QRect button(5, top, 140, 40);
    for (const int n : PairedChannels) {
        AddButton(IdSetTo + n, LangText(Text::SetToChannel).arg(n), button).SetFontSize(10);
        auto* label = new QLabel;
        Put(label, IdLabel + n, {button.right() + 10, button.top(), half - 150, button.height()});
        label->setFont(UiFont(9));
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        button.translate(0, 50);
    }
    AddButton(IdClear, LangText(Text::Clear), button).SetFontSize(10);
}

void CDLG_MultiChFileSel::OnInitDialog() {
    TakeKeys();
    m_tree.BeginAt(DefaultFolderOf(this));
    m_files.ListFolder(m_tree.SelectedFolder());
    m_files.setFocus();
    connect(&m_tree, &CFSTree::FolderSelected, this, [this](const QString& folder) {
        SetDefaultFolderOf(this, folder);
        m_files.ListFolder(folder);
        PreviewSelectedFile();
    });
    // A failure is told when the click has ended.
    connect(m_files.selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &CDLG_MultiChFileSel::PreviewSelectedFile, Qt::QueuedConnection);
    RecallChannelList(m_list);
    ReopenChannels(m_list.CollectActiveChannels());
    RequestSetUpRate();
    StreamForSetUp();
}

void CDLG_MultiChFileSel::OnSize(const QSize& size) {
    CChannelListScreen::OnSize(size);
    Control<CSplitter>(IdSplitter).SetPanes(&m_tree, &m_files);
}

// --- The preview

void CDLG_MultiChFileSel::PreviewSelectedFile() {
    const QString path = m_files.GetSelectedPath();
    if (path == m_selected.Path() && !m_selected.HasChanged())
        return; // it was another file that has come or gone
    m_selected = path.isEmpty() ? FileState() : FileState(path);
    ResultCode result = ResultCode::Ok;
    ShowPreview(path.isEmpty() ? nullptr : PreviewSettingsFile(path, result));
    if (!HasModalDialog(this))
        TellFailure(this, LangText(Text::FileNotOpened), path, result);
}

void CDLG_MultiChFileSel::ShowPreview(std::unique_ptr<CPulrec> channel) {
    m_preview.ClearTrace();
    m_preview.ShownWithoutTrace = channel != nullptr;
    m_preview.AttachPulrec(channel.get());
    m_previewed = std::move(channel);
    m_preview.RefreshFromPulrec();
    ShowChannels();
}

/// Only a channel that has the previewed file measures as its gates and range say.
void CDLG_MultiChFileSel::OnDataPacket(const CLinkDataRecord& record) {
    if (HasModalDialog(this)) // the question for the pulse rate comes before they are sent
        return;
    for (const CChannelSettingsEntry* entry : m_list.CollectActiveChannels())
        if (m_previewed && entry->FilePath == m_files.GetSelectedPath() &&
            !m_unloaded.contains(entry->Channel) && LiveData(*entry->Settings).Take(record)) {
            m_silence.Restart();
            return m_preview.ShowAScan(entry->Settings->CurrentAScan());
        }
}

void CDLG_MultiChFileSel::ShowPulserAlarm(const QString& message) {
    m_preview.ShowBlinkingMessage(message);
}

// --- The channels

void CDLG_MultiChFileSel::ReopenChannels(const std::vector<CChannelSettingsEntry*>& entries) {
    std::vector<std::pair<QString, ResultCode>> failures;
    QStringList changes;
    for (CChannelSettingsEntry* entry : entries) {
        const bool changed = HasFileChanged(*entry);
        if (const ResultCode result = ReopenChannel(*entry); result != ResultCode::Ok) {
            m_unloaded.insert(entry->Channel);
            failures.emplace_back(entry->FilePath, result);
        } else if (changed) {
            changes << LangText(Text::FileHasOtherSettings)
                           .arg(GetFileNameFromPath(entry->FilePath),
                                QString::number(entry->Channel));
        }
    }
    Listen();
    ShowChannels();
    QTimer::singleShot(0, this, [=, this] { // when there is a window to ask over
        for (const auto& [path, result] : failures)
            TellFailure(this, LangText(Text::FileNotOpened), path, result);
        if (!changes.isEmpty())
            ModalMessageBox(this, changes.join(u'\n'));
        UseChannels();
    });
}

void CDLG_MultiChFileSel::OnCommand(int id) {
    if (id == IdNext)
        OnNext();
    else if (id == IdClear)
        OnClear();
    else if (std::ranges::count(PairedChannels, id - IdSetTo))
        SetToChannel(id - IdSetTo);
    else
        CChannelListScreen::OnCommand(id);
}

/// He sees what the channels have now before he goes on with it.
void CDLG_MultiChFileSel::OnNext() {
    std::vector<CChannelSettingsEntry*> changed = m_list.CollectActiveChannels();
    std::erase_if(changed, [](const auto* entry) { return !HasFileChanged(*entry); });
    if (changed.empty())
        return Leave(StageResult::Next);
    ReopenChannels(changed);
}

void CDLG_MultiChFileSel::SetToChannel(int n) {
    CChannelSettingsEntry& entry = *m_list.GetChannel(n);
    const QString path = m_files.GetSelectedPath();
    if (!m_unloaded.contains(n) && HasOwnSettings(m_list, n, false) &&
        !Agrees(this, Text::LoseSettingsQuestion))
        return;
    if (const ResultCode result = AssignSettingsFile(path, entry); result != ResultCode::Ok)
        return TellFailure(this, LangText(Text::FileNotOpened), path, result);
    if (m_unloaded.erase(n)) // they may be of the other unit
        entry.Offset = entry.TofdBase = 0;
    UseChannels();
}

void CDLG_MultiChFileSel::OnClear() {
    const bool loses = std::ranges::any_of(PairedChannels, [this](int n) {
        return !m_unloaded.contains(n) && HasOwnSettings(m_list, n, true);
    });
    if (loses && !Agrees(this, Text::LoseSettingsQuestion))
        return;
    m_list.ResetEntries();
    m_unloaded.clear();
    UseChannels();
}

void CDLG_MultiChFileSel::UseChannels() {
    Listen();
    ShowChannels();
    if (m_unloaded.empty() && CheckPrfConsistency())
        SendAllChannelParams();
}

void CDLG_MultiChFileSel::ShowChannels() {
    for (const int n : PairedChannels) {
        const CChannelSettingsEntry& entry = *m_list.GetChannel(n);
        const QString name = GetFileNameFromPath(entry.FilePath);
        SetText(IdLabel + n, !entry.Active            ? LangText(Text::ChannelNotUsed).arg(n)
                             : m_unloaded.contains(n) ? LangText(Text::NotLoaded).arg(name)
                                                      : name);
        FindControl(IdLabel + n)->setToolTip(entry.FilePath);
        EnableControl(IdLabel + n, entry.Active);
        EnableControl(IdSetTo + n, m_previewed != nullptr);
    }
    const bool any = m_list.FirstActiveChannel() != 0;
    EnableControl(IdClear, any);
    EnableControl(IdNext, any && m_unloaded.empty());
}
