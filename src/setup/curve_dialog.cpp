#include "setup/curve_dialog.h"

#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QPainter>
#include <QRadioButton>

static constexpr int DiameterControl = 0, ThicknessControl = 1;

CCurveDlg::CCurveDlg(QWidget* parent, CPulrec& channel)
    : CParamDialog(parent, channel, {.Frame = DialogLayout::NoFrame}, {240, 179}),
      m_before(TestPiece()) {
    AddChoice(Flat, {5, 5, 230, 20}, Text::Flat);
    AddChoice(Curved, {5, 25, 20, ParamHeight});
    AddParam(Param::Diameter, {25, 25, 210, ParamHeight});
    AddChoice(Endless, {5, 75, 230, 19}, Text::InfiniteThickness);
    AddChoice(Walled, {5, 94, 20, ParamHeight});
    AddParam(Param::Thickness, {25, 94, 210, ParamHeight});
    FindControl(Curved)->setAccessibleName(LangText(Text::Diameter));
    FindControl(Walled)->setAccessibleName(LangText(Text::Thickness));
    CSmallButton::SetCommonFontSize({&AddButton(Apply, {5, 139, 110, 35}, Text::Apply),
                                     &AddButton(IDCANCEL, {125, 139, 110, 35}, Text::Cancel)},
                                    12);
    ShowChoices(DiameterControl);
    connect(&m_selection, &ParamSelection::Chosen, this, [this](int index) {
        const bool diameter = index == DiameterControl;
        if (!Uses(diameter ? Param::UseDiameter : Param::UseThickness))
            OnCommand(diameter ? Curved : Walled);
    });
}

void CCurveDlg::AddChoice(int id, const QRect& place, Text text) {
    auto* choice = new QRadioButton(LangText(text));
    AddControl(choice, id);
    choice->setAutoExclusive(false); // the channel says which are on
    choice->setFocusPolicy(Qt::TabFocus);
    choice->setFont(UiFont(10));
    choice->setGeometry(place);
}

CCurveDlg::Piece CCurveDlg::TestPiece() const {
    return {Uses(Param::UseDiameter), m_channel.At(Param::UseThickness).OwnValue() != 0,
            m_channel.GetParamFloat(Param::Diameter), m_channel.At(Param::Thickness).OwnValue()};
}

bool CCurveDlg::Uses(Param param) const {
    return m_channel.GetParamInt(param) != 0;
}

/// The selection goes to the next control that is in use.
void CCurveDlg::ShowChoices(int selected) {
    const bool curved = Uses(Param::UseDiameter), walled = Uses(Param::UseThickness);
    for (const auto& [id, on] :
         {std::pair(Flat, !curved), {Curved, curved}, {Endless, !walled}, {Walled, walled}})
        Control<QRadioButton>(id).setChecked(on);
    m_selection.Select(selected == DiameterControl && curved ? DiameterControl
                       : walled                              ? ThicknessControl
                                                             : ParamSelection::NoControl);
}

void CCurveDlg::OnCommand(int id) {
    if (id == Flat || id == Curved)
        m_channel.SetUseDiameter(id == Curved);
    else if (id == Endless || id == Walled)
        m_channel.SetUseThickness(id == Walled);
    else
        return CParamDialog::OnCommand(id == Apply ? IDOK : id);
    ShowChoices(id == Curved ? DiameterControl : ThicknessControl);
}

void CCurveDlg::done(int result) {
    if (result != IDOK) {
        // The tube covers what was set for a plate, so that comes last.
        m_channel.SetUseDiameter(false);
        m_channel.SetParamValue(Param::Diameter, m_before.Diameter);
        m_channel.SetParamValue(Param::Thickness, m_before.Thickness);
        m_channel.SetUseThickness(m_before.UseThickness);
        m_channel.SetUseDiameter(m_before.UseDiameter);
    }
    CParamDialog::done(result);
}

void CCurveDlg::OnPaint(QPainter& painter) {
    CParamDialog::OnPaint(painter);
    painter.drawLine(5, 71, 234, 71);
}
