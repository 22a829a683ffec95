#include "views/scan/defects/defects_table.h"

#include "foundation/round.h"
#include "ui/zoom.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>

#include <algorithm>
#include <numeric>

/// Texts are made only for the cells that are seen.
class CCTL_DefectsTable::Rows : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    DefectColumns Columns;
    DefectMap* Defects = nullptr;
    std::vector<int32_t> Ids; ///< ascending

    void Reset(DefectColumns columns, DefectMap* defects) {
        beginResetModel();
        Columns = std::move(columns);
        Defects = defects;
        Ids.clear();
        if (defects)
            for (const auto& [id, defect] : *defects)
                Ids.push_back(id);
        endResetModel();
    }

    int rowCount(const QModelIndex& parent) const override {
        return parent.isValid() ? 0 : int(Ids.size());
    }
    int columnCount(const QModelIndex& parent) const override {
        return parent.isValid() ? 0 : int(Columns.size());
    }
    QVariant data(const QModelIndex& cell, int role) const override {
        if (role == Qt::TextAlignmentRole)
            return Qt::AlignCenter;
        const CDefectRecord* defect = FindDefect(Defects, Ids[size_t(cell.row())]);
        if (role != Qt::DisplayRole || !defect)
            return {};
        return Columns[size_t(cell.column())].ValueWithUnit(*defect);
    }
    QVariant headerData(int column, Qt::Orientation direction, int role) const override {
        if (role == Qt::FontRole) // the header's own does not always grow with the table's
            return static_cast<const QWidget*>(QObject::parent())->font();
        if (direction != Qt::Horizontal || role != Qt::DisplayRole)
            return {};
        return Columns[size_t(column)].Heading();
    }
};

CCTL_DefectsTable::CCTL_DefectsTable(QWidget* parent) : QTableView(parent), m_rows(new Rows(this)) {
    setModel(m_rows);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setFocusPolicy(Qt::NoFocus); // its keys come from the dialog: StepSelection
    setWordWrap(false);
    setAlternatingRowColors(true);
    QPalette stripes = palette();
    stripes.setColor(QPalette::Base, QColor(250, 250, 250));
    stripes.setColor(QPalette::AlternateBase, QColor(230, 230, 230));
    stripes.setColor(QPalette::Text, Qt::black);
    setPalette(stripes);
    verticalHeader()->hide();
    horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    horizontalHeader()->setSectionsClickable(false);
    horizontalHeader()->setHighlightSections(false);
}

// --- What it shows

void CCTL_DefectsTable::SetupColumns(DefectColumns columns) {
    m_rows->Reset(std::move(columns), m_rows->Defects);
    FitColumns();
}

const DefectColumns& CCTL_DefectsTable::Columns() const {
    return m_rows->Columns;
}

void CCTL_DefectsTable::SetDefects(DefectMap& defects) {
    m_kept.clear();
    m_rows->Reset(Columns(), &defects);
    FitColumns();
}

void CCTL_DefectsTable::ForgetDefects() {
    m_kept.clear();
    m_rows->Reset(Columns(), nullptr);
}

void CCTL_DefectsTable::FillRows() {
    viewport()->update();
}

void CCTL_DefectsTable::updateGeometries() {
    const int rowHeight = RoundToInt(24 * ZoomOf(*this));
    if (verticalHeader()->defaultSectionSize() != rowHeight)
        verticalHeader()->setDefaultSectionSize(rowHeight);
    QTableView::updateGeometries();
    FitColumns();
}

/// Each has room for its heading and for a long value; they share what is left.
void CCTL_DefectsTable::FitColumns() {
    constexpr int Padding = 12;
    constexpr CDefectRecord Long{.Id = 1000,
                                 .Start = 10000,
                                 .End = 10000,
                                 .Status = DefectStatus::Reject,
                                 .Depth = 100,
                                 .PeakVA = -10,
                                 .PeakDeltaVC = -10,
                                 .SurfaceStart = 10000,
                                 .SurfaceEnd = 10000};
    const QFontMetrics metrics = fontMetrics();
    std::vector<int> widths;
    for (const DefectColumn& column : Columns())
        widths.push_back(Padding + std::max(metrics.horizontalAdvance(column.Heading()),
                                            metrics.horizontalAdvance(column.ValueWithUnit(Long))));
    int spare = std::max(viewport()->width() - std::reduce(widths.begin(), widths.end()), 0);
    for (int i = 0, count = int(widths.size()); i < count; ++i) {
        const int share = spare / (count - i);
        setColumnWidth(i, widths[size_t(i)] + share);
        spare -= share;
    }
}

// --- The selection

int32_t CCTL_DefectsTable::SelectedDefect() const {
    const QModelIndexList cells = selectedIndexes();
    return cells.isEmpty() ? -1 : m_rows->Ids[size_t(cells.front().row())];
}

void CCTL_DefectsTable::SelectDefect(int32_t id) {
    const QSignalBlocker quiet(this);
    const auto found = std::ranges::find(m_rows->Ids, id);
    if (found == m_rows->Ids.end())
        return clearSelection();
    const QModelIndex row = m_rows->index(int(found - m_rows->Ids.begin()), 0);
    selectionModel()->setCurrentIndex(row, QItemSelectionModel::ClearAndSelect |
                                               QItemSelectionModel::Rows);
    scrollTo(row);
}

void CCTL_DefectsTable::StepSelection(int rows) {
    const int32_t before = SelectedDefect();
    const int row = before < 0 ? 0 : selectedIndexes().front().row() + rows;
    if (row < 0 || row >= int(m_rows->Ids.size()))
        return;
    SelectDefect(m_rows->Ids[size_t(row)]);
    emit DefectSelected(SelectedDefect());
}

void CCTL_DefectsTable::selectionChanged(const QItemSelection& selected,
                                         const QItemSelection& former) {
    QTableView::selectionChanged(selected, former);
    if (!selected.isEmpty())
        emit DefectSelected(SelectedDefect());
}

// --- Statuses

void CCTL_DefectsTable::contextMenuEvent(QContextMenuEvent* event) {
    const int row = rowAt(event->pos().y());
    if (row < 0)
        return;
    const int32_t id = m_rows->Ids[size_t(row)];
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const DefectStatus status : DefectStatuses)
        menu->addAction(StatusText(status), this, [this, id, status] { SetStatus(id, status); });
    menu->popup(event->globalPos());
}

void CCTL_DefectsTable::SetStatus(int32_t id, DefectStatus status) {
    CDefectRecord* defect = FindDefect(m_rows->Defects, id);
    if (!defect || defect->Status == status)
        return;
    const auto kept = m_kept.try_emplace(id, *defect).first;
    defect->Status = status;
    if (DefectEntriesEqual(*defect, kept->second))
        m_kept.erase(kept);
    FillRows();
    emit StatusChanged(id);
}

void CCTL_DefectsTable::RevertEdits() {
    for (const auto& [id, kept] : std::exchange(m_kept, {}))
        if (CDefectRecord* defect = FindDefect(m_rows->Defects, id))
            *defect = kept;
    FillRows();
}
