#include "ui/zoom_label.h"

#include <gtest/gtest.h>

TEST(ZoomLabel, ShowsTheReadoutsOfItsGates) {
    struct Case {
        CZoomLabel::Gates Gates;
        int Height;
        QString Shown; ///< for each of the eight readouts, whether its text is seen
    };
    const Case cases[] = {
        {{}, 100, QStringLiteral("--------")},
        {{.A = true}, 180, QStringLiteral("Vs------")},
        {{.B = true, .WithAngle = true}, 250, QStringLiteral("----Vsta")},
        {{.A = true, .B = true}, 180, QStringLiteral("Vs--Vs--")},
    };
    for (const Case& sample : cases) {
        CZoomLabel label;
        label.SetGates(sample.Gates);
        EXPECT_EQ(label.size(), QSize(150, sample.Height));
        const QImage empty = label.grab().toImage();
        for (size_t i = 0; i < 8; ++i) {
            std::array<QString, 8> texts;
            texts[i] = QStringLiteral("12.3");
            label.SetReadouts(texts);
            EXPECT_EQ(label.grab().toImage() != empty, sample.Shown[int(i)] != u'-')
                << sample.Height << " readout " << i;
        }
    }
}
