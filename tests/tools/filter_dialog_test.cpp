#include "report/texts.h"
#include "support/dialog_script.h"
#include "tools/filter_dialog.h"

#include <QLabel>
#include <QTest>

TEST(FilterDialog, MarkersAreDraggedOrPickedAndNeverCross) {
    using enum FilterBar::Marker;
    const Texts texts;
    const ScanFilter given{NoFilterCut, 5.123, 20};
    CDLG_FilterSet dialog(
        {{.Table = ScanColorTable(0, {}), .Distances = DistanceScale{5, 25.3, true}}, given});
    dialog.show();
    auto& bar = dialog.Control<FilterBar>(CDLG_FilterSet::Bar);
    const auto readout = [&](int id) { return dialog.Control<QLabel>(id).text().toStdString(); };
    const auto drag = [&](FilterBar::Marker marker, int pixels, Qt::MouseButton letGo) {
        const QPoint to = bar.Handle(marker) + QPoint(pixels, 30);
        QTest::mousePress(&bar, Qt::LeftButton, {}, bar.Handle(marker));
        QTest::mouseMove(&bar, to);
        QTest::mouseRelease(&bar, letGo, {}, to);
        if (letGo != Qt::LeftButton)
            QTest::mouseRelease(&bar, Qt::LeftButton, {}, to);
    };
    drag(Amplitude, -100, Qt::RightButton);
    EXPECT_EQ(dialog.Filter(), given);
    EXPECT_EQ(readout(CDLG_FilterSet::AmplitudeReadout), "0.0dB");

    drag(Amplitude, -200, Qt::LeftButton);
    EXPECT_EQ(dialog.Filter(), (ScanFilter{153, 5.123, 20}));
    EXPECT_EQ(readout(CDLG_FilterSet::AmplitudeReadout), "34.3dB"); // 52 %

    drag(Minimum, 500, Qt::LeftButton);
    EXPECT_NEAR(dialog.Filter().MinDistance, 19.85, 1e-6);

    dialog.Control<QAbstractButton>(CDLG_FilterSet::PickMaximum).click();
    PressKeys(dialog, {InstrumentKey::Left, InstrumentKey::Right, InstrumentKey::Enter});
    EXPECT_NEAR(dialog.Filter().MaxDistance, 20.05, 1e-6);
    EXPECT_EQ(readout(CDLG_FilterSet::MaximumReadout), "0.789in");
    EXPECT_TRUE(dialog.isVisible());
}
