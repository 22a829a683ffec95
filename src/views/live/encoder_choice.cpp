#include "views/live/encoder_choice.h"

#include "foundation/registry.h"
#include "link/encoder_list.h"
#include "link/instrument_link.h"

static constexpr int FirstAxis = 1;
static constexpr char DefaultEncoder[] = "Default";

EncoderChoice::EncoderChoice(QWidget* parent) : QComboBox(parent), m_name(DefaultEncoder) {
    connect(this, &QComboBox::activated, this, [this] {
        UseEncoder();
        InstrumentLink().SendEncoderAxisMask(FirstAxis);
    });
}

EncoderChoice::~EncoderChoice() {
    EncoderList().AssignToAxis({}, FirstAxis);
}

void EncoderChoice::LoadSettings(const CRegistry& key) {
    key.ReadString(StoredName, m_name);
}

void EncoderChoice::SaveSettings(CRegistry& key) const {
    key.WriteString(StoredName, m_name);
}

void EncoderChoice::RequestEncoderList() {
    clear();
    InstrumentLink().RequestEncoderList();
}

void EncoderChoice::OnEncoderListChanged() {
    clear();
    for (const CEncoderInfo& encoder : EncoderList().GetEncoders())
        addItem(encoder.name);
    if (count() == 0)
        return;
    int index = findText(m_name);
    if (index < 0)
        index = findText(m_name, Qt::MatchFixedString); // in other letters
    setCurrentIndex(index >= 0 ? index : std::max(findText(DefaultEncoder), 0));
    UseEncoder();
}

void EncoderChoice::UseEncoder() {
    m_name = currentText();
    EncoderList().AssignToAxis(m_name, FirstAxis);
    InstrumentLink().SendEncoderSelect(m_name);
}

void EncoderChoice::focusInEvent(QFocusEvent* event) {
    QComboBox::focusInEvent(event);
    emit Focused();
}
