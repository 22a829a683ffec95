#include "foundation/text.h"
#include "ui/buttons.h"
#include "ui/picker.h"
#include "ui/unsaved_work.h"

#include <QTest>
#include <QVBoxLayout>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// Chooses two places.
class TwoPlaces : public PointerPick {
public:
    explicit TwoPlaces(QStringList& told) : m_told(told) {}
    QRect Bounds() const override { return {0, 0, 100, 100}; }
    Text Hint() const override { return m_taken ? Text::PickSegmentEnd : Text::PickSegmentStart; }
    void Move(QPoint place) override { m_place = place; }
    bool Click() override {
        m_told << QString("%1,%2").arg(m_place.x()).arg(m_place.y());
        return std::exchange(m_taken, true);
    }
    void Finish() override { m_told << "done"; }
    void Cancel() override { m_told << "cancelled"; }

private:
    QStringList& m_told;
    QPoint m_place;
    bool m_taken = false;
};

/// A window with a picture of 100 x 100 places in the middle of its control, a button close to it
/// and a plain area far below.
class PickerTest : public testing::Test, protected PickSurface {
protected:
    PickerTest() {
        m_window.resize(300, 400);
        m_control.setGeometry(50, 50, 200, 200);
        m_button.setGeometry(100, 80, 100, 18); // two pixels above the picture
        m_area.setGeometry(0, 300, 300, 100);
        m_window.show();
        QObject::connect(&m_button, &QAbstractButton::clicked, [this] { m_told << "button"; });
        QObject::connect(&m_picker, &Picker::HintChanged,
                         [this](Text hint) { m_hints.push_back(hint); });
    }
    int DistanceFromPicture(QPoint position) const override {
        return DistanceFrom({50, 50, 100, 100}, position);
    }
    QPoint PlaceUnder(QPoint position) const override { return position - QPoint(50, 50); }

    void Begin() {
        m_told.clear();
        m_picker.Begin(std::make_unique<TwoPlaces>(m_told), {50, 50});
    }
    /// At a place of the picture, or beside it, on whatever lies there.
    void ClickAt(QPoint place, Qt::MouseButton button = Qt::LeftButton) {
        const QPoint point = m_control.pos() + QPoint(50, 50) + place;
        QWidget* const child = m_window.childAt(point);
        QWidget* const under = child ? child : &m_window;
        QTest::mouseClick(under, button, {}, under->mapFrom(&m_window, point));
    }

    QWidget m_window, m_control{&m_window}, m_area{&m_window};
    CSmallButton m_button{"Exit", &m_window};
    Picker m_picker{m_control, *this};
    QStringList m_told;
    std::vector<Text> m_hints;
};

} // namespace

TEST_F(PickerTest, TakesClicksOnThePictureAndThoseThatSlippedOverItsEdge) {
    Begin();
    ClickAt({10, 20});
    ClickAt({110, 112});
    EXPECT_EQ(m_told, QStringList({"10,20", "99,99", "done"}));
    EXPECT_THAT(m_hints, ElementsAre(Text::PickSegmentStart, Text::PickSegmentEnd, Text::NoText));
    ClickAt({10, 20});
    EXPECT_EQ(m_told.size(), 3);
}

TEST_F(PickerTest, AClickWhereNothingIsWorkedChangesNothing) {
    Begin();
    ClickAt({10, 20});
    for (const QPoint place : {QPoint(50, 220), {130, 50}, {-40, 50}}) // the second: its own edge
        ClickAt(place);
    ClickAt({30, 40});
    EXPECT_EQ(m_told, QStringList({"10,20", "30,40", "done"}));
}

TEST_F(PickerTest, GoesOnWhenTheOperatorComesBackFromAnotherWindow) {
    const auto tell = [this](QEvent::Type type) {
        QEvent event(type);
        QCoreApplication::sendEvent(&m_control, &event);
    };
    Begin();
    ClickAt({10, 20});
    tell(QEvent::WindowDeactivate);
    ClickAt({60, 60}); // which brings the window back
    tell(QEvent::WindowDeactivate);
    tell(QEvent::WindowActivate);
    ClickAt({60, 60}); // so does this one, on other desktops
    EXPECT_EQ(m_told, QStringList("10,20"));
    QTest::qWait(350);
    ClickAt({30, 40});
    EXPECT_EQ(m_told, QStringList({"10,20", "30,40", "done"}));

    Begin();
    tell(QEvent::WindowDeactivate);
    BeforeLoss(&m_window, [this] { m_told << "closed"; });
    EXPECT_EQ(m_told, QStringList({"cancelled", "closed"})) << "half a pick is nothing to save";
}

TEST_F(PickerTest, AButtonEndsItAndDoesItsOwnWorkAndSoDoesARightClickAnywhere) {
    const std::tuple<QPoint, Qt::MouseButton, QStringList> cases[] = {
        {{50, -10}, Qt::LeftButton, {"cancelled", "button"}}, // as near as a slip
        {{50, 220}, Qt::RightButton, {"cancelled"}},
        {{130, 50}, Qt::RightButton, {"cancelled"}},
        {{50, 50}, Qt::RightButton, {"cancelled"}},
    };
    for (const auto& [place, button, told] : cases) {
        Begin();
        ClickAt(place, button);
        EXPECT_EQ(m_told, told) << place.x() << ' ' << place.y();
        EXPECT_FALSE(m_picker.Running());
        EXPECT_EQ(m_hints.back(), Text::NoText);
    }
}

TEST_F(PickerTest, GoesOnWhileItsPictureIsScrolled) {
    CScrollButton left(Qt::LeftArrow, &m_control), right(Qt::RightArrow, &m_control);
    left.move(50, 152); // just below the picture
    right.move(135, 152);
    QObject::connect(&right, &CScrollButton::Scroll, [this] { m_told << "scrolled"; });
    right.setEnabled(true); // on the other side there is nothing more
    left.show();
    right.show();
    Begin();
    ClickAt({10, 20});
    ClickAt({90, 107});
    ClickAt({5, 107});
    ClickAt({30, 40});
    EXPECT_EQ(m_told, QStringList({"10,20", "scrolled", "30,40", "done"}));
}
