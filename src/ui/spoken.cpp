#include "ui/spoken.h"

#include "ui/param_control.h"

#include <QAccessibleWidget>

namespace {

class SpokenWidget : public QAccessibleWidget {
public:
    SpokenWidget(QWidget* control, const ISpoken& spoken)
        : QAccessibleWidget(control, spoken.SpokenRole()), m_spoken(spoken) {}

    QString text(QAccessible::Text kind) const override {
        if (kind == QAccessible::Name)
            return m_spoken.SpokenName();
        // Readers that know no values but numbers read the description.
        if (kind == QAccessible::Value || kind == QAccessible::Description)
            return m_spoken.SpokenValue();
        return QAccessibleWidget::text(kind);
    }

private:
    const ISpoken& m_spoken;
};

/// A parameter can be changed from a screen reader, too.
class SpokenParam : public SpokenWidget, public QAccessibleValueInterface {
public:
    explicit SpokenParam(CParamControl* control)
        : SpokenWidget(control, *control), m_control(*control) {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::ValueInterface && m_control.GetParam())
            return static_cast<QAccessibleValueInterface*>(this);
        return SpokenWidget::interface_cast(type);
    }
    QAccessible::State state() const override {
        QAccessible::State state = SpokenWidget::state();
        const CPulrecParam* param = m_control.GetParam();
        if (!param || !param->IsEnabled())
            state.disabled = true;
        else
            state.focusable = true;
        state.focused = m_control.IsSelected() && m_control.window()->isActiveWindow();
        return state;
    }

    QVariant currentValue() const override { return double(m_control.GetParam()->GetValue()); }
    void setCurrentValue(const QVariant& value) override { m_control.ChangeValue(value.toFloat()); }
    QVariant minimumValue() const override { return double(m_control.GetParam()->Min()); }
    QVariant maximumValue() const override { return double(m_control.GetParam()->Max()); }
    QVariant minimumStepSize() const override {
        return double(m_control.GetParam()->GetBaseStep());
    }

    QStringList actionNames() const override { return {increaseAction(), decreaseAction()}; }
    void doAction(const QString& action) override {
        if (action == increaseAction())
            m_control.OnStepUp();
        else if (action == decreaseAction())
            m_control.OnStepDown();
    }

private:
    CParamControl& m_control;
};

QAccessibleInterface* MakeInterface(const QString&, QObject* object) {
    if (auto* param = qobject_cast<CParamControl*>(object))
        return new SpokenParam(param);
    const auto* spoken = dynamic_cast<const ISpoken*>(object);
    return spoken ? new SpokenWidget(static_cast<QWidget*>(object), *spoken) : nullptr;
}

} // namespace

void LetControlsSpeak() {
    QAccessible::installFactory(MakeInterface);
}
