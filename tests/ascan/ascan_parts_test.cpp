#include "ascan/ascan_col_dlg.h"
#include "ascan/ascan_colors.h"
#include "ascan/ascan_trace_image.h"
#include "foundation/current.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "support/synthetic_ascan.h"
#include "ui/display_services.h"

#include <QComboBox>
#include <QTest>

#include <gtest/gtest.h>

namespace {

struct House {
    SettingsStore settings;
    Provide<SettingsStore> provideSettings{settings};
    CAppPreferences preferences;
    Provide<CAppPreferences> provide{preferences};
};

/// The lowest row with a black pixel in these columns.
int Bottom(const QImage& picture, int from, int to) {
    for (int y = picture.height() - 1; y >= 0; --y)
        for (int x = from; x < to; ++x)
            if (picture.pixelColor(x, y) == Qt::black)
                return y;
    return -1;
}

} // namespace

TEST(AScanColorsDialog, AppliesTheChoiceOnlyWhenSaved) {
    House house;
    house.preferences.AScanColor = 2;
    for (const auto& [key, expected] : {std::pair(Qt::Key_Escape, 2), {Qt::Key_Return, 3}}) {
        CAscanColDlg dialog;
        dialog.show();
        auto& schemes = *dialog.findChild<QComboBox*>();
        EXPECT_EQ(schemes.count(), AScanSchemeCount);
        EXPECT_EQ(schemes.currentIndex(), 2);
        for (const auto arrow :
             {InstrumentKey::Up, InstrumentKey::Down, InstrumentKey::Down, InstrumentKey::Down})
            Send(KeyTargetOf(&dialog), {MessageId::InstrumentKey, int(arrow)});
        QTest::keyClick(&dialog, key);
        EXPECT_EQ(house.preferences.AScanColor, expected);
    }
}

TEST(AScanTraceImage, ShowsTheTraceOfASpectrum) {
    CPulrec channel;
    channel.SetParamValue(Param::Gain, 40);
    CAScanTraceImage image;
    const std::vector<int16_t> trace = SyntheticTrace(400, {{0.5, 0.8}}, 40);
    image.DrawTrace(trace, trace, channel.SampleScale(), 40, 0, false);
    const QImage picture = image.CreateBitmap();
    EXPECT_NEAR(Bottom(picture, 0, 60), 49, 1);
    EXPECT_NEAR(Bottom(picture, 60, 90), 49 + 0.8 * 49, 2);

    image.DrawTrace({}, {}, channel.SampleScale(), 40, 0, false);
    EXPECT_EQ(Bottom(image.CreateBitmap(), 0, 150), -1);
}

TEST(DisplayServices, WritesLengthsWithTheirUnit) {
    EXPECT_EQ(FormatLengthWithUnit(12.34, false), "12.3mm");
    EXPECT_EQ(FormatLengthWithUnit(12.34, true), "12.34in");
}
