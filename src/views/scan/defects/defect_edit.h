#pragma once

#include "setup/param_selection.h"
#include "ui/param_control.h"
#include "views/scan/defect_record.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>

#include <array>
#include <deque>

/// What the edit panel has to know of a scan.
struct DefectEditSetup {
    float ScanLength = 0;
    float PositionStep = 1; ///< the finest step of an end, and how short a defect can be made
    bool Imperial = false;
    bool NegativeDirection = false;            ///< positions run from 0 down to -ScanLength
    std::vector<bool> ActiveChannels = {true}; ///< from channel 1 on; a box for each
    float ScanStart = 0; ///< of a scan in the positive direction; ScanLength counts from here
    const FoundDefects* LastSearch = nullptr; ///< what this holds is deleted without a question
};

/// Before a search: asks when the list is more than what the last one has found.
bool MayReplaceDefects(QWidget* owner, const DefectMap& defects, const FoundDefects& lastSearch);

/// The panel in which the operator changes one defect of a map that belongs to somebody else: its
/// ends, its status, its channels. Edits act on the record at once. Apply confirms them, and so
/// does whoever shows another one; Undo takes them back. Showing a defect never changes it.
class CCTL_DefectEdit : public QWidget {
    Q_OBJECT
public:
    explicit CCTL_DefectEdit(QWidget* parent = nullptr);

    /// Empties the panel.
    void SetUp(DefectMap& defects, const DefectEditSetup& setup);
    /// Edits of the former one stay as they are. A number without a defect empties the panel.
    void ShowDefect(int32_t id);
    void ClearDefect() { ShowDefect(-1); }
    int32_t CurrentDefect() const { return m_id; } ///< -1 for none
    /// The status was set somewhere else, and is not for Undo to take back.
    void TakeStatus();

    bool IsModified() const;
    bool HasNewEnds() const;
    void AcceptChanges();
    /// Empties the panel, if there was anything to take back.
    void RevertChanges();
    void DeleteDefect();
    /// See ParamSelection.
    void OnKey(InstrumentKey key) { m_selection.OnKey(key); }

    /// Its form; at first it follows the operator's choice for strips.
    void SetTall(bool tall);
    QSize sizeHint() const override;

signals:
    void Edited(int32_t id);
    /// Whoever agrees shows the defect again, or what has become of it.
    void Accepted(int32_t id);
    void Reverted(int32_t id);
    /// Whoever owns the map takes the defect out.
    void Deleted(int32_t id);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    enum End { StartEnd, FarEnd };
    CDefectRecord* Current() const { return FindDefect(m_defects, m_id); }
    void Refresh();
    void DefineParams();
    void UpdateParamLimits();
    void OnEndMoved(End end);
    void OnStatusChanged(int index);
    void ToggleChannel(int index);
    void UpdateModifiedState();
    void TellChannelNeeded();
    void Layout();
    void LayoutWide(const QSize& size);
    void LayoutTall(const QSize& size);

    DefectMap* m_defects = nullptr;
    DefectEditSetup m_setup;
    int32_t m_id = -1;
    CDefectRecord m_kept; ///< as it was when it was shown or last applied
    bool m_tall;          ///< beside strips that run from top to bottom

    std::array<CPulrecParam, 2> m_params;
    QLabel m_title{this};
    std::array<CParamControl, 2> m_ends{CParamControl(this), CParamControl(this)};
    ParamSelection m_selection;
    QGroupBox m_channelGroup{this};
    std::deque<QCheckBox> m_channels;
    QLabel m_statusLabel{this};
    QComboBox m_status{this};
    CSmallButton m_apply{this}, m_undo{this}, m_delete{this};
};
