#pragma once

#include "link/active_screen.h"
#include "link/silence_watch.h"
#include "ui/base_dialog.h"

class CPulrec;

/// For the service: has the instrument calibrate its zero line, when it opens and on request, and
/// shows the trace of the first channel meanwhile. However it ends, the instrument is told to stop.
class CZeroCalib : public CBaseDialog {
    Q_OBJECT
public:
    enum ControlIds { Trace = 1022, Calibrate = 1068, Close = 1069 };

    explicit CZeroCalib(QWidget* parent = nullptr);
    CZeroCalib(QWidget* parent, CPulrec& channel);

    intptr_t OnMessage(const Message& message) override;
    void done(int result) override;

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnPaint(QPainter& painter) override;

private:
    std::optional<ActiveScreenScope> m_instrument;
    SilenceWatch m_silence;
};
