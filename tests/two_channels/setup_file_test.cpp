#include "app/app_test_support.h"
#include "model/template_data.h"
#include "setup/two_channels/channel_pair.h"
#include "support/channel_record_bytes.h"
#include "support/recording_instrument.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace {

/// A set-up of two channels, byte by byte.
struct SetupBytes {
    struct Block {
        int Channel;
        int Strip;
        float Offset = 0, Base = 0;
        int Active = 1;
        QString ClassName = "CCTL_ChannelSettings";
        ChannelRecordBytes Record = {};
        QByteArray RecordBytes = {}; ///< in its place
    };
    QString ClassName = "CDLG_MultiChannel";
    std::array<Block, 2> Blocks = {
        Block{.Channel = 1, .Strip = 2, .Record = {.Params = {{int(Param::Gain), 21}}}},
        Block{.Channel = 2,
              .Strip = 4,
              .Offset = -12.5,
              .Base = 60,
              .Record = {.Params = {{int(Param::Gain), 42}}}}};
    int ActivePanel = 2;
    std::optional<int> Parallel = 0;

    ByteWriter Write() const {
        ByteWriter out;
        out.Frame([&] {
            out.Header(ClassName, 1);
            for (const Block& block : Blocks)
                out.Frame([&] { WriteBlock(out, block); });
            out.Put(int32_t(ActivePanel));
            if (Parallel)
                out.Put(int32_t(*Parallel));
        });
        return out;
    }
    static void WriteBlock(ByteWriter& out, const Block& block) {
        out.Header(block.ClassName, 1).Put(int32_t(block.Active));
        if (!block.Active)
            return;
        block.RecordBytes.isEmpty() ? block.Record.Write(out)
                                    : void(out.PutBytes(block.RecordBytes));
        out.Put(33.5F).Put(int32_t(block.Channel)).Put(int32_t(block.Strip)).Put(int32_t(1));
        out.Put(block.Offset)
            .Put(block.Base)
            .Text(QString("C:\\Probes\\%1.prms").arg(block.Channel));
    }
};

class SetupFile : public testing::Test {
protected:
    ResultCode Load(const QByteArray& bytes) {
        QFile file(Path);
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
        file.close();
        return LoadSetupFile(Path, List, ActivePanel);
    }
    float Gain(int n) { return List.GetChannelSettings(n)->GetParamFloat(Param::Gain); }

    AppHouse House;
    ChannelsSettingsManager& List = House.channels;
    QTemporaryDir Folder;
    const QString Path = Folder.filePath("MCS00001.lmcs");
    int ActivePanel = 1;
};

TEST_F(SetupFile, ChannelsKeepWhatAnotherInstrumentCannotDo) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    info.HardwareType = 9;
    CPulrec maker;
    for (const auto& [param, value] : {std::pair(Param::PulseWidth, 150.0F),
                                       {Param::PulseShape, 1},
                                       {Param::PulseWidth, 992},
                                       {Param::Filter, 1},
                                       {Param::LowCut, 0.05F},
                                       {Param::HighCut, 0.15F}})
        maker.ChangeParamValue(param, value);
    ASSERT_EQ(maker.SaveSettingsFile(Path, {}), ResultCode::Ok);
    CChannelSettingsEntry& entry = *List.GetChannel(1);
    ASSERT_EQ(AssignSettingsFile(Path, entry), ResultCode::Ok);
    for (const int type : {8, 9}) {
        StoreChannelSettings(List);
        info.HardwareType = type;
        ASSERT_EQ(ReopenChannel(entry), ResultCode::Ok);
        EXPECT_EQ(entry.Settings->At(Param::PulseWidth).GetValueText(),
                  type == 9 ? "5000 ns" : "995 ns");
        EXPECT_FLOAT_EQ(entry.Settings->GetParamFloat(Param::LowCut), type == 9 ? 0.05F : 0.1F);
        EXPECT_FLOAT_EQ(entry.Settings->GetParamFloat(Param::HighCut), type == 9 ? 0.15F : 0.2F);
    }
}

