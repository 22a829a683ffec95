#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "ascan/fft_menu.h"
#include "ascan/without_screen/gate_panel.h"

#include <optional>

/// The A-scan of the set-up dialogs: a view of fixed size, with the FFT menu below it while it
/// shows a spectrum. A double click enlarges it. In its compact form it picks a region with a row
/// of buttons instead of the mouse.
///
/// What is drawn, and gates that are dragged, are the view's.
class CAScanPainter : public QWidget {
    Q_OBJECT
public:
    enum Form { Normal, Compact };
    explicit CAScanPainter(QWidget* parent = nullptr, Form form = Normal);
    ~CAScanPainter() override;

    /// Shows the settings of a channel. It isn't owned.
    void AttachPulrec(CPulrec* channel);
    /// Of the channel, or one that this view shows instead.
    void SetDisplayMode(DisplayMode mode);
    /// Shows the traces with the channel's gain or one of their own. Without samples only what
    /// lies over the trace is left.
    void SetAScanData(std::span<const int16_t> first, std::span<const int16_t> second,
                      std::optional<float> gain = {});
    /// Shows the channel's current A-scan.
    void Render();
    /// Shows what has changed in View().Drawing.
    void DrawOverlays() { View().Redraw(); }

    CCTL_AScanZ8M1& View() const;

    /// In the upper right corner.
    void SetCaption(const QString& caption);
    /// A recorded A-scan: neither the freeze state nor the end of the range is marked.
    void SetStatic(bool on);
    bool MayEnlarge; ///< by a double click
    /// A double click on the last column shows a tenth more than the range.
    void AllowExtendedRange(bool on);
    /// Dragging the trace looks around for a moment.
    void AllowDelayDrag(bool on);

    /// A part of the trace, in fractions of the display, that a double click shows over the whole
    /// width. Then it doesn't enlarge the view.
    struct ZoomWindow {
        float Start = 0, Width = 1;
    };
    void SetZoom(const std::optional<ZoomWindow>& window);

    /// Enlarged, it fills whatever place its owner gives it.
    void SetEnlarged(bool on);
    bool IsEnlarged() const { return m_enlarged; }

    /// What the buttons of the compact form have picked, in pixels of its 200 columns.
    struct Region {
        int Start = 0, Width = 0;
        int Level = 0; ///< percent
    };
    /// Edits gate A. Ends with RegionPicked or PickCancelled.
    void OpenGatePanel();
    void CloseGatePanel(bool accept);

signals:
    /// The owner gives it more place, or takes it back. The view has its large readouts then.
    void EnlargedChanged(bool enlarged);
    void ZoomChanged(bool zoomedIn);
    void RegionPicked(const CAScanPainter::Region& region);
    void PickCancelled();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    class PainterView;
    DisplayMode GetDisplayMode() const { return View().Drawing.DisplayMode; }
    QSize OwnSize() const;
    void Arrange();
    void OnDoubleClick();
    void ShowGate();

    const Form m_form;
    bool m_enlarged = false;
    bool m_mayExtend = false;
    bool m_mayDragDelay = false;
    PainterView* m_view;
    CFFTMenu m_fftMenu;
    std::unique_ptr<GatePanel> m_gatePanel;
};
