#pragma once

#include <QObject>
#include <QPointF>
#include <QPointer>

class QMouseEvent;
class QWidget;

/// A double tap counts only where it began. When its first half has opened or closed a window, or
/// has made its own button go, the second would press whatever has come to lie under the finger.
/// The application has one.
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
    QPointer<const QWidget> m_pressed; ///< the control of that tap
    bool m_swallowing = false;
};
