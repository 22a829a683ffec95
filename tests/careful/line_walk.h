#pragma once

#include "careful/scan_walk.h"
#include "setup/encoders/encoder_settings.h"
#include "support/line_scan_desk.h"
#include "ui/name_dialog.h"

#include <QListWidget>

#include <cmath>

/// Scans along a line by an encoder. He may take another one, give it another name, or mount it the
/// other way round.
template <class Desk>
class LineWalk : public ScanWalk {
protected:
    LineWalk(const char* kind, const LiveCase& live)
        : ScanWalk(QLatin1String(kind), CSpecimen::Shape(), live), m_desk(live) {}

    void Order(const QString& order) override { m_desk.Order(order); }
    std::vector<CPulrec*> Channels() override { return {&GetActivePulrec()}; }
    void Begin() override {
        OpenScreen();
        if (const QString shown = Encoders().currentText(); shown != Name())
            m_found = Fault{"the encoder of the scan",
                            QString("it was \"%1\", and is \"%2\"").arg(Name(), shown)};
        m_desk.WayFactor = m_wayFactor;
        WaitForSettings();
        m_desk.BeginScan(m_silentAtStart);
        m_place = 0;
    }
    /// So closely that each way measures in every column, even if the encoder wavers: a copy from
    /// beside gives way to what a later one finds there. In as few records as that takes.
    std::vector<Leg> Move(double way) override {
        constexpr double Step = 0.125, InOneRecord = 100;
        const double from = std::exchange(m_place, std::clamp(m_place + way, 0.0, 270.0));
        QString places;
        int count = 0;
        for (double gone = Step; gone <= std::abs(m_place - from); gone += Step) {
            places += QString(" %1").arg(from + std::copysign(gone, way));
            if (++count < InOneRecord && gone + Step <= std::abs(m_place - from))
                continue;
            Order("record" + std::exchange(places, {}));
            count = 0;
        }
        EXPECT_TRUE(m_desk.HasSeenProbeAt(int(m_place)));
        return {{.From = from, .To = m_place}};
    }
    bool IsScanning() override { return m_desk.Screen->GetState() == Desk::State::Scanning; }
    void End() override { m_desk.Press(InstrumentKey::F8); }
    QString Save() override {
        DialogScript script;
        return m_desk.Save(script);
    }
    bool SetOwn(const Step& step) override {
        if (step.What == "encoder") {
            OpenScreen();
            m_second = step.Value != 0;
            Encoders().setCurrentText(Name());
            emit Encoders().activated(Encoders().currentIndex());
        } else if (step.What == "rename") {
            RenameSecond();
        } else if (step.What == "backwards") {
            m_backwards = step.Value != 0;
            Order(QLatin1String(m_backwards ? "backwards on" : "backwards off"));
        } else {
            return false;
        }
        m_wayFactor = (m_second ? 2 : 1) * (m_backwards ? -1 : 1); // as they are calibrated
        return true;
    }

    Desk m_desk;
    double m_place = 0; ///< of the probe, in millimetres

private:
    QComboBox& Encoders() {
        return m_desk.Screen->template Control<QComboBox>(CLiveLineScreen::IdEncoder);
    }
    QString Name() const { return m_second ? m_nameOfSecond : QStringLiteral("Default"); }
    void OpenScreen() {
        m_desk.Open();
        EXPECT_TRUE(WaitUntil([&] { return Encoders().count() > 0; }, Desk::Patience));
    }
    /// In the list of the instrument's encoders.
    void RenameSecond() {
        m_desk.Close();
        const QString name = m_nameOfSecond == "Wheel" ? "Roller" : "Wheel";
        CEncSettings dialog;
        dialog.show();
        auto& list = dialog.Control<QListWidget>(CEncSettings::List);
        const auto lists = [&](const QString& wanted) {
            return WaitUntil([&] { return !list.findItems(wanted, Qt::MatchExactly).isEmpty(); },
                             Desk::Patience);
        };
        EXPECT_TRUE(lists(m_nameOfSecond));
        list.setCurrentItem(list.findItems(m_nameOfSecond, Qt::MatchExactly).front());
        DialogScript script;
        script.In<CEncNameDlg>([&](CEncNameDlg& named) {
            named.findChild<QLineEdit*>()->setText(name);
            PressKeys(named, {InstrumentKey::Enter});
        });
        dialog.Control<QAbstractButton>(CEncSettings::Rename).click();
        EXPECT_TRUE(lists(name));
        m_nameOfSecond = name;
    }

    bool m_second = false, m_backwards = false;
    QString m_nameOfSecond = QStringLiteral("Wheel");
};
