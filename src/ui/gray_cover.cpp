#include "ui/gray_cover.h"

#include "ui/base_dialog.h"

#include <QPainter>

namespace {
/// The veil is painted over the window's content: that needs no help from the desktop.
class CDLG_GrayDlg : public QWidget {
public:
    explicit CDLG_GrayDlg(QWidget* window) : QWidget(window) {
        setGeometry(window->rect());
        window->installEventFilter(this);
        show();
        raise();
    }

protected:
    bool eventFilter(QObject* window, QEvent* event) override {
        if (event->type() == QEvent::Resize)
            setGeometry(static_cast<QWidget*>(window)->rect());
        return false;
    }
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), QColor(0, 0, 0, 90)); }
};
} // namespace

QWidget* CoverWithGray(QWidget* window) {
    return new CDLG_GrayDlg(window);
}

int DoModalOverGrayCover(QWidget* parent, CBaseDialog& dialog) {
    QWidget* window = parent->window();
    if (!dialog.parentWidget())
        dialog.setParent(window, dialog.windowFlags());
    const QPointer<QWidget> cover = CoverWithGray(window);
    const int result = dialog.DoModal();
    delete cover;
    return result;
}
