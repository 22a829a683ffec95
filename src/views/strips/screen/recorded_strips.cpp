#include "views/strips/screen/recorded_strips.h"

#include "foundation/language.h"
#include "model/preferences.h"
#include "ui/pictures.h"
#include "ui/zoom.h"

#include <algorithm>

static constexpr ControlLayout StripScreenControls[] = {
    {.Id = CDLG_MultiStripPP::BackButton, .Factory = Make<CSmallButton>},
    {.Id = CDLG_MultiStripPP::OpenButton, .Factory = Make<CSmallButton>},
    {.Id = CDLG_MultiStripPP::SaveButton, .Factory = Make<CSmallButton>},
    {.Id = CDLG_MultiStripPP::DefectEditor, .Factory = Make<CCTL_DefectEdit>, .Visible = false},
    {.Id = CDLG_MultiStripPP::ModeHint, .Factory = Make<QLabel>},
};

CDLG_MultiStripPP::CDLG_MultiStripPP(const StripScreenKind& kind, QWidget* parent)
    : CRecordedScreen({.Controls = StripScreenControls, .SizeButtons = true}, parent), m_kind(kind),
      m_chart(GetAppPreferences().StripsOrientation == 1, Client()),
      m_editor(Control<CCTL_DefectEdit>(DefectEditor)) {
    m_options.setParent(Client());
    m_chart.VerticalInSight = kind.VerticalStrips;
    for (const auto& [id, icon] : {std::pair{BackButton, PictureId::Back},
                                   {OpenButton, PictureId::Open},
                                   {SaveButton, PictureId::Save}})
        Control<CSmallButton>(id).SetIcon(PictureIcon(icon), 20, 20);

    connect(&m_chart, &StripChart::ActiveStripChanged, this, [this] { RefreshMenuState(); });
    connect(&m_chart, &StripChart::Clicked, this, &CDLG_MultiStripPP::OnStripClicked);
    connect(&m_options, &StripOptions::AlignmentChanged, &m_markers, &StripMarkers::Refresh);
    connect(&m_chart, &StripChart::HintChanged, this,
            [this](Text hint) { SetText(ModeHint, LangText(hint)); });
    connect(&m_markers, &StripMarkers::ColumnShown, &m_camera, &StoredCamera::ShowRecordedFrame);
    connect(&m_editor, &CCTL_DefectEdit::Edited, &m_chart, &StripChart::UpdateStrips);
    connect(&m_editor, &CCTL_DefectEdit::Accepted, this, &CDLG_MultiStripPP::SelectDefect);
    connect(&m_editor, &CCTL_DefectEdit::Reverted, this, [this] { SelectDefect(-1); });
    connect(&m_editor, &CCTL_DefectEdit::Deleted, this, [this](int32_t id) {
        m_inspection->Defects.erase(id);
        SelectDefect(-1);
    });
}

CDLG_MultiStripPP::~CDLG_MultiStripPP() {
    m_work.Abandon(); // a save reads the inspection
    m_chart.CancelPick();
    hide();
}

void CDLG_MultiStripPP::OnInitDialog() {
    auto& hint = Control<QLabel>(ModeHint);
    StyleAsHint(hint);
    hint.setWordWrap(true);
    CRecordedScreen::OnInitDialog();
}

// --- Files

FileKind CDLG_MultiStripPP::InspectionKind() const {
    return {LangText(m_kind.FileTypeName), QString::fromUtf16(m_kind.Extension)};
}

const CPulrec* CDLG_MultiStripPP::RecordedChannel() const {
    if (!m_inspection)
        return nullptr;
    // The inspection has a GPS position only when all its channels have one.
    for (const Strip& strip : m_inspection->Strips)
        if (!strip.Settings().Gps)
            return &strip.Settings();
    return &StripAt(0).Settings();
}

void CDLG_MultiStripPP::SetInspection(std::unique_ptr<StripInspection> inspection) {
    m_chart.CancelPick();
    m_editor.ClearDefect();
    const auto former = std::exchange(m_inspection, std::move(inspection)); // its widgets go first
    m_chart.SetInspection(m_inspection.get());
    m_markers.CreatePanels();
    SetUpDefects();
    m_menu.SetMenu(Menu());
    RefreshTexts();
}

