#pragma once

#include "app/app_test_support.h"
#include "devtools/samples/cscan_samples.h"
#include "model/cscan_store.h"
#include "platform/paths.h"
#include "support/connected_instrument.h"
#include "support/dialog_script.h"
#include "support/rate_in_silence.h"
#include "views/cscan/cscan_file.h"
#include "views/cscan/live/live_cscan.h"

#include <QLabel>
#include <QPainter>

/// A live C-scan whose time passes only when the test says so, or with what it hears.
struct SteppedCScan : CDLGT_CScan {
    LiveTime Now() const override { return Time; }
    intptr_t OnMessage(const Message& message) override {
        Records += message.id == MessageId::AScanData;
        if (TimePasses)
            Time += TimeOfHeard(message);
        return CDLGT_CScan::OnMessage(message);
    }
    LiveTime Time{};
    bool TimePasses = false;
    int Records = 0;
};

inline QImage PicturesOf(const CScanData& scan) {
    CCTLT_CScan plan;
    const CCTL_EndView end(plan);
    plan.resize(570, 541);
    plan.SetData(const_cast<CScanData*>(&scan));
    QImage both(770, 541, QImage::Format_RGB32);
    both.fill(Qt::white);
    QPainter painter(&both);
    painter.drawImage(0, 0, end.CreateSnapshotBitmap(plan.Geometry()));
    painter.drawImage(200, 0, plan.CreateSnapshotBitmap());
    return both;
}

inline void TakeAllThatIsLeft(ScanMemory& others) {
    double bytes = 0;
    for (double more = 1e9; more > 1000; more /= 2)
        while (others.Reserve({.RecordBytes = bytes + more}))
            bytes += more;
}

/// An operator at a live C-scan on the simulated instrument, set up as for a sample.
struct LiveCScanDesk : private INavigator {
    static constexpr int Patience = 120'000;

    explicit LiveCScanDesk(const CScanSample& sample, int16_t generation = 2)
        : Kind(sample.Kind()), Instrument({.Generation = generation}) {
        if (sample.Imperial) {
            GetAppPreferences().MeasUnit = LengthUnit::Inches;
            House.channels.Allocate(1, ChannelKind::Live);
        }
        GetActivePulrec().CopyFrom(*MakeChannelFor(sample));
        GetActivePulrec().ChangeParamValue(Param::PRF, 200);
        std::visit([](const auto& setup) { setup.SaveToRegistry(); }, sample.Setup);
        SavePositionCalc({.USVelocity = 0.0343});
    }

    void Open() {
        Screen.reset();
        Screen.emplace();
        Screen->SetUp({.Code = CCScanLogic::Of(Kind).LiveScreen, .Kind = Kind});
        Screen->show();
    }
    const CScanData& Scan() const { return *Screen->Plan().Data(); }
    void Order(const QString& order) { Instrument.Simulator.Order(order); }
    void Click(int id) { Screen->Control<QAbstractButton>(id).click(); }
    QString Label(int id) const { return Screen->Control<QLabel>(id).text(); }
    [[nodiscard]] static bool Soon(const std::function<bool()>& condition) {
        return WaitUntil(condition, Patience);
    }
    /// Until records have come that were made after everything before this call.
    void Listen() {
        EXPECT_TRUE(
            Soon([this, enough = Screen->Records + 4] { return Screen->Records > enough; }));
    }
    bool IsWaiting() const { return Screen->findChild<CProgressDlg*>(); }
    /// What the modeless box says; empty without one.
    QString Status() const {
        QStringList texts;
        for (const auto* box : Screen->findChildren<CDLG_MessageBox*>())
            for (const QLabel* label : box->findChildren<QLabel*>())
                if (box->isVisible())
                    texts << label->text();
        return texts.join(u'\n');
    }
    /// What stands beside the menu.
    QString Notice() const {
        const auto& notice = Screen->Control<QLabel>(CDLGT_CScan::IdNotice);
        return notice.isHidden() ? QString() : notice.text();
    }
    /// The first free name, in the folder of its kind.
    QString ProposedPath() const {
        const CCScanLogic& logic = CCScanLogic::Of(Kind);
        const QString prefix = QLatin1String(logic.ShortName);
        for (int number = 1;; ++number)
            if (const QString path = QString("%1/%2/%3%4.%5")
                                         .arg(Paths::ResultsRoot(), logic.InspectionFolder, prefix)
                                         .arg(number, 8 - int(prefix.size()), 10, QChar(u'0'))
                                         .arg(logic.Extension);
                !QFile::exists(path))
                return path;
    }
    QString Save() {
        const QString path = ProposedPath();
        DialogScript script;
        script.ChooseFile();
        Click(CDLGT_CScan::IdSave);
        EXPECT_TRUE(Soon([&] { return QFile::exists(path) && !IsWaiting(); }));
        return path;
    }
    std::unique_ptr<CScanData> SaveAndRead() {
        JobContext job;
        return OpenCScan(Kind, Save(), job).Data;
    }

    const CScanKind Kind;
    AppHouse House;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument;
    std::vector<int> Left; ///< the results with which the screen has asked to be left
    std::optional<SteppedCScan> Screen;

private:
    void Navigate(QWidget*, ScreenCode, int result) override { Left.push_back(result); }
    Provide<INavigator> m_navigator{*this};
};