TEST_F(SetupFile, ChannelsKeepAFilterThatType9CannotDo) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    info.HardwareType = 8;
    CPulrec maker;
    for (const auto& [param, value] : {std::pair(Param::Filter, 1), {Param::HighCut, 15}})
        maker.ChangeParamValue(param, float(value));
    ASSERT_EQ(maker.SaveSettingsFile(Path, {}), ResultCode::Ok);
    CChannelSettingsEntry& entry = *List.GetChannel(1);
    ASSERT_EQ(AssignSettingsFile(Path, entry), ResultCode::Ok);
    for (const int type : {9, 9, 8}) {
        StoreChannelSettings(List);
        info.HardwareType = type;
        ASSERT_EQ(ReopenChannel(entry), ResultCode::Ok);
        EXPECT_EQ(entry.Settings->GetParamFloat(Param::HighCut), type == 9 ? 10 : 15);
    }
}

/// Such a file doesn't freeze the channel, and an instrument without interface gate may read it.
TEST_F(SetupFile, ChannelsWaitForNoGateOfAFileThatWasSavedWithATemplateOpen) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    CPulrec maker;
    maker.ChangeParamValue(Param::IEActive, 1);
    maker.SetTemplateMode(true);
    maker.TemplateData = std::make_unique<CTemplateData>(maker);
    ASSERT_EQ(maker.SaveSettingsFile(Path, {}), ResultCode::Ok);
    info.IEAvailable = false;
    CChannelSettingsEntry& entry = *List.GetChannel(1);
    ASSERT_EQ(AssignSettingsFile(Path, entry), ResultCode::Ok);
    EXPECT_FALSE(entry.Settings->FollowsInterfaceEcho());
    StoreChannelSettings(List);
    ASSERT_EQ(ReopenChannel(entry), ResultCode::Ok);
    EXPECT_FALSE(entry.Settings->FollowsInterfaceEcho());
}

TEST_F(SetupFile, AnUnchangedSetUpBehindWaterHasNothingOfItsOwn) {
    CPulrec maker;
    maker.ChangeParamValue(Param::IEActive, 1);
    maker.TrackInterfaceEcho(9);
    const QString settings = Folder.filePath("wet.prms");
    ASSERT_EQ(maker.SaveSettingsFile(settings, {}), ResultCode::Ok);
    CChannelSettingsEntry& entry = *List.GetChannel(1);
    ASSERT_EQ(AssignSettingsFile(settings, entry), ResultCode::Ok);
    entry.Settings->TrackInterfaceEcho(8);
    EXPECT_FALSE(HasOwnSettings(List, 1, true));
    ASSERT_EQ(MakeSetupFile(List, 1).SaveTo(Path), ResultCode::Ok);
    entry.FilePath.clear();
    List.SetupFile.Path = Path;
    EXPECT_FALSE(HasOwnSettings(List, 1, true));
    entry.Settings->ChangeParamValue(Param::Gain, 12);
    EXPECT_TRUE(HasOwnSettings(List, 1, true));
}

TEST_F(SetupFile, IsReadAndWrittenFieldByField) {
    SetupBytes setup;
    ASSERT_EQ(Load(setup.Write().Bytes), ResultCode::Ok);
    const CChannelSettingsEntry& second = *List.GetChannel(2);
    EXPECT_EQ(std::tuple(Gain(1), Gain(2), ActivePanel, List.ParallelFiring),
              std::tuple(21, 42, 2, false));
    EXPECT_EQ(std::tuple(second.Active, second.StripType, second.Offset, second.TofdBase,
                         second.GainLevel),
              std::tuple(true, 4, -12.5, 60, 33.5));
    EXPECT_EQ(second.FilePath, "C:\\Probes\\2.prms");

    // The channel's record is the one of its settings file.
    const QString settings = Folder.filePath("2.prms");
    ASSERT_EQ(second.Settings->SaveSettingsFile(settings, {.IncludeDgs = true}), ResultCode::Ok);
    setup.Blocks[1].RecordBytes = FileReader::LoadBytes(settings);
    setup.Blocks[0].Active = List.GetChannel(1)->Active = false;
    ASSERT_EQ(MakeSetupFile(List, 2).SaveTo(Path), ResultCode::Ok);
    EXPECT_TRUE(FileReader::LoadBytes(Path) == setup.Write().Bytes);
}

