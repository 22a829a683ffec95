#pragma once

#include "model/channel/channel_ports.h"
#include "model/channel/pulrec_param.h"
#include "ui/buttons.h"
#include "ui/ctlt_base.h"
#include "ui/spoken.h"

class CPulrec;

/// Shows one parameter of a channel and lets the operator change it: by steps with two arrows
/// that repeat while held, and by typing: after a double click or, while the control is selected,
/// with the first digit. It follows the parameter, whoever changes it.
class CParamControl : public CCtlT_Base, public ISpoken {
    Q_OBJECT
public:
    static constexpr int UnnumberedKey = 5;

    explicit CParamControl(QWidget* parent = nullptr);

    /// Shows the parameter, without hearing of its changes. Null for none.
    void SetParam(CPulrecParam* param);
    /// Shows the parameter and follows it.
    void Bind(CPulrecParam& param);
    CPulrecParam* GetParam() const { return m_param; }

    /// Changes go through this channel, with all that depends on the parameter. Without one they
    /// change the parameter alone.
    void SetChannel(CPulrec* channel) { m_channel = channel; }

    /// From then on it only shows the value.
    void RemoveButtons();
    /// The mark of the function key that selects this control: 0 to 4 for F1 to F5, UnnumberedKey,
    /// or -1 for none. Clicked() then tells `clickId`, or without one the key.
    void SetKeyIndex(int key, int clickId = -1);
    /// Shows that the operator's keys act on this control.
    void SetSelected(bool on);
    bool IsSelected() const { return m_selected; }
    /// A line along the top as well; for the first of a column.
    void SetTopLine(bool on);
    /// Shown in place of the parameter's own.
    void SetLabel(const QString& text) { m_label = text; }

    void OnStepDown();
    void OnStepUp();
    void OnNextStepSize();
    /// The key that was stepping is up: the next step need not wait for the repeat interval.
    void EndRepeat() { m_lastStepUp.invalidate(); }
    /// The operator has given it this value.
    void ChangeValue(float value);
    /// Lets the operator type a value, where the parameter takes one. It begins with these
    /// characters.
    void OnEditValue(const QByteArray& typed = {});
    /// OnEditValue from the event loop: for the handler of a key or a click.
    void RequestEdit();
    /// Begins a value for the selected control of this window, if the key types one.
    static bool TypeIntoSelected(const QWidget& window, const QKeyEvent& key);

    intptr_t OnMessage(const Message& message) override;

    QString SpokenName() const override;
    QString SpokenValue() const override;
    QAccessible::Role SpokenRole() const override { return QAccessible::SpinBox; }

signals:
    /// The control or one of its buttons was touched. Only with a key index or a click id.
    void Clicked(int clickId, bool doubleClick);
    void ValueChanged(Param param);
    void NumericPadCancelled();

protected:
    void DrawContents(QPainter& painter) override;
    QMargins Border() const override { return {}; }
    void CreateResources() override { PlaceButtons(); }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void PlaceButtons();
    void UpdateButtons();
    void TellClick(bool doubleClick = false);
    bool HasStepSizes() const;
    bool TakesTyping() const;
    QRect PanelRect() const;

    CSmallButton m_down, m_stepSize, m_up;
    CPulrecParam* m_param = nullptr;
    CPulrec* m_channel = nullptr;
    bool m_hasButtons = true;
    bool m_selected = false;
    bool m_topLine = false;
    int m_clickId = -1;
    QString m_label;
    QElapsedTimer m_lastStepUp;
};
