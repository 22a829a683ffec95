#pragma once

#include <QComboBox>

class CRegistry;

/// The list from which the operator chooses the encoder of a scan along a line. The chosen one
/// counts on the first axis, here and in the instrument, for as long as the list lives.
class EncoderChoice : public QComboBox {
    Q_OBJECT
public:
    explicit EncoderChoice(QWidget* parent = nullptr);
    ~EncoderChoice() override;

    const QString& Name() const;
    void LoadSettings(const CRegistry& key);
    void SaveSettings(CRegistry& key) const;
    const char* StoredName = "Encoder"; ///< in the settings store

    /// It is empty until the instrument has answered.
    void RequestEncoderList();
    /// For MessageId::EncoderList. An encoder that is gone stays chosen, and is missing.
    void OnEncoderListChanged();
    bool IsMissing() const { return currentIndex() < 0; }

signals:
    void Focused();

protected:
    void focusInEvent(QFocusEvent* event) override;

private:
    void UseEncoder();

    QString m_name; ///< empty until one is chosen, or used for want of a choice
};
