#include "app/app_test_support.h"
#include "devtools/samples/view_package_sample.h"
#include "foundation/zip.h"
#include "model/multi_ascan.h"
#include "setup/multi_ascan/view_settings_dialog.h"
#include "support/byte_writer.h"
#include "support/dialog_script.h"
#include "support/full_disk.h"
#include "support/wait_until.h"
#include "ui/notice_box.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace {

constexpr char GridPassword[] = "GridHoldWerk5Tamzo", PanePassword[] = "PaneBoxQ7vLr";

template <class... Fields>
QByteArray PackageRecord(const char* className, int version, Fields... fields) {
    ByteWriter record;
    record.Frame([&] {
        record.Header(className, version);
        (record.Put(fields), ...);
    });
    return record.Bytes;
}

QByteArray GridRecord(int32_t count, int16_t logic = 2, int version = 1) {
    return PackageRecord("CCTL_MGPRAScan", version, count, logic);
}

class Packages : public testing::Test {
protected:
    QByteArray PanePackage(const QByteArray& channel,
                           const char* className = "CCTL_MASinglePRAScan") {
        const ZipContent members[] = {
            {"MA.temp", PackageRecord(className, 1, int16_t(1), int16_t(2))},
            {"PAR.temp", channel}};
        return ZipFiles(members, PanePassword);
    }
    /// A package of two panes; an empty member is left out.
    ResultCode OpenWith(const ZipContent& other, const char* password = GridPassword) {
        std::vector<ZipContent> members{{"SET.temp", GridRecord(2)},
                                        {"MAPLRC.temp", Channel},
                                        {"View1.lpma", PanePackage(Channel)},
                                        {"View2.lpma", PanePackage(Channel)}};
        std::erase_if(members, [&](const auto& member) { return member.name == other.name; });
        if (!other.bytes.isEmpty())
            members.push_back(other);
        FileWriter file;
        file.WriteBytes(ZipFiles(members, password));
        file.SaveTo(Path);
        Package = {};
        return OpenViewPackage(Path, Package);
    }

    AppHouse House;
    QTemporaryDir Folder;
    const QString Path = Folder.filePath("views.lmlt");
    const QByteArray Channel = RecordOf(CPulrec());
    ViewPackage Package;
};

} // namespace

TEST_F(Packages, HaveTheirMembersAndNoOthers) {
    ViewPackage package = PlateViews();
    package.AScanLogic = 3;
    ASSERT_EQ(SaveViewPackage(Path, package), ResultCode::Ok);
    const ZipArchive grid(FileSection::Open(Path), GridPassword);
    EXPECT_THAT(grid.Names(), testing::UnorderedElementsAre("SET.temp", "MAPLRC.temp", "View1.lpma",
                                                            "View2.lpma", "View3.lpma"));
    EXPECT_EQ(grid.Open("SET.temp").ReadAll(), GridRecord(3, 3));
    EXPECT_EQ(grid.Open("MAPLRC.temp").ReadAll(), package.WideChannel);
    const QByteArray third = grid.Open("View3.lpma").ReadAll();
    const ZipArchive pane(std::as_bytes(std::span(third)), PanePassword);
    EXPECT_THAT(pane.Names(), testing::UnorderedElementsAre("MA.temp", "PAR.temp"));
    EXPECT_EQ(pane.Open("MA.temp").ReadAll(),
              PackageRecord("CCTL_MASinglePRAScan", 1, int16_t(1), int16_t(2)));
    EXPECT_EQ(pane.Open("PAR.temp").ReadAll(), package.Panes[2].Channel);
    EXPECT_ANY_THROW(ZipArchive(FileSection::Open(Path)).Open("SET.temp").ReadAll());
}

TEST_F(Packages, AreReadWhoeverMadeThem) {
    ASSERT_EQ(OpenWith({"../else", "ignored"}), ResultCode::Ok);
    EXPECT_EQ(Package.AScanLogic, 2);
    ASSERT_EQ(Package.Panes.size(), 2u);
    EXPECT_EQ(Package.Panes[1].Choices, (PaneChoices{true, 2}));

    ASSERT_EQ(OpenWith({"View2.lpma", PanePackage(Channel, "Another")}), ResultCode::Ok);
    EXPECT_EQ(Package.Panes[1].Choices, std::nullopt);
    EXPECT_EQ(Package.Panes[1].Channel, Channel);
    EXPECT_EQ(OpenWith({"SET.temp", GridRecord(2, 0, 2)}), ResultCode::NewerVersion);

    House.preferences.MeasUnit = LengthUnit::Inches;
    EXPECT_EQ(OpenWith({}), ResultCode::FileIsMetric);
}

