#include "views/scan/defects/line_scan_defects.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/round.h"
#include "ui/display_services.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/zoom.h"
#include "views/scan/defects/defect_edit.h"
#include "views/scan/defects/defect_export.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/search_texts.h"

#include <QEvent>

namespace line_defects {
using enum CDLG_LineScanDefects::ControlId;

constexpr ControlLayout Parts[] = {
    {.Id = Table, .Factory = Make<CCTL_DefectsTable>},
    {.Id = EditPanel, .Factory = Make<CCTL_DefectEdit>},
    {.Id = AScanView, .Factory = Make<CCTL_AScanZ8M1>, .Visible = false},
    {.Id = LabelsBox, .Factory = Make<QCheckBox>},
};
constexpr DialogLayout Layout = {.Controls = Parts};

struct Button {
    int Id;
    Text Caption;
    PictureId Icon = {};
};
/// In two rows.
constexpr Button Buttons[] = {
    {AddManualButton, Text::AddManual},           {AutoDetectButton, Text::AutoDetect},
    {DeleteAllButton, Text::DeleteAll},           {ExportButton, Text::ExportToExcel},
    {CloseButton, Text::Close, PictureId::Close}, {SaveButton, Text::Save, PictureId::Save},
    {LoadButton, Text::Open, PictureId::Open},    {PrintButton, Text::Print, PictureId::Print},
};
} // namespace line_defects

CDLG_LineScanDefects::CDLG_LineScanDefects(CCTLT_BaseScan& view, LineScanDefectsSetup setup)
    : CDialogNC(line_defects::Layout, view.window()), m_view(view), m_setup(std::move(setup)),
      m_table(Control<CCTL_DefectsTable>(Table)), m_edit(Control<CCTL_DefectEdit>(EditPanel)) {
    for (const line_defects::Button& row : line_defects::Buttons) {
        auto* button = new CSmallButton;
        if (row.Icon != PictureId::None)
            button->SetIcon(PictureIcon(row.Icon), 16, 14);
        AddControl(button, row.Id);
    }
    auto& ascan = Control<CCTL_AScanZ8M1>(AScanView);
    ascan.setAttribute(Qt::WA_TransparentForMouseEvents); // it only shows
    Control<QCheckBox>(LabelsBox).setChecked(true);
    SetGrowth(Growth::WithWindow);
    SetSizeLimits({800, 600});
    setGeometry(parentWidget()->geometry());
    setWindowModality(Qt::WindowModal);
    TakeKeys({.ArrowsOnPress = true, .ArrowCapture = true});
    m_borrowed.emplace(view, *Client(), ascan);
    ConnectParts();
}

CDLG_LineScanDefects::~CDLG_LineScanDefects() {
    if (!m_borrowed)
        return;
    const QSignalBlocker silent(m_view); // the screen is going, too
    GiveViewBack();
}

QString CDLG_LineScanDefects::SaveQuestion() const {
    if (!m_borrowed || Scan().LastSearch.Are(Scan().Defects) ||
        (Scan().Defects.empty() && FilePath().isEmpty()))
        return {};
    const QString question = FileWork::SaveQuestion();
    return question.isEmpty() || File().IsGone() ? question : LangText(Text::SaveDefectsQuestion);
}

QByteArray CDLG_LineScanDefects::Evaluation() const {
    constexpr float Thousandths = 1000; // an end that went there and back may miss by a hair
    FileWriter work;
    for (const auto& [id, defect] : Scan().Defects) {
        for (const float end : {defect.Start, defect.End})
            work.Write(int32_t(RoundToInt(end * Thousandths)));
        work.Write(id);
        work.Write(defect.ChannelMask);
        work.Write(defect.Status);
    }
    return work.Bytes();
}

void CDLG_LineScanDefects::OnCancel() {
    BeforeLoss(this, [this] { CDialogNC::OnCancel(); });
}

void CDLG_LineScanDefects::done(int result) {
    GiveViewBack();
    CDialogNC::done(result);
}

void CDLG_LineScanDefects::GiveViewBack() {
    m_work.Abandon();
    disconnect(&m_view, nullptr, this, nullptr);
    m_edit.ClearDefect();
    m_table.ForgetDefects();
    m_borrowed.reset();
    Control<CCTL_AScanZ8M1>(AScanView).AttachPulrec(nullptr);
}

