#pragma once

#include "views/scan/defects/defect_columns.h"

#include <QTableView>

/// A row for each defect of a map that belongs to somebody else. The operator selects one, or
/// gives one another status from its menu.
class CCTL_DefectsTable : public QTableView {
    Q_OBJECT
public:
    explicit CCTL_DefectsTable(QWidget* parent = nullptr);

    void SetupColumns(DefectColumns columns);
    const DefectColumns& Columns() const;
    /// Again whenever defects have come or gone. Nothing is selected afterwards.
    void SetDefects(DefectMap& defects);
    /// Before the map goes.
    void ForgetDefects();
    /// Shows the same defects as they are now.
    void FillRows();

    int32_t SelectedDefect() const; ///< -1 for none
    /// Brings it into sight; -1 for none. Tells nobody.
    void SelectDefect(int32_t id);
    /// As if the operator had clicked the row that many further down.
    void StepSelection(int rows);

    void SetStatus(int32_t id, DefectStatus status);
    /// Whether SetStatus has left a defect other than SetDefects found it.
    bool IsModified() const { return !m_kept.empty(); }
    void RevertEdits();

signals:
    void DefectSelected(int32_t id);
    void StatusChanged(int32_t id);

protected:
    void selectionChanged(const QItemSelection& selected, const QItemSelection& former) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void updateGeometries() override;

private:
    class Rows;
    void FitColumns();

    Rows* m_rows;
    DefectMap m_kept; ///< the modified defects as they were
};
