#include "views/strips/screen/strip_panel.h"

#include "foundation/language.h"
#include "ui/display_services.h"
#include "ui/fitting_text.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"

StripPanel::StripPanel(QWidget* parent) : QWidget(parent) {
    constexpr int IconSize = 24;
    CursorButton.SetIcon(PictureIcon(PictureId::StripCursor), IconSize, IconSize);
    MeasureButton.SetIcon(PictureIcon(PictureId::StripMeasure), IconSize, IconSize);
    CursorButton.setAccessibleName(LangText(Text::AScanRecovery));
    MeasureButton.setAccessibleName(LangText(Text::Measurement));
    // Settings are changed in the strip's dialog, where that can be cancelled.
    Pane.GateDrag = Pane.ExtendOnDoubleClick = Pane.StateShown = false;
    ShowMeasurement({}, false);
}

void StripPanel::ShowSampleAScan(const Strip& strip, int column) {
    m_column = strip.HasSampleData(column) ? column : -1;
    Pane.AttachPulrec(m_column < 0 ? &strip.Settings() : &strip.GetSampleSettings(column));
    Pane.ShowAScan(strip.GetAScan(column));
}

void StripPanel::ShowMeasurement(std::optional<StripMeasurement> measurement, bool imperial,
                                 bool startOnly) {
    const auto text = [imperial](float length) { return FormatLengthWithUnit(length, imperial); };
    m_position = m_length = LangText(Text::NotMeasured);
    if (measurement)
        m_position = text(measurement->Start);
    if (measurement && !startOnly) {
        m_position += u'-' + text(measurement->End);
        m_length = QStringLiteral("Δ=") + text(std::abs(measurement->End - measurement->Start));
    }
    update();
}

void StripPanel::resizeEvent(QResizeEvent*) {
    // Narrow, for both ends of a measurement behind 10 m stand beside them.
    constexpr int Button = 30, Height = 34, Gap = 2;
    const QSize size = DesignSize(*this);
    const int width = size.width(), paneTop = Title.isEmpty() ? 0 : TitleHeight;
    const int paneHeight = std::max(std::min(size.height() - paneTop - Footer, width * 2 / 3), 0);
    const int paneWidth = std::min(width, (paneHeight * 3 + 3) / 2);
    PlaceZoomed(Pane, {(width - paneWidth) / 2, paneTop, paneWidth, paneHeight});
    const int top = paneTop + paneHeight + Footer - Height, left = 2 * (Button + Gap);
    PlaceZoomed(CursorButton, {0, top, Button, Height});
    PlaceZoomed(MeasureButton, {Button + Gap, top, Button, Height});
    m_captions = {left, top, width - left, Height};
}

void StripPanel::paintEvent(QPaintEvent*) {
    ZoomedPainter painter(*this);
    painter.setFont(UiPixelFont(12, QFont::Normal));
    DrawFittingText(painter, {0, 0, painter.Size.width(), TitleHeight}, Title);
    painter.setPen(ThemeColor(ThemeValueText));
    QRect box(m_captions.topLeft(), QSize(m_captions.width(), m_captions.height() / 2 - 1));
    for (const QString* text : {&m_position, &m_length}) {
        painter.fillRect(box, ThemeColor(ThemeValue));
        DrawFittingText(painter, box, *text);
        box.moveBottom(m_captions.bottom());
    }
}
