#include "foundation/language.h"
#include "foundation/persistence.h"
#include "foundation/result_info.h"
#include "model/template_data.h"
#include "setup/channel_file_kinds.h"
#include "setup/channel_files.h"
#include "setup/dialog_fixture.h"
#include "setup/file_type_menu.h"
#include "setup/template_manager.h"
#include "tools/color_palette.h"
#include "ui/message_box.h"
#include "ui/notice_box.h"
#include "ui/screen.h"

#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

class ChannelFileCommands : public ChannelDialogs {
protected:
    ChannelFileCommands() {
        screen.SetUp({.Scan = ScanStage::Channel});
        SetDefaultFolderOf(&screen, folder.path());
        ShowEchoes(channel, {{0.3, 0.8}}, 30);
    }
    /// A box that begins with this text is answered.
    DialogScript& ExpectBox(const QString& text, int answer = IDOK) {
        return script.In<CNoticeBox>([=](CNoticeBox& box) {
            EXPECT_TRUE(box.Content().Text.startsWith(text)) << qPrintable(box.Content().Text);
            ClickControl(box, answer);
        });
    }
    DialogScript& AddOrReplace(InstrumentKey key) {
        return script.In<CDLG_MessageBox>([key](CDLG_MessageBox& box) { PressKeys(box, {key}); });
    }
    DialogScript& SaveWithSwatch(int swatch) {
        return script.In<CDLG_TemplateManager>([swatch](CDLG_TemplateManager& manager) {
            manager.Control<CCTL_ColorPalette>(CDLG_TemplateManager::Palette).SetSelected(swatch);
            ClickControl(manager, CDLG_TemplateManager::Save);
        });
    }
    std::vector<int> CurveColors(const QString& path) {
        CPulrec reader;
        std::vector<int> colors;
        if (reader.OpenTemplate(path) == ResultCode::Ok)
            for (const CSingleTemplateData& curve : reader.TemplateData->Entries)
                colors.push_back(curve.ColorIndex);
        return colors;
    }

    QTemporaryDir folder;
    DialogScript script;
};

TEST_F(ChannelFileCommands, SettingsAreSavedFrozenUnderTheNextNameAndComeBack) {
    for (int i = 0; i < 2; ++i) {
        script.In<CDLG_FileTypeMenu>([&](CDLG_FileTypeMenu& menu) {
            EXPECT_EQ(channel.GetParamInt(Param::FreezeState), 1);
            PressKeys(menu, {InstrumentKey::Enter, InstrumentKey::F1});
        });
        script.ChooseFile();
        SaveChannel(&screen, channel);
        EXPECT_EQ(channel.GetParamInt(Param::FreezeState), 0);
    }
    script.Cancel();
    SaveChannel(&screen, channel);
    EXPECT_EQ(channel.GetParamInt(Param::FreezeState), 0);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files),
              QStringList({"PU000001.prms", "PU000002.prms"}));

    Set({{Param::Gain, 55}});
    QFile::rename(folder.filePath("PU000002.prms"), folder.filePath("WELD.PRMS"));
    instrument.Take();
    ASSERT_TRUE(OpenChannelFile(&screen, channel, folder.filePath("WELD.PRMS")));
    EXPECT_EQ(Value(Param::Gain), 30);
    EXPECT_EQ(channel.GetParamInt(Param::FreezeState), 1);
    EXPECT_NEAR(std::ranges::max(channel.CurrentAScan().Display()) / 511, 0.8, 0.02);
    EXPECT_THAT(instrument.Log, testing::Contains(testing::StartsWith("channel")));
}

TEST_F(ChannelFileCommands, TheInterfaceGateComesBackWholeFromAShorterGateView) {
    CurrentInstrument().IEAvailable = true;
    Set({{Param::aSwitch, 1}, {Param::aStart, 10}, {Param::aWidth, 5}});
    channel.ChangeParamValue(Param::IEActive, 1);
    channel.SetGateAView(true);
    channel.OnInstrumentIEFlags();
    const float start = Value(Param::IEStart), end = Value(Param::IEEnd);
    ASSERT_GT(end - start, channel.GetDisplayWindow().Duration());
    const QString path = folder.filePath("viewed.prms");
    ASSERT_EQ(channel.SaveSettingsFile(path, {}), ResultCode::Ok);
    ASSERT_TRUE(OpenChannelFile(&screen, channel, path));
    EXPECT_EQ(Value(Param::IEStart), start);
    EXPECT_EQ(Value(Param::IEEnd), end);
    CurrentInstrument() = {};
}

