#pragma once

#include "setup/param_selection.h"
#include "ui/base_dialog.h"
#include "ui/changed_dialog.h"
#include "views/tofd/tofd_data.h"

/// Sound velocity, separation and delay of the probes of a recorded TOFD scan. It works on copies:
/// after OK the owner gives Values() to the scan.
class CTOFDSettings : public CDialogNC {
    Q_OBJECT
public:
    enum Row { Velocity, Base, ProbeDelay, RowCount };
    static constexpr int FirstRowId = 1016;

    CTOFDSettings(const TofdData::ProbeSettings& values, bool inches, QWidget* parent = nullptr);

    TofdData::ProbeSettings Values() const;

    void reject() override { CancelOrAsk(*this, Values() != m_first); }

protected:
    void OnInitDialog() override;
    void OnKey(InstrumentKey key) override;

private:
    std::array<CPulrecParam, RowCount> m_params;
    TofdData::ProbeSettings m_first;
    ParamSelection m_selection;
};
