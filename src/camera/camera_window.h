#pragma once

#include "ui/base_dialog.h"

#include <QImage>

/// The small window with one or two camera pictures. It floats over its screen and never takes the
/// keys from it. It only shows; closing it is a request to its manager.
class CDLG_Camera : public CDialogNC {
    Q_OBJECT
public:
    static constexpr size_t MostPictures = 2;

    explicit CDLG_Camera(QWidget* owner);

    void SetPictures(std::vector<QImage> pictures);
    const std::vector<QImage>& Pictures() const { return m_pictures; }
    /// Shrinks it to a bar at the bottom of its screen, or brings it back to where it was.
    void PlaceWindow(bool minimise);
    bool IsShrunk() const { return m_fullPlace.isValid(); }

signals:
    void CloseRequested();

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnCancel() override { emit CloseRequested(); }

private:
    QSize DesignSize() const;

    std::vector<QImage> m_pictures;
    QWidget* m_shrink;
    QRect m_fullPlace; ///< while it is a bar
};
