#pragma once

#include "ascan/ascan_drawing.h"
#include "model/channel/pulrec.h"

#include <optional>
#include <vector>

class CSingleTemplateData;

/// Turns a channel and an A-scan into things to draw. It writes them into the AScanDrawing of a
/// view and knows neither the view nor any other widget; the view repaints itself afterwards.
///
/// The channel is read afresh by each call, so another one can be taken at any time. Neither the
/// channel nor the drawing is owned.
class CAScanPresenter {
public:
    explicit CAScanPresenter(AScanDrawing& drawing, CPulrec* channel = nullptr);

    void SetChannel(CPulrec* channel) {
        m_channel = channel;
        m_lift = 0; // its curves have no trace yet
    }
    CPulrec* Channel() const { return m_channel; }

    bool PeakMarks = false; ///< mark the echoes that are read in gates A and B
    /// Colours of this scheme in place of the operator's choice.
    std::optional<int> FixedScheme;
    /// The picture of the small views: grid and gate A have the trace's colour, the other gates
    /// those of curves.
    bool FewColors = false;
    /// Settings that the trace is formed with instead of the channel's, where the ProcFix bit is
    /// set. A fixed display mode holds for the whole drawing. PP_NO_STANDARD_LEVEL also leaves the
    /// gain text as it is.
    CAScanProcParams Overrides;

    /// Everything but the trace: display mode, curves, gates, templates, colours.
    void UpdateAll();
    /// The DAC or DGS curve and the curves beside it.
    void UpdateCurves();
    /// Only the curves beside it, after a change of their distance.
    void UpdateOffsetCurves();
    /// Those of these CPulrec::GateBits, and the curves, which a gate with a gain of its own
    /// raises.
    void UpdateGates(int gates = CPulrec::AllGates);
    /// The stored reference curves of the channel's template.
    void UpdateTemplates();
    void UpdateColors();

    /// The trace and the peak marks of an A-scan, which is formed and evaluated for it unless that
    /// was done. False, and nothing changes, when it has no samples.
    bool ShowAScan(CAScan& scan);
    /// The whole spectrum that the trace is a part of; empty in other display modes.
    const std::vector<int16_t>& Spectrum() const { return m_spectrum; }

    /// Asks the channel for it, and draws what came of that.
    void SetExtendedView(bool on);

private:
    DisplayMode GetDisplayMode() const;
    ASCAN_CURVE& Curve(int index) { return m_drawing.Curves[size_t(index)]; }
    void ShowOffsetCurves(bool first, bool second, bool third);
    void PlaceOffsetCurve(int curve, int db);
    std::vector<float> TemplatePoints(const CSingleTemplateData& entry) const;
    void ApplyOverrides(CAScan& scan) const;
    void ShowSpectrum(const CAScan& scan);
    void PlacePeak(const CAScan& scan, const CAScanGateResult& gate, ASCAN_MARKER& mark) const;

    AScanDrawing& m_drawing;
    CPulrec* m_channel;
    std::vector<int16_t> m_spectrum;
    float m_lift = 0; ///< dB by which the standard level has raised the trace
};
