#pragma once

#include "setup/param_selection.h"
#include "setup/pulser/screen_state.h"
#include "ui/param_control.h"

#include <QComboBox>
#include <QLabel>

#include <array>

class CBaseDialog;
enum class PictureId : int;

/// Sets a channel up by the DGS diagram: the operator chooses probe and reflector, brings a
/// reference echo to its curve, and has the gain computed. Closing the panel without Apply brings
/// the earlier settings back.
class DgsPanel : public QObject {
    Q_OBJECT
public:
    DgsPanel(CBaseDialog& screen, CPulrec& channel, ScreenState& state);

    void Open();
    /// From an echo of the reference block, or of a back wall.
    void SetGain(bool fromBlock);
    void Modify();
    void Apply();
    /// False when the operator wants to go on with what he modifies: closing would end DGS.
    bool MayClose() const;
    void Close();
    /// The screen ends, and nobody was asked: a reference that was measured stays in force, and one
    /// that was only being modified, too.
    void Leave();

    /// F1 to F4 and the arrows.
    void OnKey(InstrumentKey key);
    void Refresh();
    /// For the probe and range that are set, as large as the buttons are.
    void DrawGainButtons();

    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    void Changed();

private:
    struct Choice {
        QLabel Label;
        QComboBox List;
    };
    void ShowGain(Param gain);
    void Edit();
    void OnProbeSelected(int index);
    void OnDiameterSelected(int index);
    void FillLists();

    CBaseDialog& m_screen;
    CPulrec& m_channel;
    ScreenState& m_state;
    CLargeButton m_blockGain, m_backWallGain;
    Choice m_probe, m_diameter;
    QComboBox* m_listWithKeys = nullptr; ///< while no parameter is selected
    std::array<CParamControl, 4> m_params;
    ParamSelection m_selection;
    bool m_modifies = false; ///< what was applied before
};

/// What the reference block's echo lacks of a back wall's, as its button says it.
struct BlockCorrection {
    PictureId Picture = {};
    QString Block, Index, Value;
};
BlockCorrection BlockCorrectionOf(float range, float correctionDb);
