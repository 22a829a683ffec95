#include "ui/param_control.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "ui/fitting_text.h"
#include "ui/num_pad.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QMouseEvent>
#include <QPainter>

static constexpr int RepeatMs = 250;

static void SetKeyMark(CSmallButton& button, int key) {
    const bool numbered = key != CParamControl::UnnumberedKey;
    const PictureId picture = numbered ? PictureId(int(PictureId::Key1) + key) : PictureId::KeyMark;
    const QSize size = numbered ? QSize(14, 22) : QSize(10, 8);
    button.SetIcon(PictureIcon(picture, ThemeColor(ThemeKeyIcon)), size.width(), size.height());
}

CParamControl::CParamControl(QWidget* parent)
    : CCtlT_Base(parent), m_down(this), m_stepSize(this), m_up(this) {
    m_down.SetIcon(PictureIcon(PictureId::StepDown, ThemeColor(ThemeKeyIcon)), 24, 24);
    m_up.SetIcon(PictureIcon(PictureId::StepUp, ThemeColor(ThemeKeyIcon)), 24, 24);
    for (CSmallButton* arrow : {&m_down, &m_up})
        arrow->SetAutoRepeat(RepeatMs);
    m_down.setAccessibleName(LangText(Text::StepDown));
    m_stepSize.setAccessibleName(LangText(Text::StepSize));
    m_up.setAccessibleName(LangText(Text::StepUp));
    connect(&m_down, &CHoldButton::Command, this, &CParamControl::OnStepDown);
    connect(&m_up, &CHoldButton::Command, this, &CParamControl::OnStepUp);
    connect(&m_stepSize, &CHoldButton::Command, this, &CParamControl::OnNextStepSize);
    UpdateButtons();
}

bool CParamControl::HasStepSizes() const {
    return m_param && m_param->GetKind() == CPulrecParam::Kind::Numeric &&
           m_param->Steps().size() >= 2;
}

void CParamControl::SetParam(CPulrecParam* param) {
    const bool isOther = std::exchange(m_param, param) != param;
    const int interval = param ? param->RepeatInterval() : -1;
    for (CSmallButton* arrow : {&m_down, &m_up}) {
        if (isOther)
            arrow->SetAutoRepeat(0); // it may be held, for the one before
        arrow->SetAutoRepeat(interval == -1 ? RepeatMs : interval);
    }
    m_lastStepUp.invalidate();
    UpdateButtons();
    Redraw();
}

void CParamControl::Bind(CPulrecParam& param) {
    SetParam(&param);
    param.SetNotifyWindow(this);
}

void CParamControl::RemoveButtons() {
    m_hasButtons = false;
    for (CSmallButton* button : {&m_down, &m_stepSize, &m_up})
        button->hide();
    Redraw();
}

void CParamControl::SetKeyIndex(int key, int clickId) {
    const bool isKey = key >= 0 && key <= UnnumberedKey;
    m_clickId = clickId >= 0 ? clickId : isKey ? key : -1;
    if (isKey)
        SetKeyMark(m_stepSize, key);
    else
        m_stepSize.SetIcon({}, 0, 0);
}

void CParamControl::SetSelected(bool on) {
    if (std::exchange(m_selected, on) == on)
        return;
    Redraw();
    if (on && QAccessible::isActive()) {
        QAccessibleEvent chosen(this, QAccessible::Focus); // the keys act on it
        QAccessible::updateAccessibility(&chosen);
    }
}

void CParamControl::SetTopLine(bool on) {
    m_topLine = on;
    PlaceButtons();
    Redraw();
}

// --- Changing the parameter

void CParamControl::TellClick(bool doubleClick) {
    if (m_clickId >= 0)
        emit Clicked(m_clickId, doubleClick);
}

void CParamControl::OnStepDown() {
    TellClick();
    if (!m_param || !m_down.isEnabled())
        return;
    if (m_channel)
        m_channel->StepParamDown(m_param->Id());
    else
        m_param->StepDown();
}

void CParamControl::OnStepUp() {
    TellClick();
    if (!m_param || !m_up.isEnabled())
        return;
    if (m_param->RepeatInterval() != -1 && m_lastStepUp.isValid() &&
        m_lastStepUp.elapsed() < m_param->RepeatInterval())
        return;
    if (m_channel)
        m_channel->StepParamUp(m_param->Id());
    else
        m_param->StepUp();
    m_lastStepUp.start();
}

void CParamControl::OnNextStepSize() {
    TellClick();
    if (m_param && m_stepSize.isEnabled())
        m_param->NextStep();
}

bool CParamControl::TakesTyping() const {
    return m_param && m_param->IsNumeric() && m_param->IsEnabled() && m_hasButtons;
}

void CParamControl::RequestEdit() {
    Post(this, {MessageId::NumericPadRequested});
}

bool CParamControl::TypeIntoSelected(const QWidget& window, const QKeyEvent& key) {
    const char character = CDLG_NumPad::CharacterOf(key);
    if (!character || key.isAutoRepeat())
        return false;
    for (auto* control : window.findChildren<CParamControl*>()) {
        if (control->window() != &window || !control->isVisible() || !control->isEnabled() ||
            !control->IsSelected() || !control->TakesTyping())
            continue;
        control->OnEditValue({1, character});
        return true;
    }
    return false;
}

