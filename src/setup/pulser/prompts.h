#pragma once

#include "ui/message_box.h"

#include <QElapsedTimer>

#include <memory>

class CPulrec;
class CurveTools;
class ValueNotice;

/// The one box in which the pulser/receiver screen asks or tells something while its A-scan goes
/// on running. The screen's controls wait for an answer, but not for the end of a notice: it says
/// what is to be done with them.
class Prompts {
public:
    Prompts(CBaseDialog& screen, CPulrec& channel, CurveTools& curves)
        : m_screen(screen), m_channel(channel), m_curves(curves) {}

    /// The channel has given the echo in gate A a gain of its own: shall it become a DAC point?
    void AskForDacPoint();
    /// The DAC lock stands in the way of a point.
    void AskToReleaseLock();
    void Tell(const QString& text);
    /// These values as they are now. With another one in its place, the notice is over.
    void TellValues(const ValueNotice& notice);
    void OnValues();
    /// What has to be changed on the screen. It follows the changes, and goes with the last one.
    void TellConditions(const QStringList& unmet);
    void OnConditions(const QStringList& unmet);

    /// Enter and Esc close a notice before they do anything else.
    bool OnKey(InstrumentKey key);
    void OnAnswer(int answer);
    /// Takes the box away as if the operator had said No.
    void Dismiss() { OnAnswer(CDLG_MessageBox::Cancel); }
    /// It speaks of a set-up that is about to go.
    void DismissNotice() {
        if (IsNotice())
            Dismiss();
    }
    /// A point can be taken only while its echo has the right height; the box offers what is due.
    /// A weak echo leaves that height and comes back with every other A-scan: that is no change.
    void Refresh();

private:
    enum class Purpose { Notice, Values, Conditions, DacPoint, DacLock };
    bool IsNotice() const { return m_purpose <= Purpose::Conditions; }
    bool HasPointHeight() const;
    void Ask(Purpose purpose, Text caption, Text question);
    void Tell(Purpose purpose, const QString& text);
    void Open(Purpose purpose, MessageBoxContent content);

    CBaseDialog& m_screen;
    CPulrec& m_channel;
    CurveTools& m_curves;
    Purpose m_purpose = Purpose::Notice;
    std::function<bool()> m_isStillSo; ///< of the values in a notice
    std::unique_ptr<CDLG_MessageBox> m_box;
    QElapsedTimer m_hadHeight;  ///< the echo of a DAC point
    bool m_pointWanted = false; ///< as soon as it has that height again
};
