#include "views/live/encoder_choice.h"

#include "foundation/registry.h"
#include "link/encoder_list.h"
#include "link/instrument_link.h"
#include "setup/encoders/encoder_names.h"

static constexpr int FirstAxis = 1;

EncoderChoice::EncoderChoice(QWidget* parent) : QComboBox(parent) {
    connect(this, &QComboBox::activated, this, &EncoderChoice::UseEncoder);
}

EncoderChoice::~EncoderChoice() {
    EncoderList().AssignToAxis({}, FirstAxis);
}

const QString& EncoderChoice::Name() const {
    return m_name.isEmpty() ? DefaultEncoderName : m_name;
}

void EncoderChoice::LoadSettings(const CRegistry& key) {
    key.ReadString(StoredName, m_name);
}

void EncoderChoice::SaveSettings(CRegistry& key) const {
    if (!m_name.isEmpty())
        key.WriteString(StoredName, m_name);
}

void EncoderChoice::RequestEncoderList() {
    clear();
    InstrumentLink().RequestEncoderList();
}

void EncoderChoice::OnEncoderListChanged() {
    ListEncoders(*this, m_name);
    if (currentIndex() >= 0)
        UseEncoder();
}

void EncoderChoice::UseEncoder() {
    m_name = currentText();
    EncoderList().AssignToAxis(m_name, FirstAxis);
    CInstrumentLink& link = InstrumentLink();
    link.SendEncoderSelect(m_name);
    link.SendEncoderAxisMask(FirstAxis);       // from here on it counts
    link.SetDataStreaming(link.IsStreaming()); // records of before don't tell where it is
}

void EncoderChoice::focusInEvent(QFocusEvent* event) {
    QComboBox::focusInEvent(event);
    emit Focused();
}
