#pragma once

#include "ascan/ascan_presenter.h"
#include "ascan/ctl_ascan.h"
#include "ascan/fft_menu.h"
#include "ui/picker.h"

#include <QBasicTimer>
#include <QPointer>

#include <memory>

class CZoomLabel;
enum class Text : int;

/// The A-scan of a channel, as every screen shows it: trace, gates, curves and readouts. Gates that
/// the operator moves here move in the channel.
///
///     ascan.AttachPulrec(&channel);         // once, and when another channel is to be shown
///     ascan.ShowAScan(channel.CurrentAScan());
///     ascan.UpdateGates(CPulrec::BitGateA); // after a change of the channel
///
/// The channel isn't owned and has to outlive the binding. Colours follow the operator's choice.
class CCTL_AScanZ8M1 : public CCTL_AScan, private PickSurface {
    Q_OBJECT
public:
    explicit CCTL_AScanZ8M1(QWidget* parent = nullptr);
    ~CCTL_AScanZ8M1() override;

    /// Shows the settings of another channel; the trace stays until there is a new one. Null
    /// takes the channel away.
    void AttachPulrec(CPulrec* channel);
    CPulrec* Channel() const { return Presenter.Channel(); }

    /// Turns the channel into Drawing. Its options (peak marks, colours, settings of the trace) are
    /// set here, before UpdateAll.
    CAScanPresenter Presenter{Drawing};
    // The updates of the Presenter, and shown.
    void UpdateAll();
    void UpdateCurves();
    void UpdateGates(int gates = CPulrec::AllGates);

    /// Copies the A-scan and shows it. One without samples takes the trace away.
    void ShowAScan(const CAScan& scan);
    /// The channel's current one.
    void RefreshFromPulrec();
    /// Shows AScan again, formed anew where its settings have changed.
    void ProcessAndShow();
    void ClearTrace() { ShowAScan(CAScan()); }
    /// The display is back where it was set, before its second is over.
    void EndLookingAround();
    CAScan AScan; ///< the A-scan on display

    bool GainShown = false;          ///< the gain in the top right corner
    bool StateShown = true;          ///< the freeze state and the end of an extended range
    bool DelayDrag = false;          ///< dragging the trace looks around for a moment
    bool ExtendOnDoubleClick = true; ///< on the last column
    bool ShownWithoutTrace = false;  ///< gates and curves, in place of EmptyText
    Text EmptyText;                  ///< at first a short mark

    /// A panel with large readouts; null while it is hidden.
    void ShowZoomLabel(bool show);
    CZoomLabel* ZoomLabel() const { return m_zoomLabel; }
    /// In place of everything else, until it is empty.
    void ShowBlinkingMessage(const QString& text);

    /// The operator sets this menu's markers on the spectrum, with the mouse or with the arrow keys
    /// and Enter. The menu isn't owned; null takes it away.
    void AttachFftMenu(CFFTMenu* menu);
    /// The markers on the spectrum where there is no menu.
    std::array<CFFTMenu::Marker, 3> FftMarkers;

    /// Takes the colours again after ColorSchemeChanged.
    intptr_t OnMessage(const Message& message) override;

signals:
    void DoubleClicked();

protected:
    bool IsDrawingShown() const override {
        return m_message.isEmpty() && (ShownWithoutTrace || !Drawing.Trace.empty());
    }
    void DrawContents(QPainter& painter) override;
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void OnGateMoved(int gate);
    void UpdateColors();
    QString Warning() const;
    void DrawBox(QPainter& painter, const QString& text, const QColor& color,
                 Qt::Alignment place = Qt::AlignCenter) const;
    void DrawLogarithmicLines(QPainter& painter) const;
    void DrawFreezeState(QPainter& painter) const;

    bool IsOnLastColumn(QPoint position) const;
    bool IsLookingAround() const { return m_heldTime || m_lookBack.isActive(); }
    void BeginLookingAround(QPoint position);
    void LookAround(QPoint position);

    // ctl_ascan_z8m1_picks.cpp
    void OnFftCommand(int code);
    int DistanceFromPicture(QPoint position) const override;
    QPoint PlaceUnder(QPoint position) const override;
    void MovePick(int column);
    bool TakePick();
    CFFTMenu::Marker PickedPoint() const;
    void DrawFftMarkers(QPainter& painter) const;
    void DrawPick(QPainter& painter) const;

    QPointer<CFFTMenu> m_fftMenu;
    friend class SpectrumPick;
    Picker m_pointing{*this, *this};
    int m_pickColumn = 0;     ///< the point lies on the trace here
    bool m_pressTook = false; ///< the last press ended a pick

    QString m_message;
    QBasicTimer m_blink;
    bool m_blinkOn = false;
    CZoomLabel* m_zoomLabel = nullptr;

    /// Microseconds: this time stays under the pointer, which the delay follows.
    std::optional<double> m_heldTime;
    QBasicTimer m_lookBack; ///< until the delay goes back to where it was
};
