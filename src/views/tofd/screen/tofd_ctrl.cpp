#include "views/tofd/screen/tofd_ctrl.h"

#include "ui/display_services.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "views/tofd/screen/items.h"
#include "views/tofd/screen/picks.h"

#include <QPainter>

CTOFDPPCtrl::CTOFDPPCtrl(QWidget* parent) : CCTLT_BaseScan(parent) {
    ScrollStep = 30;
    connect(this, &CCTLT_BaseScan::Scrolled, this, &CTOFDPPCtrl::Changed);
    connect(this, &CCTLT_BaseScan::ColumnSelected, this, &CTOFDPPCtrl::Changed);
}

CTOFDPPCtrl::~CTOFDPPCtrl() {
    blockSignals(true); // the dialog may be half gone
    SetData(nullptr);
}

// --- The scan

std::unique_ptr<LineScanData> CTOFDPPCtrl::ExchangeData(std::unique_ptr<LineScanData> scan) {
    Q_ASSERT(!scan || dynamic_cast<TofdData*>(scan.get()));
    if (m_data)
        CancelPick();
    m_band.reset();
    BindData(scan.get());
    std::unique_ptr<LineScanData> former = std::move(m_data);
    m_data.reset(static_cast<TofdData*>(scan.release()));
    Refresh();
    return former;
}

void CTOFDPPCtrl::Change(const std::function<void(TofdData&)>& change) {
    if (!m_data)
        return;
    CancelPick();
    const WaitCursor busy;
    change(*m_data);
    Refresh();
}

void CTOFDPPCtrl::Refresh() {
    const QPoint first(FirstColumn(), FirstRow());
    // The width of the picture depends on whether there is an A-scan beside it.
    if (m_data)
        SelectColumn(m_data->View.CursorColumn);
    ScrollTo(first.x(), first.y());
    update();
    emit Changed();
}

void CTOFDPPCtrl::ShowLiveColumns() {
    ScrollTo(m_data->FollowHead(FirstColumn(), PictureSize().width()));
    Redraw();
}

// --- What is in sight

TofdSight CTOFDPPCtrl::Sight() const {
    return {
        *m_data, ClientSize(), {FirstColumn(), FirstRow()}, TofdData::ViewHeight, ZoomOf(*this)};
}

QSize CTOFDPPCtrl::PictureSize() const {
    return {m_data ? Sight().Seen.width() : PictureRect().width(), TofdData::ViewHeight};
}

QRect CTOFDPPCtrl::PictureRect() const {
    return m_data ? Sight().Area : ClientRect().marginsRemoved(TofdSight::Around * ZoomOf(*this));
}

bool CTOFDPPCtrl::HasRoomBelowLateralWave() const {
    constexpr int LeastRows = 20;
    if (!m_data || TotalRows() == TofdData::ViewHeight)
        return true;
    const int row = m_data->SampleToRow(m_data->Geometry().LateralWaveSample().value_or(0));
    return row - FirstRow() < TofdData::ViewHeight - LeastRows;
}

// --- Picks

const TofdPick* CTOFDPPCtrl::OwnPick() const {
    return dynamic_cast<const TofdPick*>(Pick());
}

void CTOFDPPCtrl::BeginMeasurement(Measurement kind) {
    if (!m_data || std::ssize(m_data->Measurements) >= TofdData::MaxMeasurements)
        return;
    EndAScanRecovery();
    if (kind == Measurement::Height)
        BeginPick(std::make_unique<HeightPick>(*this));
    else if (m_data->IsLinearized())
        BeginPick(std::make_unique<RowLengthPick>(*this));
    else
        BeginPick(std::make_unique<ArcLengthPick>(*this));
}

void CTOFDPPCtrl::AddMeasurement(QPoint from, QPoint to) {
    m_data->Measurements.push_back({.Column1 = from.x(),
                                    .Sample1 = m_data->SampleAtRow(from.x(), from.y()),
                                    .Column2 = to.x(),
                                    .Sample2 = m_data->SampleAtRow(to.x(), to.y())});
    Refresh();
}