TEST_F(ChannelFileCommands, WithShiftTheAScanGoesToExcel) {
    QTest::keyPress(screen.windowHandle(), Qt::Key_A, Qt::ShiftModifier);
    script.In<CDLG_FileTypeMenu>([&](CDLG_FileTypeMenu& menu) {
        QTest::keyRelease(menu.windowHandle(), Qt::Key_A);
        ClickControl(menu, CDLG_FileTypeMenu::Params);
    });
    script.ChooseFile().Cancel();
    SaveChannel(&screen, channel);
    script.In<CDLG_FileTypeMenu>([&](CDLG_FileTypeMenu& menu) { // held only here
        QTest::mouseClick(menu.FindControl(CDLG_FileTypeMenu::Params), Qt::LeftButton,
                          Qt::ShiftModifier);
    });
    script.ChooseFile().Cancel();
    SaveChannel(&screen, channel);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files),
              QStringList({"PU000001.xls", "PU000002.xls"}));
    QTest::keyRelease(screen.windowHandle(), Qt::Key_A); // nobody holds Shift any more
}

TEST_F(ChannelFileCommands, AFailedSaveIsTold) {
    script.Press<CDLG_FileTypeMenu>(CDLG_FileTypeMenu::Params).ChooseFile("/proc/weld.prms");
    ExpectBox(LangText(Text::FileNotSaved));
    SaveChannel(&screen, channel);
    EXPECT_EQ(channel.GetParamInt(Param::FreezeState), 0);
}

TEST_F(ChannelFileCommands, EveryFailedLoadIsToldAndLeavesTheChannelAlone) {
    ASSERT_EQ(channel.SaveSettingsFile(folder.filePath("whole.txt"), {}), ResultCode::Ok);
    for (const char* name : {"cut.prms", "cut.prmt"}) {
        QFile::copy(folder.filePath("whole.txt"), folder.filePath(name));
        QFile::resize(folder.filePath(name), 900);
    }
    Set({{Param::Gain, 55}});
    instrument.Take();
    for (const char* name : {"whole.txt", "cut.prms", "cut.prmt", "missing.prms"}) {
        ExpectBox({});
        EXPECT_FALSE(OpenChannelFile(&screen, channel, folder.filePath(name))) << name;
    }
    EXPECT_EQ(Value(Param::Gain), 55);
    EXPECT_EQ(channel.GetParamInt(Param::FreezeState), 0);
    EXPECT_THAT(instrument.Log, testing::IsEmpty());
}

TEST_F(ChannelFileCommands, ANewerFileIsShownWithItsMessage) {
    FileWriter header;
    WriteVersionHeader(header, QStringLiteral("VEX7-4"), 0);
    const QByteArray name = header.Bytes().chopped(sizeof(int16_t));
    CTemplateData curves(channel);
    curves.AddEntry(channel.CurrentAScan(), 6);
    ASSERT_EQ(curves.SaveFile(folder.filePath("newer.prmt")), ResultCode::Ok);
    ASSERT_EQ(channel.SaveSettingsFile(folder.filePath("newer.prms"), {}), ResultCode::Ok);
    for (const char* path : {"newer.prmt", "newer.prms"}) {
        FileWriter file;
        file.WriteBytes(FileReader::LoadBytes(folder.filePath(path)));
        ASSERT_TRUE(file.Bytes().contains(name));
        file.Patch(file.Bytes().indexOf(name) + name.size(), int16_t(99));
        ASSERT_EQ(file.SaveTo(folder.filePath(path)), ResultCode::Ok);
    }
    Set({{Param::Gain, 55}});
    const ResultCode refused = LoadChannelFile(channel, folder.filePath("newer.prmt"));
    EXPECT_FALSE(IsRead(refused)) << "nothing is taken of a newer template";
    EXPECT_EQ(GetResultText(refused), GetResultText(ResultCode::NewerVersion));
    EXPECT_EQ(Value(Param::Gain), 55);
    ExpectBox(GetResultText(ResultCode::NewerVersion));
    EXPECT_TRUE(OpenChannelFile(&screen, channel, folder.filePath("newer.prms")));
    EXPECT_EQ(Value(Param::Gain), 30);

    for (const Text question : {Text::ReplacePartlyReadQuestion, Text::ReplaceFileQuestion}) {
        script.Press<CDLG_FileTypeMenu>(CDLG_FileTypeMenu::Params);
        script.ChooseFile(folder.filePath("newer.prms"));
        ExpectBox(LangText(question).arg("newer.prms"), IDYES);
        SaveChannel(&screen, channel);
    }
}