void CDLG_LineScanDefects::ConnectParts() {
    using Dialog = CDLG_LineScanDefects;
    connect(&m_table, &CCTL_DefectsTable::DefectSelected, &m_view, &CCTLT_BaseScan::SelectDefect);
    connect(&m_table, &CCTL_DefectsTable::StatusChanged, this, [this](int32_t id) {
        if (id == m_edit.CurrentDefect())
            m_edit.TakeStatus();
        m_view.update();
    });

    connect(&m_view, &CCTLT_BaseScan::DefectSelected, this, &Dialog::OnDefectSelected,
            Qt::QueuedConnection);
    connect(&m_view, &CCTLT_BaseScan::DefectCancelled, this, [this] { ShowManualPick(false); });
    connect(&m_view, &CCTLT_BaseScan::DefectAdded, this, [this](int32_t id) {
        MergeWhatOverlaps(id);
        ShowDefects();
        ShowManualPick(false);
    });

    connect(&m_edit, &CCTL_DefectEdit::Edited, this, &Dialog::OnDefectEdited);
    connect(&m_edit, &CCTL_DefectEdit::Reverted, this, [this] { Select(-1); });
    connect(&m_edit, &CCTL_DefectEdit::Accepted, this, [this](int32_t id) {
        Scan().SelectedDefect = id;
        KeepEdit();
    });
    connect(&m_edit, &CCTL_DefectEdit::Deleted, this, [this](int32_t id) {
        Scan().Defects.erase(id);
        ShowDefects();
    });
}

// --- Opening

void CDLG_LineScanDefects::Detect(std::optional<float> limit) {
    TakeScan();
    show();
    QTimer::singleShot(0, this, [this, limit] {
        if (m_borrowed)
            AutoDetect(limit);
    });
}

void CDLG_LineScanDefects::TakeScan() {
    SetTexts();
    LineScanData& scan = Scan();
    scan.ShowDefects = true;
    m_edit.SetUp(scan.Defects, {.ScanLength = scan.ScanLength,
                                .PositionStep = scan.GetScale(),
                                .Imperial = scan.Imperial,
                                .NegativeDirection = scan.UsesDepthMerge(),
                                .LastSearch = &scan.LastSearch});
    KeepWork(File(), Evaluation());
    ShowDefects();
    m_table.SetupColumns(ColumnsOf(m_setup.Kind.Table, scan.Imperial));
}

// --- Look

void CDLG_LineScanDefects::SetTexts() {
    const QString list = GetFileNameFromPath(FilePath());
    setWindowTitle(Scan().NameIn(list.isEmpty() ? LangText(Text::DefectsTitle) : list));
    SetText(LabelsBox, LangText(Text::ShowLabels));
    for (const line_defects::Button& button : line_defects::Buttons)
        SetText(button.Id, LangText(button.Caption));
}

/// A larger window shares its height between the table and the scan.
void CDLG_LineScanDefects::OnSize(const QSize& size) {
    constexpr int Margin = 8, Gap = 6, ButtonHeight = 40, ViewHeight = 220, TableHeight = 150;
    const QRect area = QRect({}, size).marginsRemoved({Margin, Margin, Margin, Margin});
    QRect panel({}, m_edit.sizeHint());
    panel.moveBottomRight(area.bottomRight());
    PlaceZoomed(m_edit, panel);
    PlaceControl(AScanView, panel);

    const int above = panel.top() - area.top() - 2 * Margin;
    const int viewHeight = ViewHeight + std::max(above - ViewHeight - TableHeight, 0) / 2;
    PlaceZoomed(m_table, {area.left(), area.top(), area.width(), above - viewHeight});
    PlaceZoomed(m_view, {area.left(), panel.top() - Margin - viewHeight, area.width(), viewHeight});

    const int pitch = std::min((panel.left() - area.left()) / 4, 180);
    PlaceControl(LabelsBox, {area.left(), panel.top(), 2 * pitch, 24});
    for (int i = 0; const line_defects::Button& button : line_defects::Buttons) {
        const int top = area.bottom() + 1 - ButtonHeight - (i < 4 ? ButtonHeight + Gap : 0);
        PlaceControl(button.Id, {area.left() + i++ % 4 * pitch, top, pitch - Gap, ButtonHeight});
    }
}

bool CDLG_LineScanDefects::event(QEvent* event) {
    if (event->type() == QEvent::LanguageChange && !m_borrowed)
        return true; // it was closed, and none of its parts has a scan any more
    const bool handled = CDialogNC::event(event);
    if (event->type() == QEvent::LanguageChange)
        SetTexts();
    // The screen, which has a hole where its view was, stays behind this window.
    const bool moved = event->type() == QEvent::Move || event->type() == QEvent::Resize;
    if (moved && isVisible() && parentWidget()->windowState() == Qt::WindowNoState)
        parentWidget()->setGeometry(geometry());
    return handled;
}

