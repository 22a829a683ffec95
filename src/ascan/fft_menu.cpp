#include "ascan/fft_menu.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>

#include <cmath>

namespace {

/// The buttons, in the order of the commands that they give. Those for the band edges of a peak
/// lie in the places of the first three and take turns with them.
enum ButtonIndex { PeakButton, SingleButton, DifferenceButton, Band3, Band20, BackButton, Clear };
struct MenuButton {
    int Left;
    PictureId Icon;
    QSize IconSize;
    Text Name;
    const char* Depth = ""; ///< of a band
};
constexpr MenuButton MenuButtons[] = {
    {0, PictureId::SpectrumPeak, {23, 18}, Text::MainFrequency},
    {36, PictureId::SpectrumSingle, {13, 15}, Text::Frequency},
    {72, PictureId::SpectrumDifference, {24, 18}, Text::FrequencyDifference},
    {0, PictureId::SpectrumBand3db, {13, 18}, Text::FrequencyRange, " -3 dB"},
    {36, PictureId::SpectrumBand20db, {13, 18}, Text::FrequencyRange, " -20 dB"},
    {72, PictureId::SpectrumBack, {12, 7}, Text::Back},
    {365, PictureId::Clear, {14, 11}, Text::Clear},
};
constexpr int MenuButtonSize = 35;

constexpr QRect ReadoutRect(110, 1, 252, 35);
constexpr QColor ReadoutColor(0, 255, 0);
constexpr int IconWidth = 11;
constexpr PictureId MarkerIcons[] = {PictureId::Marker1, PictureId::Marker2, PictureId::Marker3};

constexpr int TopRow = 199; // row of amplitude 0 on the spectrum that files keep

QString FrequencyText(const QString& number) {
    return QStringLiteral(" = ") + number + u' ' + LangText(Text::Megahertz);
}
/// As precise as need be.
QString ResultText(float frequency) {
    return FrequencyText(QString::number(RoundToDecimals(frequency, 3), 'g', 7));
}
/// Keeps its length while the pointer moves.
QString PointerText(float frequency) {
    return FrequencyText(QString::number(double(frequency), 'f', 3));
}

} // namespace

CFFTMenu::CFFTMenu(QWidget* parent) : QWidget(parent) {
    resize(Width, Height);
    for (size_t i = 0; i < m_buttons.size(); ++i) {
        CSmallButton& button = m_buttons[i];
        const MenuButton& row = MenuButtons[i];
        button.setParent(this);
        button.setGeometry(row.Left, 1, MenuButtonSize, MenuButtonSize);
        button.SetIcon(PictureIcon(row.Icon), row.IconSize.width(), row.IconSize.height());
        button.setAccessibleName(LangText(row.Name) + QLatin1String(row.Depth));
    }
    ShowBandButtons(false);
    const auto on = [this](ButtonIndex button, auto action) {
        connect(&m_buttons[button], &CSmallButton::Command, this, action);
    };
    on(PeakButton, [this] { StartPick(Peak); });
    on(SingleButton, [this] { StartPick(Single); });
    on(DifferenceButton, [this] { StartPick(Difference); });
    for (const ButtonIndex band : {Band3, Band20}) {
        on(band, [this, band] {
            m_pick = Band;
            emit Command(band == Band3 ? FindBand3dB : FindBand20dB);
        });
    }
    on(BackButton, [this] { ShowBandButtons(false); });
    on(Clear, [this] { OnClearMarkers(); });
}

void CFFTMenu::resizeEvent(QResizeEvent*) {
    ZoomControls(*this, {Width, Height});
}

void CFFTMenu::ShowBandButtons(bool on) {
    for (const ButtonIndex button : {PeakButton, SingleButton, DifferenceButton})
        Button(button).setVisible(!on);
    for (const ButtonIndex button : {Band3, Band20, BackButton})
        Button(button).setVisible(on);
}

void CFFTMenu::DisableButtons() {
    for (CSmallButton& button : m_buttons)
        button.setEnabled(false);
}

void CFFTMenu::ClearMarkerValues() {
    m_shown = m_before = {};
}