TEST_F(ChannelFileCommands, TheLogicOfAFileHoldsForItsAScanAlone) {
    // An echo at 3/10 of the display in the first trace, at 6/10 in the second.
    const QString path = folder.filePath("maximum.prms");
    Set({{Param::aSwitch, 1}, {Param::aStart, 10}, {Param::aWidth, 80}, {Param::aThreshold, 30}});
    const float gain = Value(Param::Gain);
    channel.AScanLogic = TraceLogic::Maximum;
    channel.SetCurrentAScanFromArrays(SyntheticTrace(400, {{0.3, 0.8}}, gain),
                                      SyntheticTrace(400, {{0.6, 0.8}}, gain));
    ASSERT_EQ(channel.SaveSettingsFile(path, {}), ResultCode::Ok);
    channel.AScanLogic = preferences.AScanLogic = TraceLogic::Minimum;
    const auto echo = [](const CPulrec& shown) { return shown.CurrentAScan().GateA.PeakPos; };

    for (const auto& [answer, place] : {std::pair{IDNO, 0.6}, {IDYES, 0.3}}) {
        CPulrec viewed;
        viewed.Recorded = true;
        for (CPulrec* opened : {&viewed, &channel}) {
            ExpectBox(LangText(Text::UseLogicOfFileQuestion), answer);
            ASSERT_TRUE(OpenChannelFile(&screen, *opened, path));
            EXPECT_NEAR(echo(*opened), place, 0.01);
            opened->SetParamValue(Param::Gain, gain - 1);
            opened->ApplyParamChanges();
            EXPECT_NEAR(echo(*opened), place, 0.01);
        }
        EXPECT_EQ(preferences.AScanLogic, TraceLogic::Minimum);
        EXPECT_EQ(channel.AScanLogic, TraceLogic::Minimum) << "the instrument goes on as it was";
    }
    channel.SetFreezeMode(FreezeMode::Live);
    ShowEchoes(channel, {{0.45, 0.8}}, gain);
    EXPECT_NEAR(echo(channel), 0.45, 0.01);
}

TEST_F(ChannelFileCommands, ATemplateTakesThreeCurvesOfItsOwnSetUp) {
    const QString path = PulserReceiverFolder() + "/TMPL0001.prmt";
    script.Press<CDLG_FileTypeMenu>(CDLG_FileTypeMenu::Template).ChooseFile();
    SaveWithSwatch(2);
    SaveChannel(&screen, channel);

    Set({{Param::Gain, 36}});
    script.ChooseFile(path);
    AddOrReplace(InstrumentKey::F1);
    ExpectBox(LangText(Text::TemplateHasOtherSettings)).Cancel();
    SaveTemplate(&screen, channel);

    Set({{Param::Gain, 30}});
    for (const int swatch : {0, 5}) {
        script.ChooseFile(path);
        AddOrReplace(InstrumentKey::F1);
        SaveWithSwatch(swatch);
        ExpectBox(LangText(Text::AddedToTemplate));
        SaveTemplate(&screen, channel);
    }
    script.ChooseFile(path);
    AddOrReplace(InstrumentKey::F1);
    ExpectBox(LangText(Text::TemplateIsFull)).Cancel();
    SaveTemplate(&screen, channel);
    EXPECT_THAT(CurveColors(path), testing::ElementsAre(8, 6, 11));

    script.ChooseFile(path);
    AddOrReplace(InstrumentKey::F2);
    SaveWithSwatch(1);
    SaveTemplate(&screen, channel);
    EXPECT_THAT(CurveColors(path), testing::ElementsAre(7));

    preferences.AScanColor = 2;
    ExpectBox(LangText(Text::TemplateColorsQuestion), IDYES);
    ASSERT_TRUE(OpenChannelFile(&screen, channel, path));
    EXPECT_EQ(preferences.AScanColor, 0);
    EXPECT_TRUE(channel.TemplateMode);
    QFile::remove(path);
}