TEST_F(SetupFile, MayLackAChannelAndTheFiringMode) {
    List.GetChannel(1)->Active = true;
    SetupBytes setup{.Parallel = {}};
    setup.Blocks[0].Active = 0;
    for (const bool parallel : {false, true}) {
        List.ParallelFiring = parallel;
        ASSERT_EQ(Load(setup.Write().Bytes), ResultCode::Ok);
        EXPECT_EQ(List.ParallelFiring, parallel);
    }
    EXPECT_THAT(List.ActiveNumbers(), testing::ElementsAre(2));
}

TEST_F(SetupFile, ChangesAndSendsNothingUnlessAllOfItIsGood) {
    using enum ResultCode;
    const std::pair<void (*)(SetupBytes&), ResultCode> faults[] = {
        {[](SetupBytes& s) { s.ClassName = "CDLG_MultiAScan"; }, NotSupportedArchive},
        {[](SetupBytes& s) { s.Blocks[1].ClassName = "CCTL_Other"; }, NotSupportedArchive},
        {[](SetupBytes& s) { s.Blocks[1].Channel = 1; }, Damaged},
        {[](SetupBytes& s) { s.Blocks[1].Channel = 3; }, Damaged},
        {[](SetupBytes& s) { s.Blocks[1].Strip = 8; }, Damaged},
        {[](SetupBytes& s) { s.Blocks[1].Offset = 1e9F; }, Damaged},
        {[](SetupBytes& s) { s.Blocks[1].Base = NAN; }, Damaged},
        {[](SetupBytes& s) { s.Blocks[1].Record.Unit = 1; }, FileIsImperial},
        {[](SetupBytes& s) { s.Blocks[1].Record.Version = 99; }, NewerVersion},
        {[](SetupBytes& s) { s.ActivePanel = 3; }, Damaged},
    };
    const RecordingInstrument instrument;
    const float gain = Gain(1);
    for (int i = 0; const auto& [spoil, result] : faults) {
        SetupBytes setup;
        spoil(setup);
        EXPECT_EQ(Load(setup.Write().Bytes), result) << "fault " << i++;
    }
    const QByteArray whole = SetupBytes().Write().Bytes;
    for (const qsizetype size :
         {qsizetype(0), whole.size() / 3, whole.size() - 30, whole.size() - 6}) {
        QByteArray cut = whole.left(size);
        if (size > 0)
            ByteWriter::PatchFrame(cut, 0, size - 16);
        EXPECT_EQ(Load(cut), Damaged) << size;
    }
    const auto mayReplace = [] {
        ADD_FAILURE() << "nothing is replaced by no file";
        return true;
    };
    EXPECT_EQ(LoadSetupFile(Path + "x", List, ActivePanel, mayReplace), FileMissing);

    EXPECT_EQ(std::tuple(Gain(1), ActivePanel, List.ParallelFiring), std::tuple(gain, 1, true));
    EXPECT_THAT(List.ActiveNumbers(), testing::IsEmpty());
    EXPECT_THAT(instrument.Log, testing::IsEmpty());
}

