#pragma once

#include <QObject>
#include <QPointF>
#include <QPointer>

class QMouseEvent;

/// A double tap counts only in the window in which it began. When its first half has opened or
/// closed a window, the second would press whatever has come to lie under the finger. The
/// application has one.
class SecondTapFilter : public QObject {
public:
    static constexpr int FingerWidth = 30; ///< how far apart the two halves may be, in pixels

    explicit SecondTapFilter(QObject* application);

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool IsStray(const QObject* window, const QMouseEvent& press) const;

    /// The last one that counted, as it ended.
    struct Tap {
        QPointer<const QObject> Window;
        QPointF Place;
        quint64 Time = 0;
    } m_last;
    bool m_swallowing = false;
};
