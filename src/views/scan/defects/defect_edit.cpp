#include "views/scan/defects/defect_edit.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "model/preferences.h"
#include "ui/message_box.h"
#include "ui/theme.h"

#include <QEvent>

#include <algorithm>

bool MayReplaceDefects(QWidget* owner, const DefectMap& defects, const FoundDefects& lastSearch) {
    return defects.empty() || lastSearch.Are(defects) ||
           ModalMessageBox(owner, LangText(Text::ReplaceDefectsQuestion), MessageIcon::Question,
                           MessageButtons::OkCancel) == IDOK;
}

CCTL_DefectEdit::CCTL_DefectEdit(QWidget* parent)
    : QWidget(parent), m_tall(GetAppPreferences().StripsOrientation == 1) {
    for (const End end : {StartEnd, FarEnd}) {
        CParamControl& control = m_ends[end];
        control.SetTopLine(end == StartEnd);
        connect(&control, &CParamControl::ValueChanged, this, [this, end] { OnEndMoved(end); });
    }
    m_selection.SetControls({&m_ends[StartEnd], &m_ends[FarEnd]});
    m_selection.OnlyEnabled = true;
    // A status that keeps the focus would take the digits that are typed next.
    connect(&m_selection, &ParamSelection::Chosen, &m_status, &QWidget::clearFocus);
    for (QLabel* label : {&m_title, &m_statusLabel})
        label->setFont(UiFont(9));
    connect(&m_status, &QComboBox::activated, this, &CCTL_DefectEdit::OnStatusChanged);
    connect(&m_apply, &CHoldButton::Command, this, &CCTL_DefectEdit::AcceptChanges);
    connect(&m_undo, &CHoldButton::Command, this, &CCTL_DefectEdit::RevertChanges);
    connect(&m_delete, &CHoldButton::Command, this, &CCTL_DefectEdit::DeleteDefect);
    Refresh();
}

void CCTL_DefectEdit::SetUp(DefectMap& defects, const DefectEditSetup& setup) {
    constexpr size_t MaskBits = 32;
    m_defects = &defects;
    m_setup = setup;
    m_channels.clear();
    for (int i = 0; i < int(std::min(setup.ActiveChannels.size(), MaskBits)); ++i) {
        QCheckBox& box = m_channels.emplace_back(QString::number(i + 1), this);
        connect(&box, &QCheckBox::clicked, this, [this, i] { ToggleChannel(i); });
        box.show();
    }
    Layout();
    ClearDefect();
}

// --- Showing

void CCTL_DefectEdit::ShowDefect(int32_t id) {
    const CDefectRecord* defect = FindDefect(m_defects, id);
    m_id = defect ? id : -1;
    m_kept = defect ? *defect : CDefectRecord();
    Refresh();
    m_selection.Select(defect ? StartEnd : ParamSelection::NoControl);
    m_status.clearFocus();
}

void CCTL_DefectEdit::TakeStatus() {
    if (const CDefectRecord* defect = Current())
        m_kept.Status = defect->Status;
    Refresh();
}

void CCTL_DefectEdit::Refresh() {
    const CDefectRecord* defect = Current();
    m_title.setText(LangText(Text::DefectEdit) +
                    (defect ? QStringLiteral(" - %1").arg(m_id) : QString()));
    m_channelGroup.setTitle(LangText(Text::ChannelLabel));
    m_statusLabel.setText(LangText(Text::Status));
    m_apply.setText(LangText(Text::Apply));
    m_undo.setText(LangText(Text::Cancel));
    m_delete.setText(LangText(Text::DeleteDefect));

    DefineParams();
    m_status.clear();
    for (const DefectStatus status : DefectStatuses)
        m_status.addItem(StatusText(status));
    m_status.setCurrentIndex(defect ? int(defect->Status) : -1);
    m_status.setEnabled(defect);
    for (size_t i = 0; i < m_channels.size(); ++i) {
        m_channels[i].setEnabled(defect && m_setup.ActiveChannels[i]);
        m_channels[i].setChecked(m_channels[i].isEnabled() && (defect->ChannelMask >> i & 1));
    }
    m_delete.setEnabled(defect);
    UpdateModifiedState();
}

void CCTL_DefectEdit::changeEvent(QEvent* event) {
    if (event->type() == QEvent::LanguageChange)
        Refresh();
    QWidget::changeEvent(event);
}

// --- The two ends

