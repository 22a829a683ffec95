#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "ui/buttons.h"
#include "views/strips/strip.h"

/// What stands at the start of a recorded strip: the A-scan of one column, the buttons for cursor
/// and measurement, and what was measured.
class StripPanel : public QWidget {
    Q_OBJECT
public:
    /// Below the A-scan.
    static constexpr int Footer = 37;
    /// Above it, if there is one.
    static constexpr int TitleHeight = 17;

    explicit StripPanel(QWidget* parent = nullptr);

    /// With the settings of its segment, which must stay until another column is shown. A column
    /// that is not there shows no A-scan, and the strip's own settings.
    void ShowSampleAScan(const Strip& strip, int column);
    int ShownColumn() const { return m_column; } ///< -1 for none
    /// `startOnly`: the operator hasn't chosen the end yet.
    void ShowMeasurement(std::optional<StripMeasurement> measurement, bool imperial,
                         bool startOnly = false);
    const QString& PositionCaption() const { return m_position; }
    const QString& LengthCaption() const { return m_length; }

    QString Title; ///< whether there is one has to be settled before the panel is placed
    CCTL_AScanZ8M1 Pane{this};
    CSmallButton CursorButton{this}, MeasureButton{this};

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    int m_column = -1;
    QString m_position, m_length;
    QRect m_captions;
};
