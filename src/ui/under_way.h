#pragma once

#include <QObject>
#include <QRect>

class QWidget;

/// A window in which a scan or a motor may be running. While it is, nothing that the operator is
/// typing or reading may keep him from Stop.
class IUnderWay {
public:
    virtual ~IUnderWay() = default;
    virtual bool IsUnderWay() const = 0;
    /// Ends a running scan; nothing without one.
    virtual void StopScan() {}
    /// Where he stops it by a click, on the display.
    virtual QRect StopPlace() const { return {}; }
};

/// What is running in the window behind this dialog or menu, or null.
IUnderWay* UnderWayBehind(const QWidget* dialog);
/// Moves a dialog by the least way that leaves Stop in sight.
void KeepOffStop(QWidget& dialog);

/// An open menu or list takes the next click and the next key to close. This lets through what
/// stops a scan. The application has one.
class StopThroughMenus : public QObject {
public:
    explicit StopThroughMenus(QObject* application);
    bool eventFilter(QObject* receiver, QEvent* event) override;
};
