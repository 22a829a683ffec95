#pragma once

#include <QPointer>
#include <QWidget>

#include <vector>

class CSmallButton;

/// The keyboard on the screen: types into an edit beside it, as a real one would, and shows which
/// keys of a real one are down. Its keys fill the area that it gets. It starts in the program's
/// language; a key of its own changes to the next layout.
class CVirtualKB : public QWidget {
    Q_OBJECT
public:
    explicit CVirtualKB(QWidget* parent = nullptr);

    /// The edit that the keys go to.
    void SetTarget(QWidget* edit);

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void OnCharacterKey(int index);
    void SendKey(int key, const QString& text = {});
    void SetShift(bool on);
    void SelectLayout(int layout);
    void ShowLabels();
    void PlaceKeys(double keyWidth, double keyHeight);

    std::vector<CSmallButton*> m_characters;
    CSmallButton *m_shift, *m_space, *m_backspace, *m_delete, *m_layoutButton;
    QPointer<QWidget> m_target;
    int m_layout = 0;
    QChar m_accent; ///< a dead key waits for its letter
};
