#include "setup/param_dialog.h"

#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "ui/param_control.h"
#include "ui/theme.h"

#include <QLabel>
#include <QPainter>

CParamDialog::CParamDialog(QWidget* parent, CPulrec& channel, const DialogLayout& layout,
                           const QSize& size)
    : CBaseDialog(layout, parent), m_channel(channel) {
    ResizeClient(size);
}

CParamControl& CParamDialog::AddParam(Param param, const QRect& place) {
    auto* control = new CParamControl;
    AddControl(control, FirstParamId + int(m_loans.size()));
    control->setGeometry(place);
    control->SetTopLine(true);
    control->SetChannel(&m_channel);
    const TargetRef lender = m_channel.At(param).NotifyWindow();
    m_loans.push_back({control, lender});
    control->Bind(m_channel.At(param));
    // It may be in sight behind the dialog, and must not show another value.
    connect(control, &CParamControl::ValueChanged, this, [lender](Param changed) {
        Send(lender, {MessageId::ParamValue, int(changed)});
    });

    std::vector<CParamControl*> controls;
    for (const Loan& loan : m_loans)
        controls.push_back(loan.Control);
    m_selection.SetControls(std::move(controls));
    return *control;
}

CSmallButton& CParamDialog::AddButton(int id, const QRect& place, Text text) {
    auto* button = new CSmallButton(LangText(text));
    AddControl(button, id);
    button->setGeometry(place);
    button->SetFontSize(12);
    return *button;
}

QLabel& CParamDialog::AddReadout(int id, const QString& title, const QPoint& corner, int width) {
    const auto add = [&](int labelId, const QRect& place, double points) -> QLabel& {
        auto* label = new QLabel;
        AddControl(label, labelId);
        QPalette colors = label->palette();
        colors.setColor(QPalette::Window, Qt::black);
        colors.setColor(QPalette::WindowText, ThemeColor(ThemePanelText));
        label->setPalette(colors);
        label->setAutoFillBackground(true);
        label->setAlignment(Qt::AlignCenter);
        label->setFont(UiFont(points));
        label->setGeometry(place);
        return *label;
    };
    add(-1, {corner, QSize(width, 16)}, 9).setText(title);
    return add(id, {corner + QPoint(0, 16), QSize(width, 24)}, 11);
}

QLabel& CParamDialog::AddResult(int id, const QString& title, const QPoint& corner, int width) {
    m_results.emplace_back(corner, QSize(width, ParamHeight));
    return AddReadout(id, title, corner, width);
}

void CParamDialog::OnInitDialog() {
    Place();
    TakeKeys(SteppingKeys);
}

void CParamDialog::Place() {
    const QWidget* parent = parentWidget();
    GrowWithOwner(); // which may have another size by now
    if (!m_anchor && (!parent || !FrameMargins().isNull()))
        return CentreWindow();
    if (const auto* dialog = qobject_cast<const CBaseDialog*>(parent))
        parent = dialog->Client();
    QRect place(QPoint(), size());
    place.moveBottomRight(m_anchor ? *m_anchor : parent->mapToGlobal(parent->rect().bottomRight()));
    if (!isWindow())
        return move(parentWidget()->mapFromGlobal(place.topLeft()));
    MoveOntoDesktop(place.topLeft());
}

void CParamDialog::OnPaint(QPainter& painter) {
    for (const QRect& result : m_results)
        painter.fillRect(result.adjusted(-1, -1, 1, 1), Qt::green);
    if (!FrameMargins().isNull())
        return;
    painter.setPen(ThemeColor(ThemeText));
    painter.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}

void CParamDialog::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Enter)
        OnCommand(IDOK);
    else if (key == InstrumentKey::Escape)
        reject();
    else
        m_selection.OnKey(key);
}

void CParamDialog::done(int result) {
    for (const auto& [control, lender] : std::exchange(m_loans, {})) {
        CPulrecParam* param = control->GetParam();
        if (param->NotifyWindow() == control)
            param->SetNotifyWindow(lender);
    }
    CBaseDialog::done(result);
}
