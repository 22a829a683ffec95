#pragma once

#include "tools/palette_bar.h"
#include "ui/picker.h"

/// What a scan picture leaves out: levels weaker than one, and echoes outside two distances.
struct ScanFilter {
    int Level = NoFilterCut;
    double MinDistance = 0, MaxDistance = 0; ///< millimetres

    bool operator==(const ScanFilter&) const = default;
};

/// A palette bar on which the operator drags the markers of a filter. A marker that he does not
/// touch keeps its exact value.
class FilterBar : public PaletteBar, private PickSurface {
    Q_OBJECT
public:
    enum class Marker { Amplitude, Minimum, Maximum };
    static QColor ColorOf(Marker marker);

    /// Without distances in the content there is only the amplitude's marker.
    FilterBar(Content content, const ScanFilter& filter, QWidget* parent = nullptr);

    const ScanFilter& Filter() const { return m_filter; }
    bool Has(Marker marker) const { return marker == Marker::Amplitude || Shown().Distances; }
    /// Where it is taken hold of.
    QPoint Handle(Marker marker) const;
    /// The marker follows pointer and arrow keys until a click.
    void Pick(Marker marker);
    bool IsDragging() const { return m_dragged.has_value(); }

signals:
    void Changed();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    class MarkerPick;
    // A marker's places are the levels, or the pixels of the distance scale.
    int DistanceFromPicture(QPoint position) const override {
        return DistanceFrom(rect(), position);
    }
    QPoint PlaceUnder(QPoint position) const override;
    int PlaceOf(Marker marker) const;
    QRect Reach() const;
    void Begin(Marker marker);
    void MoveTo(int place);
    void Restore();

    ScanFilter m_filter, m_before;
    Marker m_marker = Marker::Amplitude; ///< that was moved last
    std::optional<int> m_dragged;        ///< how far beside its handle it was taken
    Picker m_picker{*this, *this};
};