void CFFTMenu::OnClearMarkers() {
    ClearMarkerValues();
    ShowBandButtons(false);
    update();
    emit Command(Cleared);
}

// --- A pick

void CFFTMenu::StartPick(Measure pick) {
    m_before = std::exchange(m_shown, {});
    m_pointer = {-1, -1};
    m_pick = pick;
    Button(pick).SetPressed(true);
    setEnabled(false);
    update();
    emit Command(pick);
}

bool CFFTMenu::IsPickingFor(const QWidget& button) const {
    return IsPicking() && &button == &m_buttons[size_t(m_pick)];
}

void CFFTMenu::EndPick() {
    if (IsPicking())
        Button(m_pick).SetPressed(false);
    m_pick = Nothing;
    setEnabled(true);
    update();
}

void CFFTMenu::CancelPick() {
    if (IsPicking())
        m_shown = m_before;
    ShowBandButtons(PeakMarker().IsSet());
    EndPick();
}

void CFFTMenu::MoveOnto(std::span<const int16_t> spectrum, float top) {
    if (spectrum.empty() || !(top > 0))
        return;
    const int last = int(spectrum.size()) - 1;
    for (auto* markers : {&m_shown, &m_before})
        for (Marker& marker : *markers)
            if (marker.IsSet())
                marker.Amplitude = spectrum[size_t(
                    std::min(RoundToInt(float(last) * marker.Frequency / top), last))];
}

void CFFTMenu::SetPointer(float frequency) {
    if (IsPicking())
        m_pointer[m_shown[0].IsSet()] = frequency;
    update();
}

void CFFTMenu::SetMarker(float frequency, int amplitude, bool final) {
    const Marker point = frequency >= 0 ? Marker{frequency, amplitude} : Marker{};
    auto& [first, second, peak] = m_shown;
    if (m_pick == Nothing)
        return;
    if (m_pick == Single) {
        first = point;
        return EndPick();
    }
    if (!final) {
        first = point;
        return;
    }
    switch (m_pick) {
    case Peak:
        first = {};
        peak = point;
        ShowBandButtons(peak.IsSet());
        return EndPick();
    case Difference:
        second = point;
        if (first.Frequency > second.Frequency)
            std::swap(first, second);
        return EndPick();
    default:
        second = point;
        if (!first.IsSet())
            std::swap(first, second);
        return EndPick();
    }
}

// --- Files

void CFFTMenu::LoadMarkers(const CPulrec& channel) {
    ClearMarkerValues();
    for (size_t i = 0; i < m_shown.size(); ++i) {
        const FftMarker& stored = channel.FftMarkers[i];
        if (stored.Frequency >= 0)
            m_shown[i] = {stored.Frequency, TopRow - stored.Row};
    }
    ShowBandButtons(PeakMarker().IsSet());
    update();
}

void CFFTMenu::SaveMarkers(CPulrec& channel) const {
    const float low = channel.GetParamFloat(Param::LowFFT);
    const float band = channel.GetParamFloat(Param::HighFFT) - low;
    constexpr int LastColumn = 399;
    const auto& markers = IsPicking() ? m_before : m_shown;
    for (size_t i = 0; i < markers.size(); ++i) {
        const Marker& marker = markers[i];
        FftMarker& stored = channel.FftMarkers[i] = {};
        if (!marker.IsSet())
            continue;
        const double column = band > 0 ? (marker.Frequency - low) * LastColumn / band : 0;
        stored = {.Frequency = marker.Frequency,
                  .Column = int16_t(std::clamp(RoundToInt(column), INT16_MIN, INT16_MAX)),
                  .Row = int16_t(TopRow - marker.Amplitude)};
    }
}

// --- The readout