TEST_F(ChannelFileCommands, ATemplateReplacesNoneThatAColleagueSavedWhileItsColorWasChosen) {
    const QString path = folder.filePath("weld.prmt");
    for (const char* colleagues : {"his first", "his second"}) {
        script.ChooseFile(path);
        if (QFile::exists(path))
            AddOrReplace(InstrumentKey::F2);
        script.In<CDLG_TemplateManager>([&](CDLG_TemplateManager& manager) {
            QTest::qWait(20); // for another time of the file
            QFile file(path);
            EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(colleagues) > 0);
            file.close();
            ClickControl(manager, CDLG_TemplateManager::Save);
        });
        ExpectBox(LangText(Text::TemplateNotSaved)).Cancel();
        SaveTemplate(&screen, channel);
        EXPECT_EQ(FileReader::LoadBytes(path), colleagues);
    }
}

TEST_F(ChannelFileCommands, ATemplateKnowsEverySetUpAgainThatItWasMadeWith) {
    using enum Param;
    const std::vector<std::pair<Param, float>> setUps[] = {
        {{Range, 10}}, // shorter than the idle interface gate
        {{Range, 50}, {Display, ValueOf(DisplayMode::RF)}},
        {{Display, ValueOf(DisplayMode::Logarithmic)}},
        {{Display, ValueOf(DisplayMode::Spectrum)}},
        {{Display, 0}, {Reject, 10}, {Filter, 1}, {Averaging, 2}},
        {{Filter, 0}, {Angle, 45}, {ProbeDelay, 3.37F}, {Range, 123.4F}},
        {{USVelocity, 3255}, {PulseWidth, 30}, {PulseShape, 1}, {PRF, 1000}},
        {{aSwitch, 1}, {AGain, 41}, {bSwitch, 1}, {BGain, 22}},
        {{AlarmSwitchA, 1}, {AlarmLogicA, 1}, {FiringLevel, 2}, {Damping, 300}},
        {{IEActive, 1}},
    };
    CurrentInstrument().IEAvailable = true;
    for (int n = 0; const auto& setUp : setUps) {
        SCOPED_TRACE(++n);
        for (const auto& [param, value] : setUp)
            channel.ChangeParamValue(param, value);
        ShowEchoes(channel, {{0.3, 0.8}}, 30);
        const QString path = folder.filePath(QString::number(n) + ".prmt");
        script.ChooseFile(path);
        SaveWithSwatch(0);
        SaveTemplate(&screen, channel);
        channel.TrackInterfaceEcho(7.5F); // with the gate on: the water has changed
        script.ChooseFile(path);
        AddOrReplace(InstrumentKey::F1);
        SaveWithSwatch(1);
        ExpectBox(LangText(Text::AddedToTemplate));
        SaveTemplate(&screen, channel);
        ASSERT_THAT(CurveColors(path), testing::ElementsAre(6, 7));
    }
    CurrentInstrument() = {};
}

TEST_F(ChannelFileCommands, WhatIsSetByButtonsIsMissingInTheFileToo) {
    Set({{Param::DBMM, 0.3F}, {Param::DACPoints, 40}, {Param::DACMode, 3}});
    channel.RebuildDacTable();
    const std::pair<const char*, std::function<void()>> buttons[] = {
        {"level of a curve in dB/mm", [&] { channel.StepDacOffsetUp(); }},
        {"lock of the curve", [&] { channel.Curves.DACLock = true; }},
        {"lock of the pulse rate", [&] { channel.SetPRFEnabled(false); }},
        {"standard level", [&] { channel.EnableStandardLevel(true); }},
    };
    for (const auto& [name, press] : buttons) {
        RememberInFile(channel);
        ASSERT_FALSE(HasSettingsInNoFile(channel));
        press();
        EXPECT_TRUE(HasSettingsInNoFile(channel)) << name;
    }
    RememberInFile(channel);
    for (const bool up : {true, true, false, false})
        channel.StepGain(up);
    EXPECT_FALSE(HasSettingsInNoFile(channel)) << "all is as before";
}

TEST_F(ChannelFileCommands, TheManagerStaysUntilTheTemplateIsWritten) {
    script.ChooseFile("/proc/weld.prmt");
    SaveWithSwatch(1);
    ExpectBox(LangText(Text::TemplateNotSaved)).ChooseFile(folder.filePath("weld.prmt"));
    SaveWithSwatch(3);
    SaveTemplate(&screen, channel);
    EXPECT_THAT(CurveColors(folder.filePath("weld.prmt")), testing::ElementsAre(9));

    CPulrec silent;
    script.ChooseFile(folder.filePath("empty.prmt"));
    SaveWithSwatch(0);
    ExpectBox(LangText(Text::TemplateNotSaved));
    SaveTemplate(&screen, silent);
    EXPECT_FALSE(QFile::exists(folder.filePath("empty.prmt"))) << "there was no A-scan";
}