void CTOFDPPCtrl::SwitchOn(WaveTool tool) {
    CancelPick(); // which may bring something back
    if (tool == WaveTool::Removal ? m_data->IsLateralWaveRemoved() : m_data->IsStraightened())
        return;
    auto pick = std::make_unique<WindowPick>(*this, tool);
    Change([](TofdData& scan) {
        scan.View.CursorColumn = -1;
        scan.EndStraightening();
    });
    BeginPick(std::move(pick));
}

void CTOFDPPCtrl::BeginZeroLinePick() {
    BeginPick(std::make_unique<ZeroLinePick>(*this));
}

// --- The A-scan view

bool CTOFDPPCtrl::NeedsAScanView() const {
    return m_data && !m_data->IsLinearized() &&
           (Pick() || SelectedColumn() >= 0 || m_popupHasAScan);
}

void CTOFDPPCtrl::ShowColumnAScan(int column) {
    const bool marked = m_data->View.CalibrationPicked;
    ShowAScanOf(column, marked ? m_data->Geometry().LateralWaveSample() : std::nullopt, {});
}

void CTOFDPPCtrl::ShowAScanOf(int column, std::optional<int> sample1, std::optional<int> sample2) {
    CCTL_AScanZ8M1* view = AScanView();
    if (!view)
        return;
    const float last = float(std::max(m_data->SampleCount() - 1, 1));
    for (int id = 0; const std::optional<int> sample : {sample1, sample2})
        view->Drawing.Cursors[id++] = {.Visible = sample.has_value(),
                                       .Position = float(sample.value_or(0)) / last};
    const std::vector<int32_t> ordinates = m_data->Ordinates(column);
    view->SetTrace({ordinates.begin(), ordinates.end()});
    view->update();
}

// --- Drawing

void CTOFDPPCtrl::DrawContents(QPainter& painter) {
    painter.fillRect(rect(), m_data ? ThemeColor(ThemeImageBackground) : Qt::white);
    if (!m_data)
        return;
    const TofdSight sight = Sight();
    DrawTofdScan(painter, *m_data, m_data->ShownPicture(), sight);
    DrawOverlay(painter);
    DrawColumnLine(painter, sight, SelectedColumn());
    DrawMeasurements(painter, *m_data, sight);
    StoreLabels();
    DrawProbes(painter);
    if (m_band) {
        painter.setPen(TofdMarkColor);
        painter.setBrush(QColor(16, 0, 0, 20));
        painter.drawRect(QRect::span(m_band->p1(), m_band->p2()).adjusted(0, 0, -1, -1));
    }
}

/// Files hold them, whatever the window's size is, where they are in one of 800 x 600.
void CTOFDPPCtrl::StoreLabels() {
    constexpr int Width = 754;
    const TofdSight sight(*m_data, QSize(Width, TofdData::ViewHeight).grownBy(TofdSight::Around),
                          {FirstColumn(), FirstRow()}, TofdData::ViewHeight);
    for (size_t i = 0; const QRect& label : PlaceMeasurementLabels(*m_data, sight))
        m_data->Measurements[i++].Label = label;
}

void CTOFDPPCtrl::DrawProbes(QPainter& painter) const {
    constexpr int Size = 16;
    const auto& head = m_data->LiveHead();
    if (!head)
        return;
    const TofdSight sight = Sight();
    PictureIcon(head->OnMap ? PictureId::ProbeOnScan : PictureId::ProbeOffScan)
        .paint(&painter, sight.XOf(head->Column) - Size / 2, sight.Area.bottom() + 2, Size, Size);
}

QImage CTOFDPPCtrl::RenderMeasurementSnapshot(size_t index) const {
    QImage snapshot = BlankReportPicture(ClientSize());
    QPainter painter(&snapshot);
    DrawTofdScan(painter, *m_data, m_data->Picture(), Sight());
    DrawMeasurements(painter, *m_data, Sight(), index);
    return snapshot;
}
