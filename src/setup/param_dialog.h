#pragma once

#include "model/channel/param_id.h"
#include "setup/param_selection.h"
#include "ui/base_dialog.h"

class CPulrec;
class CSmallButton;
class QLabel;

/// Base of the small dialogs that work on a channel. Their controls borrow its parameters; when the
/// dialog ends, whoever showed one before hears of it again. The channel has to live until then.
class CParamDialog : public CBaseDialog {
    Q_OBJECT
public:
    /// Its lower right corner comes to this point of the screen. Without one it takes that of its
    /// parent's client area, or the middle if it has a caption.
    void SetAnchor(const QPoint& corner) { m_anchor = corner; }

    void done(int result) override;

protected:
    CParamDialog(QWidget* parent, CPulrec& channel, const DialogLayout& layout, const QSize& size);

    static constexpr int FirstParamId = 1016, ParamHeight = 40;
    /// Each takes the next id and the next function key.
    CParamControl& AddParam(Param param, const QRect& place);
    CSmallButton& AddButton(int id, const QRect& place, Text text = {});
    /// A small title over a value on black, 40 pixels high. `id` is the value's.
    QLabel& AddReadout(int id, const QString& title, const QPoint& corner, int width);
    /// A readout in a green frame: what the dialog has found.
    QLabel& AddResult(int id, const QString& title, const QPoint& corner, int width);

    void Place();
    static constexpr KeyOptions SteppingKeys = {.ArrowsOnPress = true, .ArrowCapture = true};

    /// Places it and takes the keys.
    void OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    /// Those of the selection; Enter is OK, Esc is Cancel.
    void OnKey(InstrumentKey key) override;

    CPulrec& m_channel;
    ParamSelection m_selection;

private:
    struct Loan {
        CParamControl* Control;
        TargetRef Lender;
    };
    std::vector<Loan> m_loans;
    std::vector<QRect> m_results;
    std::optional<QPoint> m_anchor;
};
