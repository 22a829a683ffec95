#pragma once

#include "support/operated_screen.h"
#include "views/strips/screen/recorded_strips.h"

#include <QApplication>

/// A screen of recorded strips with an operator at it.
template <class Screen>
class OperatedStripScreen : public Operated<Screen> {
public:
    explicit OperatedStripScreen(std::unique_ptr<StripInspection> inspection = {}) {
        this->show();
        if (inspection)
            this->SetInspection(std::move(inspection));
    }
    /// As if the dialog of the strip had ended with it.
    void ChooseFor(int strip, StripEditRecord::Result result) {
        this->OnStripEditResult(strip, result);
    }

    Strip& At(int strip) { return this->Inspection()->Strips[size_t(strip)]; }
    StripPanel& Panel(int strip) { return this->Markers().Panel(strip); }
    StripOptions& Options() { return *this->template findChild<StripOptions*>(); }
    CCTL_DefectEdit& Editor() {
        return this->template Control<CCTL_DefectEdit>(Screen::DefectEditor);
    }
    std::string Readout(int strip) {
        return (Panel(strip).PositionCaption() + u' ' + Panel(strip).LengthCaption()).toStdString();
    }

    void Mouse(QEvent::Type type, int strip, float position,
               Qt::MouseButton button = Qt::LeftButton) {
        CCTL_AScanStrip& control = this->Chart().StripAt(strip);
        const StripGeometry& geometry = this->Chart().Geometry();
        const QPoint point = geometry.LineAt(geometry.MiddleOf(position), 80).center() +
                             control.ClientRect().topLeft();
        QMouseEvent event(type, point, control.mapToGlobal(point),
                          type == QEvent::MouseMove ? Qt::NoButton : button, button, {});
        QApplication::sendEvent(&control, &event);
    }
    void Click(int strip, float position, Qt::MouseButton button = Qt::LeftButton) {
        Mouse(QEvent::MouseButtonPress, strip, position, button);
        Mouse(QEvent::MouseButtonRelease, strip, position, button);
    }
    void Drag(int strip, float from, float to) {
        Mouse(QEvent::MouseButtonPress, strip, from);
        Mouse(QEvent::MouseMove, strip, to);
        QThread::msleep(LongestStripClick + 10);
        Mouse(QEvent::MouseButtonRelease, strip, to);
    }
};
