#include "link/data_record.h"
#include "link/encoder_list.h"
#include "link/payload.h"
#include "simulator/wire.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

using Samples = std::vector<int16_t>;
using Times = std::vector<int32_t>;

class DataRecordTest : public testing::Test {
protected:
    DataRecordTest() {
        m_encoders.Add("Wheel", 0.5f);
        m_encoders.AssignToAxis("Wheel", 1);
    }
    PacketResult Parse(const Packer& message) {
        return m_parser.ParseDataPacket(m_record, AsBytes(message.Bytes));
    }
    PacketResult ParseV2(const QByteArray& message) {
        return m_parser.ParseDataPacketV2(m_record, AsBytes(message), m_expected);
    }
    static Samples SamplesOf(const ObjectPool::Handle& scan) {
        const auto samples = scan->GetSamples();
        return {samples.begin(), samples.end()};
    }

    CEncoderList m_encoders;
    CDataPacketParser m_parser{m_encoders};
    CLinkDataRecord m_record;
    std::vector<ExpectedChannel> m_expected = {{true, 0}, {false, 3}, {true, 3}};
};

/// Two channels, the first one silent, and everything else that a message can hold.
Packer FirstGenerationMessage() {
    Packer message;
    message << uint16_t(0x3F) << uint16_t(2) << int32_t(0);
    message << int32_t(1) << 6.5f << int16_t(-7) << uint16_t(3) << Samples{1, 2, 3}
            << Samples{4, 5, 6} << int32_t(1) << Times{7, 8, 9} << Times{10, 11, 12} << int32_t(1);
    message << int32_t(1) << 12.5f << int32_t(25);
    message << int32_t(1) << int16_t(-1) << int32_t(2) << int32_t(100) << int32_t(200);
    message << int32_t(4) << 1.5 << 2.5;
    return message;
}

TEST_F(DataRecordTest, ReadsTheOlderFormat) {
    ASSERT_EQ(Parse(FirstGenerationMessage()), PacketResult::Complete);
    ASSERT_THAT(m_record.channels, SizeIs(2));
    EXPECT_THAT(m_record.channels[0].scans, IsEmpty());
    const CChannelAScans& channel = m_record.channels[1];
    EXPECT_TRUE(channel.HasInterfaceEcho());
    EXPECT_EQ(channel.interfaceEcho, 6.5f);
    ASSERT_THAT(channel.scans, SizeIs(1));
    EXPECT_THAT(channel.scans[0]->GetSamples(), ElementsAre(1, 2, 3));
    EXPECT_THAT(channel.scans[0]->GetSamples2(), ElementsAre(4, 5, 6));
    EXPECT_THAT(channel.scans[0]->GetExtra(), ElementsAre(7, 8, 9));
    EXPECT_THAT(channel.scans[0]->GetExtra2(), ElementsAre(10, 11, 12));
    EXPECT_EQ(m_record.encoderConnected, 1);
    EXPECT_THAT(m_record.positions, ElementsAre(12.5f));
    EXPECT_THAT(m_record.ticks, ElementsAre(25));
    EXPECT_EQ(m_encoders.GetAxis(0)->TicksFromZero(), 25);
    EXPECT_EQ(m_record.airborneCode, -1);
    EXPECT_THAT(m_record.travelTimes, ElementsAre(100, 200, 0, 0));
    EXPECT_EQ(m_record.motorStatus, 4);
    EXPECT_EQ(m_record.motorY, 2.5);

    // The next message leaves nothing of this one, and its A-scan has no times.
    const Packer next = Packer() << uint16_t(1) << uint16_t(1) << int32_t(1) << 0.0f << int16_t(0)
                                 << uint16_t(2) << Samples{8, 9} << Samples{8, 9} << int32_t(0)
                                 << int32_t(0);
    ASSERT_EQ(Parse(next), PacketResult::Complete);
    ASSERT_THAT(m_record.channels, SizeIs(1));
    EXPECT_THAT(m_record.channels[0].scans[0]->GetSamples(), ElementsAre(8, 9));
    EXPECT_FALSE(m_record.channels[0].scans[0]->HasExtra());
    EXPECT_THAT(m_record.positions, ElementsAre(0));
    EXPECT_EQ(m_record.motorX, -1);
}

