#pragma once

#include "foundation/text.h"
#include "link/active_screen.h"
#include "link/silence_watch.h"
#include "model/channel/pulrec_param.h"
#include "model/length_unit.h"
#include "setup/param_selection.h"
#include "ui/message_box.h"
#include "ui/screen.h"

#include <QTimer>

#include <map>

class CPulrec;
class CSmallButton;
class QAbstractButton;
class QLabel;
enum class PictureId : int;
struct CLinkDataRecord;

/// A number that a page shows. Without steps it is a readout.
struct PageParam {
    struct Scale {
        float Min, Max;
        int Decimals;
        std::vector<float> Steps = {};
    };
    int Id; ///< of its control
    Text Label;
    Scale Metric, Inch;
    int StartStep = 0;
    Text MetricUnit = Text::Millimetre, InchUnit = Text::Inch;
};

/// Base of the pages on which a C-scan is set up. A page hears the instrument while it lives, works
/// in the unit of the instrument's channel, and is left by Back or Next. It has a fixed size, in
/// the middle of the display, and makes its controls in its constructor. Their states are set in
/// one place, ShowState, which runs after every command and every change of a parameter, and when
/// HearsInstrument has changed.
class CSetupPage : public CDialogNC, public IScreen {
    Q_OBJECT
public:
    enum CommonId { Back = 1012, Next = 1053, AirWarning = 1186 };

    intptr_t OnMessage(const Message& message) override;

protected:
    CSetupPage(const QString& caption, const QSize& client);

    // --- What a page may do

    virtual void ShowState() {}
    /// The operator has changed it; what the page sets itself is not told.
    virtual void OnParamChanged(int /*id*/) {}
    /// Any button but Back and Next.
    virtual void OnButton(int /*id*/) {}
    /// No dialog may be waited for here. An empty record stands for an instrument that is lost or
    /// has fallen silent: it reports neither probe nor motor.
    virtual void OnDataPacket(const CLinkDataRecord&) {}
    virtual void OnBack() { Leave(PageResult::Back); }
    /// Also by F8, Enter and the trigger box.
    virtual void OnNext() { Leave(PageResult::Next); }
    void Leave(int result);
    void Refresh();

    // --- Its controls

    static constexpr int RowHeight = 40;
    /// Those that can be changed take the function keys in their order, up to m_functionKeys.
    CParamControl& AddParam(const PageParam& param, const QRect& place, double value);
    CSmallButton& AddButton(int id, Text text, const QRect& place);
    /// As a pair in the middle of the lower edge.
    void AddBackAndNext();
    void AddGroup(int id, const QString& title, const QRect& place);
    void AddGroup(int id, Text title, const QRect& place);
    void AddCheck(int id, Text text, const QRect& place, bool checked);
    struct Choice {
        int Id;
        Text Label;
    };
    /// Radio buttons, one below another; the first at `place`.
    void AddChoices(std::initializer_list<Choice> choices, QRect place, int chosen, int pitch = 26);
    QLabel& AddLabel(int id, const QString& text, const QRect& place,
                     Qt::Alignment alignment = Qt::AlignCenter);
    /// Large, on the panels' dark ground.
    QLabel& AddReadout(int id, const QRect& place, double points);
    void AddPicture(int id, PictureId drawing, const QPoint& corner);
    /// The word under the microphones of a picture.
    void AddBaseCaption(int pictureId);
    /// A line at the lower edge, for a page that finds the probe through the air: where that was
    /// never calibrated. The last thing that is added.
    void AddAirWarning();

    bool IsChecked(int id) const;
    double ValueOf(int id) const;
    /// These three keep the value within its limits.
    void ShowValue(int id, double value);
    void SetMin(int id, double min);
    void SetMax(int id, double max);
    void EnableParam(int id, bool on);
    void SetReadoutColor(int id, int themeColor);
    void ShowNextIcon(bool warning);

    // --- Popups. The page goes on behind them, and each takes the place of the one before.

    void ShowPopup(Text caption, const QString& text);
    void ShowPopup(Text caption, Text text);
    void ShowProbePopup(bool found);

    bool InInches() const { return m_unit == LengthUnit::Inches; }
    QString UnitText() const;
    /// Without a curve that amplitudes can be normalised to, the box is grey and empty, and
    /// Normalizes gives what was chosen before.
    void AddNormalizeCheck(int id, const QRect& place, bool chosen, bool floorMap);
    bool Normalizes(int id, bool chosen) const;

    void OnBeforeInitDialog() override;
    void OnAfterInitDialog() override;
    void OnCommand(int id) final;
    void OnKey(InstrumentKey key) override;

    CPulrec& m_channel;
    const LengthUnit m_unit;
    const double m_factor; ///< millimetres in one of the unit
    int m_functionKeys = 4;
    ParamSelection m_selection;

private:
    void Quietly(const std::function<void()>& change);

    std::map<int, CPulrecParam> m_params;
    std::vector<CParamControl*> m_selectable;
    bool m_quiet = false;
    std::unique_ptr<CDLG_MessageBox> m_popup;
    SilenceWatch m_silence;
    QTimer m_tick;
    std::optional<ActiveScreenScope> m_listening;
};