CFFTMenu::Line CFFTMenu::PickLine() const {
    const auto [from, to] = m_pointer;
    const bool hasFirst = to >= 0; // the pointer looks for the second point
    const QString fromText = from >= 0 ? PointerText(from) : QString();
    if (m_pick == Difference && hasFirst) {
        const float distance = to - from;
        const QString sign = distance < 0 ? QString() : QStringLiteral("+");
        const QString number = std::abs(distance) < 0.01F
                                   ? QStringLiteral("0")
                                   : sign + QString::number(double(distance), 'f', 2);
        return {{{PictureId::Marker2, {}},
                 {{}, QStringLiteral("-")},
                 {PictureId::Marker1, {}},
                 {{}, FrequencyText(number)}}};
    }
    if (m_pick == Peak && hasFirst)
        return {{{PictureId::Marker1, {}},
                 {{}, fromText + u' '},
                 {PictureId::Marker2, {}},
                 {{}, PointerText(to)}},
                15};
    return {{{PictureId::Marker1, {}}, {{}, fromText}}};
}

CFFTMenu::Line CFFTMenu::ResultLine() const {
    const auto& [first, second, peak] = m_shown;
    switch (Result()) {
    case Peak:
        return {{{PictureId::Marker3, {}}, {{}, ResultText(peak.Frequency)}}};
    case Single:
        return {{{PictureId::Marker1, {}}, {{}, ResultText(first.Frequency)}}};
    case Difference:
        return {{{PictureId::Marker2, {}},
                 {{}, QStringLiteral("-")},
                 {PictureId::Marker1, {}},
                 {{}, ResultText(second.Frequency - first.Frequency)}}};
    default:
        return {};
    }
}

void CFFTMenu::DrawLine(QPainter& painter, const Line& line, int left, int width,
                        bool centred) const {
    painter.setFont(UiPixelFont(line.FontSize));
    const QFontMetrics metrics(painter.font(), painter.device());
    const auto widthOf = [&metrics](const Piece& piece) {
        return piece.Icon != PictureId::None ? IconWidth : metrics.horizontalAdvance(piece.Text);
    };
    int length = 0;
    for (const Piece& piece : line.Pieces)
        length += widthOf(piece);
    if (centred)
        left += std::max(0, (width - length) / 2);
    for (const Piece& piece : line.Pieces) {
        const QRect box(left, 1, widthOf(piece), ReadoutRect.height() - 2);
        if (piece.Icon != PictureId::None)
            PictureIcon(piece.Icon).paint(&painter, box);
        else
            painter.drawText(box, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
                             piece.Text);
        left += box.width();
    }
}

/// The peak on the left, the edges that were found beside it.
void CFFTMenu::DrawBand(QPainter& painter) const {
    constexpr int FontSize = 11;
    const int column = (ReadoutRect.width() - 10) / 3;
    const auto& [first, second, peak] = m_shown;
    if (peak.IsSet())
        DrawLine(painter, {{{PictureId::Marker3, {}}, {{}, ResultText(peak.Frequency)}}, FontSize},
                 2, column, false);
    Line edges{{}, FontSize};
    if (first.IsSet())
        edges.Pieces = {{PictureId::Marker1, {}}, {{}, ResultText(first.Frequency) + u' '}};
    if (second.IsSet()) {
        edges.Pieces.push_back({PictureId::Marker2, {}});
        edges.Pieces.push_back({{}, ResultText(second.Frequency)});
    }
    DrawLine(painter, edges, column + 5, 2 * column, false);
}

void CFFTMenu::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor(ThemeBackground));
    const double zoom = ZoomOf(*this);
    const QRect readout = ZoomedPlace(*this, ReadoutRect);
    painter.fillRect(readout, Qt::black);
    painter.setPen(ReadoutColor);
    painter.drawRect(readout.adjusted(0, 0, -1, -1));
    painter.setClipRect(readout.adjusted(1, 1, -1, -1));
    painter.translate(QRectF(readout).center());
    painter.scale(zoom, zoom);
    painter.translate(-ReadoutRect.width() / 2.0, -ReadoutRect.height() / 2.0);
    if (m_pick == Nothing && Result() == Band)
        DrawBand(painter);
    else
        DrawLine(painter, m_pick == Nothing || m_pick == Band ? ResultLine() : PickLine(), 0,
                 ReadoutRect.width(), true);
}