TEST_F(DataRecordTest, AnEchoTimeTellsOfASurfaceUntilTheInstrumentHasSaidSoItself) {
    const auto isFound = [this](float echo, int status) {
        EXPECT_EQ(Parse(Packer() << uint16_t(1) << uint16_t(1) << int32_t(1) << echo << int16_t(0)
                                 << uint16_t(1) << Samples{1} << Samples{1} << int32_t(0)
                                 << int32_t(status)),
                  PacketResult::Complete);
        return m_record.channels[0].HasInterfaceEcho();
    };
    EXPECT_FALSE(isFound(0, 0));
    EXPECT_FALSE(isFound(-1, 0));
    EXPECT_TRUE(isFound(6.5F, 0));
    EXPECT_FALSE(isFound(0, 2));
    EXPECT_TRUE(isFound(6.5F, 1));
    EXPECT_FALSE(isFound(6.5F, 0)) << "it is the one of before";
}

TEST_F(DataRecordTest, ACutMessageOfTheOlderFormatGivesWhatIsWhole) {
    const Packer whole = FirstGenerationMessage();
    for (qsizetype length = 1; length < whole.Bytes.size(); ++length) {
        Parse(whole); // leaves A-scans that must not show again
        Packer cut;
        cut.Bytes = whole.Bytes.left(length);
        ASSERT_EQ(Parse(cut), PacketResult::Cut) << length;
        const bool hasAScan = length >= 64;
        ASSERT_TRUE(!hasAScan || m_record.channels.size() == 2) << length;
        for (size_t i = 0; i < m_record.channels.size(); ++i)
            ASSERT_EQ(m_record.channels[i].scans.size(), hasAScan && i == 1) << length;
    }
    EXPECT_EQ(Parse(Packer()), PacketResult::Empty);
    EXPECT_EQ(Parse(Packer() << uint16_t(1) << uint16_t(0xFFFF)), PacketResult::Cut);
    EXPECT_THAT(m_record.channels, IsEmpty());
}

/// Channels 1 (both traces) and 3 (one trace, with times), in `count` records.
QByteArray BatchMessage(int count, int announced, bool severalEncoders = false) {
    Packer message;
    message << uint16_t(0x47) << uint16_t(announced) << uint16_t(3) << uint8_t(0b101);
    message << int16_t(0) << uint16_t(2) << uint8_t(0) << int16_t(3) << uint16_t(1) << uint8_t(1);
    for (int i = 0; i < count; ++i) {
        const auto n = int16_t(10 * i);
        message << Samples{n, int16_t(n + 1)} << Samples{int16_t(n + 2), int16_t(n + 3)};
        message << Samples{int16_t(n + 4)} << Times{n + 5};
        message << int32_t(100 + i);
        if (severalEncoders)
            message << int32_t(200 + i) << int32_t(0) << int32_t(0);
        message << int64_t(1000 * i);
    }
    message << uint8_t(7);
    if (severalEncoders)
        message << uint8_t(0xF3);
    return message.Bytes;
}

TEST_F(DataRecordTest, ReadsABatchOfTheNewerFormat) {
    ASSERT_EQ(ParseV2(BatchMessage(3, 3)), PacketResult::Complete);
    ASSERT_THAT(m_record.channels, SizeIs(3));
    EXPECT_THAT(m_record.channels[1].scans, IsEmpty());
    const auto& both = m_record.channels[0].scans;
    const auto& one = m_record.channels[2].scans;
    ASSERT_THAT(both, SizeIs(3));
    ASSERT_THAT(one, SizeIs(3));
    EXPECT_THAT(both[2]->GetSamples(), ElementsAre(20, 21));
    EXPECT_THAT(both[2]->GetSamples2(), ElementsAre(22, 23));
    EXPECT_THAT(one[1]->GetSamples(), ElementsAre(14));
    EXPECT_THAT(one[1]->GetSamples2(), ElementsAre(14)); // sent once
    EXPECT_THAT(one[1]->GetExtra2(), ElementsAre(15));
    EXPECT_THAT(m_record.ticks, ElementsAre(100, 101, 102));
    EXPECT_THAT(m_record.positions, ElementsAre(50, 50.5f, 51));
    EXPECT_THAT(m_record.timeStamps, ElementsAre(0, 1000, 2000));
    EXPECT_EQ(m_record.encoderConnected, 1);

    m_parser.MultiEncoder = true;
    m_encoders.AssignToAxis("Wheel", 2);
    ASSERT_EQ(ParseV2(BatchMessage(2, 2, true)), PacketResult::Complete);
    ASSERT_THAT(m_record.encoderSamples, SizeIs(2));
    EXPECT_THAT(m_record.encoderSamples[1].ticks, ElementsAre(101, 201, 0, 0));
    EXPECT_THAT(m_record.encoderSamples[1].positions, ElementsAre(50.5f, 100.5f, 0, 0));
    EXPECT_EQ(m_record.encoderInputMask, 3);
}