void CDLG_MultiStripPP::LoadInspection(const QString& path, const FileOpened& done) {
    LoadInJob(
        path, done,
        [path, format = m_kind.Format](JobContext& job) {
            return OpenStripFile(path, format, job);
        },
        [this, path](std::unique_ptr<StripInspection> inspection) {
            const auto longest = std::ranges::max_element(inspection->Strips, {}, &Strip::Count);
            m_camera.Open(path, {}, inspection->Pictures, longest->Count());
            SetInspection(std::move(inspection));
        },
        [this] {
            CheckLogic([this] { return m_inspection->HasTwoTraces(); },
                       [this](int16_t logic) {
                           m_inspection->SetLogic(logic);
                           for (int i = 0; i < std::ssize(m_inspection->Strips); ++i)
                               ChangeStrip(i, [] {});
                       });
        });
}

CDLG_MultiStripPP::FileJob CDLG_MultiStripPP::PrepareFile(const QString& path) {
    return [path, format = m_kind.Format, &inspection = *m_inspection](JobContext& job) {
        return SaveStripFile(path, format, inspection, job);
    };
}

void CDLG_MultiStripPP::OnFileSaved(const QString&) {
    m_inspection->DefectsInFile = m_inspection->Defects;
    KeepWork(File(), Evaluation());
}

// --- Menu and texts

std::vector<MenuEntry> CDLG_MultiStripPP::Menu() const {
    std::vector<MenuEntry> settings, views;
    for (int i = 0; m_inspection && i < std::ssize(m_inspection->Strips); ++i) {
        settings.push_back({Text::NoText, CmdStripSettings + i});
        if (!m_kind.OneChannel || StripAt(i).Type() == StripType::Fft) // its map has no view
            views.push_back({Text::NoText, CmdStripInView + i});
    }
    return {
        {Text::File,
         0,
         {{Text::Open, CmdOpen},
          {Text::Save, CmdSave},
          {Text::ExportImage, CmdExportImage},
          {Text::Print, CmdPrint},
          {},
          {Text::ExitItem, CmdExit}}},
        {Text::Settings, CmdSettingsMenu, settings},
        {Text::View, 0, {{Text::Pxvu, CmdCamera}, {Text::Gps, CmdGps}}},
        {Text::PostProcessingButton, CmdViewsMenu, views},
        {Text::DefectsHeading,
         CmdDefectsMenu,
         {{Text::AddManual, CmdAddDefect},
          {Text::AutoDetect, CmdAutoDetect},
          {Text::DeleteAll, CmdClearDefects},
          {Text::View, CmdDefectsTable},
          {Text::ShowDefects, CmdShowDefects}}},
    };
}

void CDLG_MultiStripPP::RefreshTexts() {
    for (int i = 0; m_inspection && i < std::ssize(m_inspection->Strips); ++i)
        for (const int first : {CmdStripSettings, CmdStripInView})
            m_menu.SetItemText(first + i, StripName(StripAt(i)));
    for (const auto& [id, text] : {std::pair{BackButton, Text::ExitItem},
                                   {OpenButton, Text::Open},
                                   {SaveButton, Text::Save}})
        FindControl(id)->setToolTip(LangText(text));
    m_options.Refresh();
    if (m_inspection)
        m_markers.Refresh();
    RefreshMenuState();
}

void CDLG_MultiStripPP::RefreshMenuState() {
    CRecordedScreen::RefreshMenuState();
    EnableControl(SaveButton, IsLoaded());
    for (const int id : {CmdExportImage, CmdSettingsMenu, CmdViewsMenu, CmdDefectsMenu})
        m_menu.EnableItem(id, IsLoaded());
    if (!m_inspection)
        return;
    const StripInspection& inspection = *m_inspection;
    for (int i = 0; i < std::ssize(inspection.Strips); ++i)
        m_menu.EnableItem(CmdStripInView + i, CanOpenStripInView(i));
    m_menu.EnableItem(CmdDefectsMenu, !m_kind.OneChannel || inspection.ActiveStrip == 0);
    m_menu.EnableItem(CmdAutoDetect, std::ranges::any_of(inspection.Strips, &Strip::IsSearched));
    for (const int id : {CmdClearDefects, CmdDefectsTable})
        m_menu.EnableItem(id, !inspection.Defects.empty());
    m_menu.CheckItem(CmdShowDefects, inspection.ShowDefects);
}

