#pragma once

#include "ui/base_dialog.h"

class CPrinter;

/// A magnified part of a TOFD picture with the values of its edges. It can be printed.
class CTofdZoomDlg : public CBaseDialog {
    Q_OBJECT
public:
    static constexpr int PrintButton = 1000;

    struct Part {
        QImage Picture;      ///< as large as it was on the screen
        QString Left, Right; ///< positions
        QString Top, Bottom; ///< times or depths
    };
    CTofdZoomDlg(Part part, QWidget* parent);

    const Part& Shown() const { return m_part; }
    void WriteReport(CPrinter& printer) const;

    /// The smaller a part, the more it is magnified; but no further than the room that there is.
    static QSize Magnified(QSizeF part, QSize room);

protected:
    void OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;

private:
    void DrawPart(QPainter& painter) const;

    Part m_part;
    QRect m_place; ///< of the picture
};