TEST_F(Packages, DamageAnywhereRefusesTheWhole) {
    const ZipContent damages[] = {
        {"SET.temp", {}},
        {"SET.temp", GridRecord(1)},
        {"SET.temp", GridRecord(3)}, // more than there are
        {"SET.temp", GridRecord(5)},
        {"SET.temp", GridRecord(2, 4)},
        {"SET.temp", GridRecord(2).chopped(1)},
        {"SET.temp", PackageRecord("Another", 1, 2, int16_t(0))},
        {"SET.temp", GridRecord(2) + QByteArray(33 << 20, 0)},
        {"MAPLRC.temp", {}},
        {"MAPLRC.temp", Channel.left(900)},
        {"View2.lpma", "no archive"},
        {"View2.lpma", PanePackage(Channel.chopped(1))},
    };
    for (const ZipContent& damage : damages) {
        EXPECT_EQ(OpenWith(damage), ResultCode::Damaged) << &damage - damages;
        EXPECT_TRUE(Package.Panes.empty());
    }
    EXPECT_EQ(OpenWith({}, "another"), ResultCode::Damaged);
}

TEST_F(Packages, AFullDiskLeavesTheFileBefore) {
    ASSERT_EQ(OpenWith({}), ResultCode::Ok);
    const QByteArray before = FileReader::LoadBytes(Path);
    const ViewPackage package = PlateViews();
    {
        const FullDisk full(1000);
        EXPECT_EQ(SaveViewPackage(Path, package), ResultCode::SystemError);
    }
    EXPECT_EQ(FileReader::LoadBytes(Path), before);
}

// --- The settings of a recorded view

TEST_F(Packages, ARecordedViewIsCutAnewAndChangesOnlyWithOk) {
    const ViewPackage package = PlateViews();
    CPulrec wide, view;
    wide.Recorded = view.Recorded = true;
    TakeRecord(wide, package.WideChannel);
    TakeRecord(view, package.Panes[1].Channel); // 6 to 14 mm
    const auto state = [&] {
        return std::tuple(view.GetDisplayWindow(), view.At(Param::Range).Max(),
                          view.At(Param::DisplayDelay).Max(), view.GetParamFloat(Param::aStart));
    };
    const auto before = state();
    const auto reading = [](const CPulrec& channel) {
        return channel.FormatReadout(channel.CurrentAScan()).value_or(Readout()).Value;
    };
    const auto edit = [&](InstrumentKey last) {
        DialogScript script;
        script.In<CDLG_MAPulrecSettings>([&](CDLG_MAPulrecSettings& screen) {
            const auto hold = script.Hold();
            CPulrec& channel = screen.Channel();
            EXPECT_NEAR(reading(channel), 12, 0.1);
            EXPECT_FALSE(channel.At(Param::ProbeDelay).IsEnabled());
            channel.ChangeParamValue(Param::DisplayDelay, 99);
            EXPECT_NEAR(channel.GetDisplayWindow().End(), wide.GetDisplayWindow().End(), 0.001);
            EXPECT_FALSE(channel.At(Param::Range).CanIncrease());
            channel.ChangeParamValue(Param::DisplayDelay, 7);
            channel.ChangeParamValue(Param::Range, 99);
            EXPECT_NEAR(channel.GetParamFloat(Param::Range), 50 - 7 * 2.96, 0.05);
            channel.ChangeParamValue(Param::Gain, 40);
            channel.ChangeParamValue(Param::aStart, 21);
            EXPECT_TRUE(WaitUntil([&] { return std::abs(reading(channel) - 24) < 0.1; }));
            PressKeys(screen, {last});
        });
        if (last == InstrumentKey::Escape) // it asks whether to apply what was changed
            script.In<CNoticeBox>([](CNoticeBox& question) { question.done(IDNO); });
        return CDLG_MAPulrecSettings(nullptr, view, wide, wide.CurrentAScan().Traces()).DoModal();
    };
    EXPECT_EQ(edit(InstrumentKey::Escape), IDCANCEL);
    EXPECT_EQ(state(), before);
    EXPECT_EQ(edit(InstrumentKey::Enter), IDOK);
    EXPECT_EQ(view.GetParamFloat(Param::DisplayDelay), 7);
    EXPECT_EQ(view.At(Param::DisplayDelay).Max(), 7);
}