/// A copy from a stick brings its own date along, which may be an earlier one.
TEST_F(SetupFile, AChannelFollowsAFileThatWasReplacedWhateverItsDate) {
    const auto write = [&](float gain, int days, int16_t trace) {
        CPulrec maker;
        maker.SetParamValue(Param::Gain, gain);
        const std::vector<int16_t> samples(400, trace);
        maker.SetCurrentAScanFromArrays(samples, samples);
        ASSERT_EQ(maker.SaveSettingsFile(Path, {}), ResultCode::Ok);
        QFile file(Path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addDays(days),
                                     QFile::FileModificationTime));
    };
    CChannelSettingsEntry& entry = *List.GetChannel(1);
    write(30, 0, 0);
    ASSERT_EQ(AssignSettingsFile(Path, entry), ResultCode::Ok);
    entry.Settings->SetParamValue(Param::Gain, 33);
    StoreChannelSettings(List);
    for (const int days : {-400, 1}) {
        write(30, days, 7); // another A-scan with the same settings
        ASSERT_EQ(ReopenChannel(entry), ResultCode::Ok);
        EXPECT_EQ(Gain(1), 33) << days;
    }
    for (const auto& [days, gain] : {std::pair(-400, 40.0F), {1, 50.0F}}) {
        write(gain, days, 0);
        EXPECT_TRUE(HasFileChanged(entry)) << days;
        ASSERT_EQ(ReopenChannel(entry), ResultCode::Ok);
        EXPECT_EQ(Gain(1), gain) << days;
        StoreChannelSettings(List);
        EXPECT_FALSE(HasFileChanged(entry)) << days;
    }
}

/// While the screens of both channels are open.
TEST_F(SetupFile, AFileThatIsReplacedAfterItWasReadIsNoticed) {
    const auto write = [&](float gain) {
        CPulrec maker;
        maker.SetParamValue(Param::Gain, gain);
        ASSERT_EQ(maker.SaveSettingsFile(Path, {}), ResultCode::Ok);
    };
    CChannelSettingsEntry& entry = *List.GetChannel(1);
    write(30);
    ASSERT_EQ(AssignSettingsFile(Path, entry), ResultCode::Ok);
    for (const float gain : {40.0F, 50.0F}) { // the second time after kept settings
        write(gain);
        EXPECT_TRUE(HasFileChanged(entry));
        StoreChannelList(List);
        StoreChannelSettings(List);
        RecallChannelList(List);
        EXPECT_TRUE(HasFileChanged(entry));
        ASSERT_EQ(ReopenChannel(entry), ResultCode::Ok);
        EXPECT_EQ(Gain(1), gain);
        EXPECT_FALSE(HasFileChanged(entry));
    }
}

TEST_F(SetupFile, WhatWasSavedIsNothingOfItsOwnAtTheNextStartEither) {
    CPulrec maker;
    const QString settings = Folder.filePath("probe.prms");
    ASSERT_EQ(maker.SaveSettingsFile(settings, {}), ResultCode::Ok);
    CChannelSettingsEntry& entry = *List.GetChannel(1);
    ASSERT_EQ(AssignSettingsFile(settings, entry), ResultCode::Ok);
    for (const float offset : {20.0F, 30.0F}) {
        entry.Offset = offset;
        if (offset == 20) {
            ASSERT_EQ(MakeSetupFile(List, 1).SaveTo(Path), ResultCode::Ok);
            List.SetupFile.Path = Path;
        }
        StoreChannelList(List);
        StoreChannelSettings(List);
        ChannelsSettingsManager next;
        next.Allocate(2, ChannelKind::Live);
        RecallChannelList(next);
        ASSERT_EQ(ReopenChannel(*next.GetChannel(1)), ResultCode::Ok);
        EXPECT_EQ(HasOwnSettings(next, 1, true), offset == 30) << "the file has 20";
    }
}

TEST_F(SetupFile, AStoredListThatCannotBeOursIsNotUsed) {
    List.Resize(3, ChannelKind::Live);
    for (const int n : {1, 2, 3})
        List.GetChannel(n)->Active = true;
    List.GetChannel(1)->Channel = 2;
    List.ParallelFiring = false;
    StoreChannelList(List);
    List.ParallelFiring = true; // as at the next start
    RecallChannelList(List);
    EXPECT_FALSE(List.ParallelFiring);
    EXPECT_THAT(List.ActiveNumbers(), testing::ElementsAre(2));
    EXPECT_EQ(List.GetChannel(1)->Channel, 1);
}

} // namespace