void CParamControl::OnEditValue(const QByteArray& typed) {
    if (!TakesTyping() || CDLG_NumPad::IsOpenOver(*this))
        return;
    auto* pad = new CDLG_NumPad(this);
    pad->Value = double(m_param->GetValue());
    pad->SetDecimals(m_param->TypedDecimals());
    pad->SetLimits(double(m_param->Min()), double(m_param->Max()), m_param->Unit());
    pad->SetTitle(m_param->GetLabel());
    connect(pad, &QDialog::finished, this, [this, pad, edited = m_param](int answer) {
        pad->deleteLater();
        if (answer != IDOK) {
            emit NumericPadCancelled();
            return;
        }
        if (m_param != edited || !pad->WasTyped()) // it may show another one by now
            return;
        const float value = m_param->RoundTyped(float(pad->Value));
        TellClick();
        ChangeValue(value);
    });
    pad->Create();
    pad->Type(typed);
}

void CParamControl::hideEvent(QHideEvent* event) {
    CCtlT_Base::hideEvent(event);
    for (auto* pad : findChildren<CDLG_NumPad*>())
        if (!event->spontaneous() && pad->isVisible())
            pad->EndDialog(IDCANCEL);
}

void CParamControl::ChangeValue(float value) {
    if (!m_param)
        return;
    if (m_channel)
        m_channel->ChangeParamValue(m_param->Id(), value);
    else
        m_param->SetValue(value);
}

void CParamControl::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && m_hasButtons)
        TellClick();
}

void CParamControl::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    TellClick(true);
    RequestEdit(); // when the click has been handled, which would take the focus back
}

intptr_t CParamControl::OnMessage(const Message& message) {
    switch (message.id) {
    case MessageId::NumericPadRequested:
        OnEditValue();
        break;
    case MessageId::ParamValue:
        emit ValueChanged(Param(message.code));
        Redraw(PanelRect());
        if (QAccessible::isActive() && m_param) {
            QAccessibleValueChangeEvent change(this, double(m_param->GetValue()));
            QAccessible::updateAccessibility(&change);
        }
        break;
    case MessageId::ParamStep:
        Redraw();
        break;
    case MessageId::ParamState:
        UpdateButtons();
        break;
    default:
        return CCtlT_Base::OnMessage(message);
    }
    return 0;
}

void CParamControl::UpdateButtons() {
    const bool enabled = m_param && m_param->IsEnabled();
    m_down.setEnabled(enabled && m_param->CanDecrease());
    m_up.setEnabled(enabled && m_param->CanIncrease());
    m_stepSize.setEnabled(enabled && HasStepSizes());
}

QString CParamControl::SpokenName() const {
    return !m_label.isEmpty() ? m_label : m_param ? m_param->GetLabel() : QString();
}

QString CParamControl::SpokenValue() const {
    return m_param ? m_param->GetValueText() : QString();
}

// --- Look

/// From left to right: the text, step down, step size (narrower), step up. Neighbours share a
/// line.
void CParamControl::PlaceButtons() {
    const int top = m_topLine ? 1 : 0;
    // The same with and without a top line, and in all rows of a column that has grown.
    const int buttonWidth = RoundToInt((UnroundedSize(*this).height() - 1) * 0.87) + 1;
    const int narrow = RoundToInt(buttonWidth * 0.3 / 0.35);
    const int buttonHeight = height() - 1 - top;
    m_up.setGeometry(width() - buttonWidth, top, buttonWidth, buttonHeight);
    m_stepSize.setGeometry(m_up.x() + 1 - narrow, top, narrow, buttonHeight);
    m_down.setGeometry(m_stepSize.x() + 1 - buttonWidth, top, buttonWidth, buttonHeight);
}

/// The area of the texts.
QRect CParamControl::PanelRect() const {
    const int top = m_topLine ? 1 : 0;
    return {0, top, m_hasButtons ? m_down.x() : width(), height() - 1 - top};
}

void CParamControl::DrawContents(QPainter& painter) {
    painter.fillRect(rect(), ThemeColor(ThemeParamFrame));
    const QRect panel = PanelRect();
    painter.fillRect(panel, ThemeGradient(m_selected ? ThemeParamSelected : ThemeParam, 2,
                                          panel.topLeft(), panel.bottomLeft()));
    if (!m_param)
        return;
    painter.setPen(ThemeColor(m_selected ? ThemeParamTextSelected : ThemePanelText));

    QRect label(panel.left() + 2, panel.top() + 1, panel.width() - 4,
                RoundToInt(panel.height() * 0.4));
    const QString step = HasStepSizes() && m_hasButtons ? m_param->GetStepText() : QString();
    painter.setFont(UiFont(8.5 * ZoomOf(*this)));
    if (!step.isEmpty()) {
        const int stepWidth = painter.fontMetrics().horizontalAdvance(step);
        painter.drawText(label, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, step);
        label.setLeft(label.left() + stepWidth + 4);
    }
    DrawFittingText(painter, label, SpokenName());

    painter.setFont(UiFont(11 * ZoomOf(*this)));
    DrawFittingText(painter,
                    QRect(QPoint(panel.left() + 2, label.bottom() + 1),
                          QPoint(panel.right() - 2, panel.bottom())),
                    m_param->GetValueText());
}
