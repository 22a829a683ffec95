#pragma once

#include "model/channel/pulrec_state.h"
#include "ui/buttons.h"

#include <QWidget>

#include <array>
#include <span>
#include <vector>

class CPulrec;
enum class PictureId : int;

/// The strip below an A-scan that shows its spectrum: buttons to place up to three frequency
/// markers, and their readout. It keeps the markers and draws the readout. The search in the
/// spectrum is the A-scan view's: it hears of each button by Command and answers with SetMarker.
class CFFTMenu : public QWidget {
    Q_OBJECT
public:
    static constexpr int Width = 400, Height = 37;

    /// What Command says.
    enum CommandCode { PickPeak, PickSingle, PickDifference, FindBand3dB, FindBand20dB, Cleared };

    /// A place on the spectrum; -1 and -1 for none.
    struct Marker {
        float Frequency = -1; ///< MHz
        int Amplitude = -1;   ///< 0 to 199 of the display's height
        bool IsSet() const { return Frequency >= 0; }
        bool operator==(const Marker&) const = default;
    };
    /// What the markers measure; the numbers stand in files. The second and third marker belong to
    /// it as follows.
    enum Measure {
        Nothing = -1,
        Peak = 0,       ///< the third marker is the peak
        Single = 1,     ///< the first marker
        Difference = 2, ///< the first has the lower, the second the higher frequency
        Band = 3,       ///< the edges, where found, and the peak as the third
    };

    explicit CFFTMenu(QWidget* parent = nullptr);

    const std::array<Marker, 3>& Markers() const { return m_shown; }
    const Marker& PeakMarker() const { return m_shown[2]; }
    Measure Result() const {
        return Measure(FftMeasureOf(m_shown[0].IsSet(), m_shown[1].IsSet(), m_shown[2].IsSet()));
    }
    /// What the operator is picking now; Nothing while he isn't.
    Measure PickMode() const { return m_pick; }
    /// He is to show one point or two.
    bool IsPicking() const { return m_pick >= Peak && m_pick <= Difference; }
    /// This is the button that has begun it.
    bool IsPickingFor(const QWidget& button) const;

    // --- The view's answers
    /// The next point of the measurement; `final` with its last one. A single marker needs one
    /// point, the peak and the difference two, of which the peak's last is the peak itself. Band
    /// edges come as the lower, then the upper one. Points that were not found are left empty.
    void SetMarker(float frequency, int amplitude, bool final);
    /// Shows where the pointer is during a pick.
    void SetPointer(float frequency);
    /// What was measured before is back.
    void CancelPick();

    /// The spectrum is drawn in another scale: what was measured on it keeps its frequencies. It
    /// begins at 0 MHz; an empty one changes nothing.
    void MoveOnto(std::span<const int16_t> spectrum, float top);

    /// As the clear button does.
    void OnClearMarkers();
    /// Clears the markers without a word to the view.
    void ClearMarkerValues();
    void DisableButtons();

    // --- The markers of a channel, as its files keep them
    void LoadMarkers(const CPulrec& channel);
    /// During a pick those of before it.
    void SaveMarkers(CPulrec& channel) const;

signals:
    void Command(int code);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    /// A part of the readout: an icon, or a text where there is none.
    struct Piece {
        PictureId Icon = {};
        QString Text;
    };
    struct Line {
        std::vector<Piece> Pieces;
        int FontSize = 18;
    };
    Line ResultLine() const;
    Line PickLine() const;
    void DrawLine(QPainter& painter, const Line& line, int left, int width, bool centred) const;
    void DrawBand(QPainter& painter) const;

    void StartPick(Measure pick);
    void EndPick();
    void ShowBandButtons(bool on);
    CSmallButton& Button(int index) { return m_buttons[size_t(index)]; }

    std::array<CSmallButton, 7> m_buttons;
    std::array<Marker, 3> m_shown;
    std::array<Marker, 3> m_before;         ///< the pick that is running
    std::array<float, 2> m_pointer{-1, -1}; ///< MHz, during a pick
    Measure m_pick = Nothing;
};