TEST_F(DataRecordTest, TakesOnlyWholeRecordsOfABatch) {
    ASSERT_EQ(ParseV2(BatchMessage(2, 0xFFFF)), PacketResult::Cut);
    EXPECT_THAT(m_record.channels[0].scans, SizeIs(2));
    EXPECT_THAT(m_record.ticks, SizeIs(2));
    EXPECT_THAT(m_record.timeStamps, SizeIs(2));

    const QByteArray whole = BatchMessage(2, 2);
    for (qsizetype length = 1; length < whole.size(); ++length) {
        const PacketResult result = ParseV2(whole.left(length));
        ASSERT_NE(result, PacketResult::Complete) << length;
        if (!IsUsable(result)) {
            ASSERT_THAT(m_record.channels, IsEmpty());
            continue;
        }
        for (const size_t channel : {0u, 2u}) {
            ASSERT_EQ(m_record.channels[channel].scans.size(), m_record.timeStamps.size());
        }
    }
}

TEST_F(DataRecordTest, AChannelWithoutSamplesTakesNothingFromTheOthers) {
    Packer message;
    message << uint16_t(0x07) << uint16_t(2) << uint16_t(3) << uint8_t(0b101);
    message << int16_t(0) << uint16_t(0) << uint8_t(1) << int16_t(3) << uint16_t(2) << uint8_t(0);
    message << Samples{4, 5} << int32_t(100) << Samples{6, 7} << int32_t(101) << uint8_t(1);
    ASSERT_EQ(ParseV2(message.Bytes), PacketResult::Complete);
    EXPECT_THAT(m_record.channels[0].scans, IsEmpty());
    ASSERT_THAT(m_record.channels[2].scans, SizeIs(2));
    EXPECT_THAT(m_record.channels[2].scans[1]->GetSamples(), ElementsAre(6, 7));
    EXPECT_THAT(m_record.ticks, ElementsAre(100, 101));
}

TEST_F(DataRecordTest, RefusesWhatWasOnItsWayWhenTheEncoderModeChanged) {
    // Read in the wrong mode, it would give wrong A-scans and send the axis far away.
    for (const bool several : {false, true}) {
        m_parser.MultiEncoder = !several;
        EXPECT_EQ(ParseV2(BatchMessage(3, 3, several)), PacketResult::Mismatch);
        Packer older;
        older << uint16_t(0x16) << int32_t(1) << 12.5f << int32_t(25);
        if (several)
            older << Times(6);
        older << int32_t(3) << Times(4);
        EXPECT_EQ(Parse(older), PacketResult::Mismatch);
        EXPECT_EQ(m_encoders.GetAxis(0)->TicksFromZero(), 0);
        m_parser.MultiEncoder = several;
        EXPECT_EQ(Parse(older), PacketResult::Complete);
        m_encoders.AssignToAxis("Wheel", 1);
    }
}

TEST_F(DataRecordTest, RefusesChannelsThatAreNotSetUp) {
    const QByteArray message = BatchMessage(1, 1);
    m_expected[1].Active = true;
    EXPECT_EQ(ParseV2(message), PacketResult::Mismatch);
    m_expected = {{true, 1}, {}, {true, 3}};
    EXPECT_EQ(ParseV2(message), PacketResult::Mismatch);
    m_expected = {{true, 0}}; // a shorter list than the instrument's
    EXPECT_EQ(ParseV2(message), PacketResult::Mismatch);

    QByteArray tooMany = message;
    tooMany[4] = 9;
    EXPECT_EQ(ParseV2(tooMany), PacketResult::Damaged);
    QByteArray noFlags = message;
    noFlags[0] = 0;
    EXPECT_EQ(ParseV2(noFlags), PacketResult::Damaged);
}

} // namespace