// --- Layout: the controls stand in a row above horizontal strips, in a column beside vertical ones

static constexpr int StripScreenMargin = 5;

void CDLG_MultiStripPP::OnSize(const QSize& size) {
    constexpr int Margin = StripScreenMargin, Gap = 6, ButtonHeight = 40;
    const int top = PlaceMenu() + Margin, buttonsTop = top + BannerSize.height() + Gap;
    const int pitch = (BannerSize.width() + Gap) / 3;
    for (int x = Margin; const int id : {BackButton, OpenButton, SaveButton})
        PlaceControl(id, {std::exchange(x, x + pitch), buttonsTop, pitch - Gap + 1, ButtonHeight});
    const int below = buttonsTop + ButtonHeight + Gap;
    const bool editorBeside = m_chart.Geometry().Vertical && m_kind.VerticalStrips <= 2;
    m_editor.SetTall(editorBeside);
    const QSize editor = m_editor.sizeHint();
    QRect strips = QRect(QPoint(), size).adjusted(Margin, top, -Margin, -Margin);
    if (editorBeside) {
        constexpr int HintHeight = 50;
        PlaceZoomed(m_options, {Margin, below, editor.width(), StripOptions::Height});
        const int hintTop = below + StripOptions::Height + Gap;
        PlaceControl(ModeHint, {Margin, hintTop, editor.width(), HintHeight});
        PlaceZoomed(m_editor, {{Margin, hintTop + HintHeight + Gap}, editor});
        strips.setLeft(Margin + editor.width() + Gap);
    } else {
        constexpr int OptionsWidth = 210;
        const int left = Margin + BannerSize.width() + 3 * Gap,
                  hintTop = top + StripOptions::Height;
        PlaceZoomed(m_editor, {{size.width() - Margin - editor.width(), top}, editor});
        const int right =
            std::min(left + OptionsWidth, size.width() - Margin - editor.width() - Gap);
        PlaceZoomed(m_options, {left, top, right - left, StripOptions::Height});
        PlaceControl(ModeHint, {Margin, hintTop, right - Margin, top + editor.height() - hintTop});
        strips.setTop(top + editor.height());
    }
    PlaceZoomed(m_chart, strips);
}

void CDLG_MultiStripPP::OnPaint(QPainter& painter) {
    PaintBanner(painter, {StripScreenMargin, DesignSize(m_menu).height() + StripScreenMargin},
                LangText(m_kind.Name));
}

// --- Commands

void CDLG_MultiStripPP::OnCommand(int id) {
    if (m_work.IsRunning() && id != IDCANCEL) // it has the inspection
        return;
    m_chart.CancelPick();
    const auto isOneOf = [&](int first) {
        return m_inspection && id >= first && id < first + std::ssize(m_inspection->Strips);
    };
    if (isOneOf(CmdStripSettings))
        OpenStripEdit(id - CmdStripSettings);
    else if (isOneOf(CmdStripInView))
        OpenStripInView(id - CmdStripInView);
    else if (id == CmdExportImage && m_inspection)
        BeginRangePick(m_markers, m_inspection->VisibleStrips(),
                       [this](ColumnRange range) { SaveStripsImage(range); });
    else if (!m_inspection || !OnDefectCommand(id))
        CRecordedScreen::OnCommand(id == BackButton   ? CmdExit
                                   : id == OpenButton ? CmdOpen
                                   : id == SaveButton ? CmdSave
                                                      : id);
}

void CDLG_MultiStripPP::OnKey(InstrumentKey key) {
    m_editor.OnKey(key);
    if (key == InstrumentKey::F9 || key == InstrumentKey::F11)
        OnCommand(CmdOpen);
    else if (key == InstrumentKey::F12)
        OnCommand(CmdSave);
    else
        CRecordedScreen::OnKey(key);
}
