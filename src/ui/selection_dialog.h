#pragma once

#include "ui/base_dialog.h"

/// Offers a few choices as large buttons. It stays open until its owner ends it.
class CDLG_DynamicSelection : public CBaseDialog {
    Q_OBJECT
public:
    struct Choice {
        QString Text;
        int Value;
    };

    explicit CDLG_DynamicSelection(QWidget* parent = nullptr);

    /// Once. The window gets this size, in the middle of its parent.
    void SetupButtons(const std::vector<Choice>& choices, const QSize& window = {250, 250},
                      double fontSize = 12);
    void SetTitle(const QString& text) { setWindowTitle(text); }

signals:
    void Chosen(int value, int index);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    /// The screen's keys rest while there is a choice to make. Esc does what the caption's button
    /// does.
    void OnKey(InstrumentKey key) override;

private:
    std::vector<int> m_values;
};
