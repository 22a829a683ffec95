#pragma once

#include <QLabel>

/// A few words over the contents of a picture, for what the operator has to know while he looks at
/// that. They take no clicks.
class PictureNotice : public QLabel {
    Q_OBJECT
public:
    explicit PictureNotice(QWidget& picture);
    /// At the left or the right edge, or in the middle; nothing is shown for an empty text.
    void Say(const QString& text, Qt::Alignment side = Qt::AlignHCenter);

protected:
    bool eventFilter(QObject* picture, QEvent* event) override;

private:
    void Place();

    Qt::Alignment m_side = Qt::AlignHCenter;
};
