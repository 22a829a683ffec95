#include "views/bscan/bscan_ctrl.h"

#include "foundation/number_text.h"
#include "foundation/value_texts.h"

/// Two cursors, one after the other: columns for a length, rows for a thickness. Cancelled, it
/// leaves those that were there.
class CursorPick : public LineScanPick {
public:
    CursorPick(CBScanCtrl& view, CBScanCtrl::CursorPair pair)
        : LineScanPick(view), m_scan(view), m_pair(pair) {}
    void Begin() override {
        m_before = {Cursor(0), Cursor(1)};
        m_scan.ClearCursors(m_pair);
    }
    bool ScrollsAtEdge() const override { return m_pair == CBScanCtrl::Length; }
    Text Hint() const override {
        if (m_pair == CBScanCtrl::Length)
            return m_step == 0 ? Text::PickFirstPosition : Text::PickSecondPosition;
        return m_step == 0 ? Text::PickFirstDepth : Text::PickSecondDepth;
    }
    void Move(QPoint place) override {
        Cursor(m_step) = m_pair == CBScanCtrl::Length ? place.x() : place.y();
        emit m_scan.CursorsMoved(m_pair);
    }
    bool Click() override {
        if (std::exchange(m_step, 1) == 1)
            return true;
        Cursor(1) = Cursor(0);
        emit m_scan.CursorsMoved(m_pair);
        return false;
    }
    void Cancel() override {
        for (const int index : {0, 1})
            Cursor(index) = m_before[size_t(index)];
        m_scan.update();
        emit m_scan.CursorsMoved(m_pair);
    }
    CBScanCtrl::CursorPair Pair() const { return m_pair; }

private:
    int32_t& Cursor(int index) {
        return m_scan.Data()->Cursors[size_t(m_pair) * 2 + size_t(index)];
    }

    CBScanCtrl& m_scan;
    CBScanCtrl::CursorPair m_pair;
    std::array<int32_t, 2> m_before{};
    int m_step = 0;
};

CBScanCtrl::CBScanCtrl(QWidget* parent) : CCTLT_BaseScan(parent) {
    setMinimumSize(620, 154);
}

CBScanCtrl::~CBScanCtrl() {
    blockSignals(true); // the dialog may be half gone
    SetData(nullptr);
}

std::unique_ptr<LineScanData> CBScanCtrl::ExchangeData(std::unique_ptr<LineScanData> scan) {
    Q_ASSERT(!scan || dynamic_cast<BScanData*>(scan.get()));
    if (m_data)
        CancelPick();
    m_probe.reset();
    BindData(scan.get());
    std::unique_ptr<LineScanData> former = std::move(m_data);
    m_data.reset(static_cast<BScanData*>(scan.release()));
    ScrollTo(FirstColumn());
    update();
    if (!m_data)
        return former;
    SelectColumn(SelectedColumn());
    emit CursorsMoved(Length);
    emit CursorsMoved(Thickness);
    return former;
}

int CBScanCtrl::SelectedColumn() const {
    return m_data ? m_data->Cursors[BScanData::SelectedColumn] : -1;
}

void CBScanCtrl::StoreSelectedColumn(int column) {
    m_data->Cursors[BScanData::SelectedColumn] = column;
}

void CBScanCtrl::Reevaluate() {
    m_data->ReevaluateColumns();
    emit CursorsMoved(Thickness); // another gate may have taken them away
}

void CBScanCtrl::ToggleFlip() {
    if (!m_data)
        return;
    CancelPick();
    EndAScanRecovery();
    m_data->ToggleFlip();
    ScrollTo(0);
    update();
    emit CursorsMoved(Length);
    emit CursorsMoved(Thickness);
}

// --- Cursors

void CBScanCtrl::BeginCursorPick(CursorPair pair) {
    BeginPick(std::make_unique<CursorPick>(*this, pair));
}

void CBScanCtrl::RemoveCursors(CursorPair pair) {
    const auto* pick = dynamic_cast<const CursorPick*>(Pick());
    if (pick && pick->Pair() == pair)
        CancelPick();
    ClearCursors(pair);
}

void CBScanCtrl::ClearCursors(CursorPair pair) {
    for (const int index : {0, 1})
        m_data->Cursors[size_t(pair) * 2 + size_t(index)] = -1;
    update();
    emit CursorsMoved(pair);
}

std::optional<float> CBScanCtrl::GetCursorValue(CursorPair pair, int index) const {
    const int32_t place = m_data ? m_data->Cursors[size_t(pair) * 2 + size_t(index)] : -1;
    if (place < 0)
        return {};
    if (pair == Length)
        return m_data->IndexToPosition(float(place));
    return m_data->GateStart() + m_data->GateWidth() * float(place) / float(RowCount - 1);
}

// --- The probe of a running scan

void CBScanCtrl::ShowProbe(float position) {
    constexpr int Margin = 15, Step = 300;
    m_probe = position;
    const int x = m_data->PositionToColumn(position) - FirstColumn();
    if (x >= BScanData::ImageWidth - Margin)
        ScrollTo(FirstColumn() + Step);
    else if (x <= Margin)
        ScrollTo(FirstColumn() - Step);
    Redraw();
}

void CBScanCtrl::HideProbe() {
    m_probe.reset();
    update();
}

// --- Numbers

QString CBScanCtrl::FormatLength(double length, int decimals) const {
    return TrimmedNumber(length, decimals) + u' ' + LengthUnitText(m_data->Imperial);
}

QString CBScanCtrl::FormatPosition(double position) const {
    return FormatLength(position, m_data->Imperial ? 2 : 1);
}

QString CBScanCtrl::FormatDepthIn(const CPulrec& settings, double depth) const {
    // In inches always to a thousandth, as live and in the defects' table.
    const bool fine = settings.GetParamFloat(Param::aWidth) <= 10;
    return FormatLength(depth, m_data->Imperial ? 3 : fine ? 2 : 1);
}

QString CBScanCtrl::FormatDepth(double depth) const {
    return FormatDepthIn(m_data->BaseSettings(), depth);
}

QString CBScanCtrl::FormatColumnDepth(int column) const {
    const CPulrec& settings = m_data->GetSettingsAt(column);
    const float depth = m_data->GetDepth(column);
    // The first sample of a gate may lie just before its start: it is an echo all the same.
    return depth >= 0 ? FormatDepthIn(settings, depth) : QStringLiteral("##");
}

QString CBScanCtrl::FormatScanLength() const {
    const float length = m_data->ScanLength;
    return FormatPosition(m_data->Imperial ? length : std::round(length));
}
