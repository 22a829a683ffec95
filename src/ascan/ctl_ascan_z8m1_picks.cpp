// The markers on the spectrum, and how the operator places them.

#include "ascan/ctl_ascan_z8m1.h"
#include "ascan/fft_picker.h"
#include "foundation/round.h"
#include "ui/pictures.h"

#include <QPainter>

#include <algorithm>

/// One or two points on the trace, for the FFT menu.
class SpectrumPick : public PointerPick {
public:
    explicit SpectrumPick(CCTL_AScanZ8M1& view) : m_view(view) {}
    QRect Bounds() const override { return {QPoint(), m_view.ClientSize()}; }
    bool ScrollsAtEdge() const override { return false; }
    bool IsSwitchedBy(const QWidget& button) const override {
        return m_view.m_fftMenu && m_view.m_fftMenu->IsPickingFor(button);
    }
    void Move(QPoint place) override { m_view.MovePick(place.x()); }
    bool Click() override { return m_view.TakePick(); }
    void Cancel() override {
        if (m_view.m_fftMenu)
            m_view.m_fftMenu->CancelPick();
        m_view.Redraw();
    }

private:
    CCTL_AScanZ8M1& m_view;
};

void CCTL_AScanZ8M1::AttachFftMenu(CFFTMenu* menu) {
    if (menu == m_fftMenu)
        return;
    m_pointing.Cancel();
    if (m_fftMenu)
        m_fftMenu->disconnect(this);
    m_fftMenu = menu;
    if (!menu)
        return;
    connect(menu, &CFFTMenu::Command, this, &CCTL_AScanZ8M1::OnFftCommand);
    connect(menu, &QObject::destroyed, this, [this] {
        m_fftMenu.clear(); // a pick that ends must not tell it any more
        m_pointing.Cancel();
    });
}

void CCTL_AScanZ8M1::OnFftCommand(int code) {
    if (!Channel())
        return m_fftMenu->CancelPick();
    switch (code) {
    case CFFTMenu::PickPeak:
    case CFFTMenu::PickSingle:
    case CFFTMenu::PickDifference:
        return m_pointing.Begin(std::make_unique<SpectrumPick>(*this),
                                {ClientSize().width() / 2, 0});
    case CFFTMenu::FindBand3dB:
        MarkBand(*m_fftMenu, 3, *Channel(), Presenter.Spectrum());
        break;
    case CFFTMenu::FindBand20dB:
        MarkBand(*m_fftMenu, 20, *Channel(), Presenter.Spectrum());
        break;
    case CFFTMenu::Cleared:
        m_pointing.Cancel();
        break;
    default:
        break;
    }
    Redraw();
}

// --- A pick: the point stays on the trace and follows the pointer or the arrow keys

int CCTL_AScanZ8M1::DistanceFromPicture(QPoint position) const {
    return DistanceFrom(rect(), position);
}

QPoint CCTL_AScanZ8M1::PlaceUnder(QPoint position) const {
    return ToClient(position);
}

CFFTMenu::Marker CCTL_AScanZ8M1::PickedPoint() const {
    const auto [from, to] = SamplesAt(m_pickColumn);
    if (from >= to || !Channel())
        return {};
    const float low = Channel()->GetParamFloat(Param::LowFFT);
    const float high = Channel()->GetParamFloat(Param::HighFFT);
    const int lastColumn = std::max(ClientSize().width() - 1, 1);
    return {low + (high - low) * float(m_pickColumn) / float(lastColumn),
            int(Drawing.Trace[FindPeak(from, to)])};
}

void CCTL_AScanZ8M1::MovePick(int column) {
    m_pickColumn = std::clamp(column, 0, std::max(ClientSize().width() - 1, 0));
    m_fftMenu->SetPointer(PickedPoint().Frequency);
    Redraw();
}

/// True when that was the last point.
bool CCTL_AScanZ8M1::TakePick() {
    const CFFTMenu::Marker point = PickedPoint();
    if (!point.IsSet())
        return false; // there is no spectrum yet
    TakePoint(*m_fftMenu, point, *Channel(), Presenter.Spectrum());
    Redraw();
    m_pressTook = !m_fftMenu->IsPicking();
    return m_pressTook;
}

// --- Drawing

void CCTL_AScanZ8M1::DrawFftMarkers(QPainter& painter) const {
    const auto& markers = m_fftMenu ? m_fftMenu->Markers() : FftMarkers;
    constexpr PictureId Icons[] = {PictureId::SpectrumMarker1, PictureId::SpectrumMarker2,
                                   PictureId::SpectrumMarker3};
    constexpr int IconSize = 19;
    const QSize size = ClientSize();
    const float low = Channel()->GetParamFloat(Param::LowFFT);
    const float band = Channel()->GetParamFloat(Param::HighFFT) - low;
    for (size_t i = 0; i < markers.size(); ++i) {
        const auto [frequency, amplitude] = markers[i];
        if (!markers[i].IsSet() || amplitude < 0 || !(band > 0))
            continue;
        const int x = RoundToInt((frequency - low) * float(size.width() - 1) / band);
        const int y = Rows().Row(DisplayMode::Spectrum, float(amplitude));
        if (x >= 0 && x < size.width())
            PictureIcon(Icons[i]).paint(&painter, x - IconSize / 2, y - IconSize / 2, IconSize,
                                        IconSize);
    }
    if (m_pointing.Running())
        DrawPick(painter);
}

void CCTL_AScanZ8M1::DrawPick(QPainter& painter) const {
    constexpr int Arm = 8;
    const int y = Rows().Row(DisplayMode::Spectrum, float(PickedPoint().Amplitude));
    painter.setPen(QPen(Qt::red, 2)); // stands out from the trace in every colour scheme
    painter.drawLine(m_pickColumn - Arm, y, m_pickColumn + Arm, y);
    painter.drawLine(m_pickColumn, y - Arm, m_pickColumn, y + Arm);
}
