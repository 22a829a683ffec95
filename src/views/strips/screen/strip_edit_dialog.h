#pragma once

#include "ui/base_dialog.h"
#include "views/strips/strip_edit.h"

/// What can be done with one strip. Changes that need no picture are told at once, while it stays
/// open; for the others it ends with a StripEditRecord::Result.
class CDLG_StripEdit : public CDialogNC {
    Q_OBJECT
public:
    enum ControlIds {
        InstrumentButton = 1002,
        SegmentInstrumentButton = 1003,
        HiddenBox = 1501,
        LevelBox = 1502,
        ViewGroup = 1503,
        SettingsGroup = 1504,
        TypeGroup = 1505,
        MapChoice = 1506,
        PeChoice = 1507,
        TofdChoice = 1508,
        ChangeButton = 1509,
        SegmentChangeButton = 1510,
        RestoreButton = 1511,
        SegmentDeleteButton = 1512,
        SegmentGroup = 1513,
        ShowSegmentsBox = 1514,
    };

    /// `settings` are the strip's own, which change with it.
    CDLG_StripEdit(const StripEditRecord& record, const CPulrec& settings,
                   QWidget* parent = nullptr);

    /// What has become of the strip, where a change had more effects than its own.
    void SetRecord(const StripEditRecord& record);

signals:
    void Changed(const StripEditRecord& record);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;

private:
    void Apply(StripEditRecord::Change change);
    void ShowStates();

    StripEditRecord m_record;
    const CPulrec& m_settings;
};