void CCTL_DefectEdit::DefineParams() {
    const CDefectRecord* defect = Current();
    const std::vector<float> steps = PositionSteps(m_setup.PositionStep, m_setup.Imperial);
    for (const End end : {StartEnd, FarEnd}) {
        CPulrecParamDesc position;
        position.Id = end == StartEnd ? Param::DefectStart : Param::DefectEnd;
        position.LabelTextId = end == StartEnd ? Text::DefectStart : Text::DefectEnd;
        position.UnitTextId = LengthUnitTextId(m_setup.Imperial);
        position.Decimals = m_setup.Imperial ? 2 : 1;
        position.IsMeasure = true; // the finest step may be as long as a column
        position.Enabled = defect;
        if (defect)
            position.Value = end == StartEnd ? defect->Start : defect->End;
        position.Min = position.Max = position.Value;
        position.Steps = steps;
        // The operator's choice holds from one defect to the next.
        position.StepIndex = m_params[end].Steps() == steps ? m_params[end].StepIndex()
                                                            : std::min(1, int(steps.size()) - 1);
        m_params[end].Setup(position);
        m_ends[end].Bind(m_params[end]);
    }
    UpdateParamLimits();
}

/// Each end stays on the scan and stops a step before the other. What was detected can be shorter
/// than that or end behind the scan, so the limits give way to where an end is.
void CCTL_DefectEdit::UpdateParamLimits() {
    const float direction = m_setup.NegativeDirection ? -1 : 1;
    const float step = direction * m_setup.PositionStep;
    const float start = m_params[StartEnd].GetValue(), end = m_params[FarEnd].GetValue();
    const auto allow = [](CPulrecParam& param, float from, float to) {
        param.SetMin(std::min(from, param.GetValue()));
        param.SetMax(std::max(to, param.GetValue()));
    };
    if (m_setup.NegativeDirection) {
        allow(m_params[StartEnd], end - step, 0);
        allow(m_params[FarEnd], -m_setup.ScanLength, start + step);
    } else {
        allow(m_params[StartEnd], m_setup.ScanStart, end - step);
        allow(m_params[FarEnd], start + step, m_setup.ScanStart + m_setup.ScanLength);
    }
}

void CCTL_DefectEdit::OnEndMoved(End end) {
    CDefectRecord* defect = Current();
    if (!defect)
        return;
    const float position = m_params[end].GetValue();
    if (std::exchange(end == StartEnd ? defect->Start : defect->End, position) == position)
        return; // it is only being shown
    UpdateParamLimits();
    UpdateModifiedState();
    emit Edited(m_id);
}

// --- Status and channels

void CCTL_DefectEdit::OnStatusChanged(int index) {
    CDefectRecord* defect = Current();
    if (!defect)
        return;
    defect->Status = DefectStatus(index);
    UpdateModifiedState();
    emit Edited(m_id);
}

void CCTL_DefectEdit::ToggleChannel(int index) {
    CDefectRecord* defect = Current();
    if (!defect)
        return;
    const uint32_t mask = defect->ChannelMask ^ (1U << index);
    if (mask == 0) {
        m_channels[size_t(index)].setChecked(true);
        return TellChannelNeeded();
    }
    defect->ChannelMask = mask;
    UpdateModifiedState();
    emit Edited(m_id);
}

void CCTL_DefectEdit::TellChannelNeeded() {
    ModalMessageBox(this, LangText(Text::DefectNeedsChannel));
}

// --- Apply, undo, delete

bool CCTL_DefectEdit::IsModified() const {
    return Current() && !DefectEntriesEqual(*Current(), m_kept);
}

bool CCTL_DefectEdit::HasNewEnds() const {
    CDefectRecord before = m_kept;
    before.Status = Current()->Status;
    before.ChannelMask = Current()->ChannelMask;
    return !DefectEntriesEqual(*Current(), before);
}

void CCTL_DefectEdit::UpdateModifiedState() {
    for (CSmallButton* button : {&m_apply, &m_undo})
        button->setEnabled(IsModified());
}

void CCTL_DefectEdit::AcceptChanges() {
    if (!Current())
        return;
    if (Current()->ChannelMask == 0)
        return TellChannelNeeded();
    emit Accepted(m_id);
}

void CCTL_DefectEdit::RevertChanges() {
    if (!IsModified())
        return;
    *Current() = m_kept;
    const int32_t id = m_id;
    ClearDefect();
    emit Reverted(id);
}

void CCTL_DefectEdit::DeleteDefect() {
    const CDefectRecord* defect = Current();
    if (!defect)
        return;
    const bool found = m_setup.LastSearch && m_setup.LastSearch->Hold(*defect);
    if (!found && !Agrees(this, Text::DeleteDefectQuestion))
        return;
    const int32_t id = m_id;
    ClearDefect();
    emit Deleted(id);
}
