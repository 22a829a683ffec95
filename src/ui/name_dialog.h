#pragma once

#include "ui/base_dialog.h"
#include "ui/changed_dialog.h"

#include <optional>

enum class Text : int;

/// Asks for a name, with a keyboard on the screen.
class CEncNameDlg : public CBaseDialog {
    Q_OBJECT
public:
    explicit CEncNameDlg(QWidget* parent = nullptr);

    QString Name;            ///< shown at first; then, after IDOK, the new one
    QString Prompt;          ///< the caption; "Enter Text" without one
    bool IsFileName = false; ///< it takes only the characters of one
    bool EscapeAsks = false; ///< something that was worked out waits for the name
    /// Names that are taken, case apart. "Default" is taken as well where there is a list.
    std::optional<QStringList> UsedNames;

    void reject() override { CancelOrAsk(*this, EscapeAsks); }

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnOK() override;

private:
    void Refuse(Text textId);
};