// --- The defects

/// After defects have come or gone.
void CDLG_LineScanDefects::ShowDefects(int32_t selected) {
    m_table.SetDefects(Scan().Defects);
    Select(selected);
}

/// In picture, table and panel alike.
void CDLG_LineScanDefects::Select(int32_t id) {
    Scan().SelectedDefect = id;
    m_table.SelectDefect(id);
    m_table.FillRows();
    m_edit.ShowDefect(id);
    m_view.update();
}

void CDLG_LineScanDefects::OnDefectSelected(int32_t id) {
    // Posted: something else may have happened since.
    if (!m_borrowed || id != Scan().SelectedDefect || id == m_edit.CurrentDefect())
        return;
    m_view.Redraw();
    if (!m_edit.IsModified())
        return Select(id);
    KeepEdit();
}

void CDLG_LineScanDefects::KeepEdit() {
    const int32_t id = m_edit.CurrentDefect();
    if (!m_edit.HasNewEnds() || MergeWhatOverlaps(id)) // the selection goes to what remains
        return ShowDefects(Scan().SelectedDefect);
    Scan().SelectedDefect = id; // it can still be corrected, or taken back
    m_table.SelectDefect(id);
    m_view.update();
}

/// Widening a defect over its neighbour is meant. Where it takes several, or the operator's own
/// work, an end may only have been mistyped: false when he doesn't want that.
bool CDLG_LineScanDefects::MergeWhatOverlaps(int32_t id) {
    const std::vector<int32_t> together = Scan().DefectsThatOverlap(id);
    const auto isOwnWork = [&](int32_t each) {
        return each != id && !Scan().LastSearch.Hold(Scan().Defects.at(each));
    };
    const bool ask = together.size() > 2 || std::ranges::any_of(together, isOwnWork);
    if (ask && ModalMessageBox(this, LangText(Text::MergeDefectsQuestion).arg(together.size()),
                               MessageIcon::Question, MessageButtons::YesElseNo) != IDYES)
        return false;
    Scan().MergeDefects(id);
    return true;
}

void CDLG_LineScanDefects::OnDefectEdited(int32_t id) {
    Scan().EvaluateDefect(Scan().Defects.at(id));
    m_table.FillRows();
    m_view.update();
}

void CDLG_LineScanDefects::ShowManualPick(bool on) {
    FindControl(AScanView)->setVisible(on);
    m_edit.setVisible(!on);
}

void CDLG_LineScanDefects::AutoDetect(std::optional<float> limit) {
    if (!MayReplaceDefects(this, Scan().Defects, Scan().LastSearch))
        return;
    const WaitCursor busy;
    Scan().AutoDetectDefects(limit);
    ShowDefects();
}

// --- Commands

void CDLG_LineScanDefects::OnCommand(int id) {
    if (id == CloseButton || id == IDCANCEL)
        return OnCancel();
    if (!m_borrowed || IsBusy())
        return;
    m_view.CancelPick();
    switch (id) {
    case AddManualButton:
        ShowManualPick(true);
        return m_view.BeginManualDefect();
    case AutoDetectButton:
        if (std::optional<float> limit; m_setup.AskLimit(this, limit))
            AutoDetect(limit);
        return;
    case DeleteAllButton:
        if (Scan().Defects.empty())
            return;
        return BeforeLoss(this, [this] {
            Scan().ClearDefects();
            ShowDefects();
        });
    case ExportButton:
        return ExportDefects(this, m_setup.Folder, Scan().Defects, m_table.Columns(),
                             TableHeading(Scan().LastSearch, m_setup.InspectionName));
    case SaveButton:
        return AskAndSave();
    case LoadButton:
        return AskAndLoad();
    case PrintButton:
        return Print();
    case LabelsBox:
        m_view.ShowDefectLabels = Control<QCheckBox>(LabelsBox).isChecked();
        return m_view.update();
    default:
        return;
    }
}

void CDLG_LineScanDefects::OnKey(InstrumentKey key) {
    if (IsBusy())
        return;
    switch (key) {
    case InstrumentKey::F11:
        return OnCommand(LoadButton);
    case InstrumentKey::F12:
        return OnCommand(SaveButton);
    case InstrumentKey::Escape:
        return OnCancel();
    case InstrumentKey::Up:
    case InstrumentKey::Down:
        return m_table.StepSelection(key == InstrumentKey::Up ? -1 : 1);
    default:
        return m_edit.OnKey(key);
    }
}
