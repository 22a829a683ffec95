#pragma once

#include "model/channel/pulrec.h"
#include "setup/param_dialog.h"
#include "setup/recent_readings.h"
#include "ui/changed_dialog.h"

/// An echo from a known distance.
struct CalibrationPoint {
    float Path = 0; ///< in the channel's unit of length
    float Time = 0; ///< microseconds from the pulse, behind the interface gate from the surface
};

/// The probe delay and the velocity that explain both echoes; nothing where the channel cannot
/// take them. Behind the interface gate it takes no delay, and any will do.
std::optional<CPulrec::Calibration> CalibrateOnTwoPoints(const CPulrec& channel, CalibrationPoint a,
                                                         CalibrationPoint b);

/// Takes the echo of one reflector from gate A, then that of a farther one from gate B, while the
/// A-scan runs on. It ends with IDOK when it has a result, and leaves applying it to CAutoCalDlg2.
class CAutoCalDlg : public CParamDialog {
    Q_OBJECT
public:
    enum ControlIds { Back = 1012, Next = 1053, Calculate = 1054, TimeA = 1056, TimeB = 1058 };

    CAutoCalDlg(QWidget* parent, CPulrec& channel);

    /// The readouts T(A) and T(B) of the latest A-scan. What counts, and is shown, are the medians.
    void SetGateTimes(const Readout& a, const Readout& b);
    const CPulrec::Calibration& Result() const { return m_result; }

    void reject() override { CancelOrAsk(*this, m_step == Step::Ready, Calculate); }

protected:
    void OnCommand(int id) override;

private:
    enum class Step { MeasureA, MeasureB, Ready };
    void GoTo(Step step);
    void OnNext();
    void OnCalculate();

    Step m_step = Step::MeasureA;
    RecentReadings m_timesA, m_timesB; ///< noise may lift another half wave above the crest
    CPulrec::Calibration m_result;
};

/// Shows the result of a calibration; Apply gives it to the channel.
class CAutoCalDlg2 : public CParamDialog {
    Q_OBJECT
public:
    enum ControlIds { Apply = 1046, ProbeDelay = 1060, Velocity = 1062 };

    CAutoCalDlg2(QWidget* parent, CPulrec& channel, const CPulrec::Calibration& result);

    void reject() override { CancelOrAsk(*this, true, Apply); }

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;

private:
    const CPulrec::Calibration m_result;
};
