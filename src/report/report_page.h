#pragma once

#include <QImage>
#include <QMarginsF>
#include <QRectF>
#include <QString>

#include <vector>

class CFontCollection;
class QPainter;

// What a report is made of once its place on paper is known. All lengths are millimetres, font
// sizes points.

enum class ReportAlign { Left, Right, Centre, Justified };

/// Bits of a font style.
enum ReportFontStyle { PlainFont = 0, BoldFont = 1, ItalicFont = 2, UnderlinedFont = 4 };

struct TextStyle {
    float Size = 12;
    int Font = PlainFont;
    bool operator==(const TextStyle&) const = default;
};

struct PageSetup {
    bool Letter = false; ///< else A4
    bool Landscape = false;
    QMarginsF Margins{10, 10, 10, 10};

    QSizeF PaperSize(bool landscape) const;
    /// The paper without its margins. Places on a page are measured from its top left.
    QSizeF TextArea(bool landscape) const;
};

struct PageText {
    QPointF Baseline;
    QString Text;
    TextStyle Style;
    QRectF Clip; ///< null when all of it is seen
};

struct PagePicture {
    QRectF Place;
    QImage Picture;
    QRectF Clip;
};

/// One page as it will be seen. Printers, PDF files and previews all draw it here.
struct ReportPage {
    bool Landscape = false;
    std::vector<PageText> Texts;
    std::vector<PagePicture> Pictures;

    /// The painter's origin is the paper's corner, its unit the device's pixel.
    void Draw(QPainter& painter, const PageSetup& setup, CFontCollection& fonts) const;
    /// The whole sheet as a picture.
    QImage Preview(const PageSetup& setup, int dotsPerInch = 100) const;
};
