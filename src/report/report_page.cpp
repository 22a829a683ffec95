#include "report/report_page.h"

#include "foundation/inch.h"
#include "foundation/round.h"
#include "report/font_collection.h"

#include <QPainter>

QSizeF PageSetup::PaperSize(bool landscape) const {
    const QSizeF portrait = Letter ? QSizeF(215.9, 279.4) : QSizeF(210, 297);
    return landscape ? portrait.transposed() : portrait;
}

QSizeF PageSetup::TextArea(bool landscape) const {
    return PaperSize(landscape).shrunkBy(Margins);
}

static void SetClip(QPainter& painter, const QRectF& clip) {
    if (clip.isNull())
        painter.setClipping(false);
    else
        painter.setClipRect(clip);
}

void ReportPage::Draw(QPainter& painter, const PageSetup& setup, CFontCollection& fonts) const {
    const double scale = painter.device()->logicalDpiX() / MillimetresPerInch;
    painter.save();
    painter.scale(scale, scale);
    painter.translate(setup.Margins.left(), setup.Margins.top());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::black);
    for (const PagePicture& picture : Pictures) {
        SetClip(painter, picture.Clip);
        painter.drawImage(picture.Place, picture.Picture);
    }
    for (const PageText& text : Texts) {
        SetClip(painter, text.Clip);
        const QTransform page = painter.worldTransform();
        painter.translate(text.Baseline);
        painter.scale(CFontCollection::Unit, CFontCollection::Unit);
        const CFontCollection::Entry& font = fonts.FindOrAddFont(text.Style);
        painter.setFont(font.Font);
        painter.drawText(QPointF(), text.Text);
        if (text.Style.Font & UnderlinedFont) // a font's own line cuts through letters
            painter.fillRect(QRectF(0, font.Metrics.descent(),
                                    font.Metrics.horizontalAdvance(text.Text),
                                    font.Metrics.lineWidth() / 2),
                             Qt::black);
        painter.setWorldTransform(page);
    }
    painter.restore();
}

QImage ReportPage::Preview(const PageSetup& setup, int dotsPerInch) const {
    const double scale = dotsPerInch / MillimetresPerInch;
    const QSizeF paper = setup.PaperSize(Landscape) * scale;
    QImage image(RoundToInt(paper.width()), RoundToInt(paper.height()), QImage::Format_RGB32);
    image.setDotsPerMeterX(RoundToInt(scale * 1000));
    image.setDotsPerMeterY(RoundToInt(scale * 1000));
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    CFontCollection fonts;
    Draw(painter, setup, fonts);
    return image;
}
