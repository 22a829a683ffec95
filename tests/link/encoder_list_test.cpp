#include "link/encoder_list.h"
#include "link/payload.h"
#include "simulator/wire.h"

#include <QStringList>

#include <gmock/gmock.h>

namespace {

QStringList NamesOf(const CEncoderList& list) {
    QStringList names;
    for (const CEncoderInfo& encoder : list.GetEncoders())
        names += encoder.name;
    return names;
}

EncoderListMessage Apply(CEncoderList& list, const Packer& message) {
    return list.OnInstrumentData(AsBytes(message.Bytes));
}

TEST(EncoderCounter, FollowsTheCounterThroughItsWrap) {
    struct Case {
        uint32_t From, To;
        int32_t Ticks;
    };
    for (const Case& c :
         {Case{16'777'200, 16, 32}, Case{16, 16'777'200, -32}, Case{0, 4'194'304, 4'194'304},
          Case{0, 4'194'305, -12'582'911}, Case{4'194'304, 0, -4'194'304}, Case{7, 7, 0}}) {
        CEncoderInfo axis{.name = "X", .ticks = int32_t(c.From)};
        EXPECT_TRUE(axis.UpdateCounter(c.To));
        EXPECT_EQ(axis.ticks - int32_t(c.From), c.Ticks) << c.From << " to " << c.To;
    }
    CEncoderInfo unassigned;
    EXPECT_FALSE(unassigned.UpdateCounter(5));
    EXPECT_EQ(unassigned.ticks, 0);
}

/// Also when records of before still come, and a turn of the counter or more behind.
TEST(EncoderCounter, BeginsAtZeroAfterAnyWay) {
    for (const int32_t way : {300, 3'000'000, 5'000'000, 12'000'000, 16'777'216, 40'000'000}) {
        CEncoderList list;
        list.Add("X", 1);
        list.AssignToAxis("X", 1);
        CEncoderInfo& axis = *list.GetAxis(0);
        for (int32_t ticks = 0; ticks <= way; ticks += 100)
            axis.UpdateCounter(uint32_t(ticks) % 16'777'216);
        EXPECT_EQ(axis.TicksFromZero(), way / 100 * 100);
        list.ExpectZero(1);
        axis.UpdateCounter(uint32_t(way) % 16'777'216);
        for (const int32_t ticks : {0, -7, 5'000'000}) {
            axis.UpdateCounter(uint32_t(ticks) % 16'777'216);
            if (ticks < 100) {
                EXPECT_EQ(axis.TicksFromZero(), ticks) << "from " << way;
            }
        }
    }
}

TEST(EncoderList, KeepsNamesUniqueAndExact) {
    CEncoderList list;
    for (const char* name : {"Enc", "Enc", "enc", "Enc"})
        list.Add(name, 1);
    EXPECT_EQ(NamesOf(list), QStringList({"Enc", "Enc_2", "enc", "Enc_3"}));
    EXPECT_TRUE(list.Rename("enc", "enc"));
    EXPECT_TRUE(list.Remove("Enc"));
    EXPECT_FALSE(list.Remove("ENC_2"));
    EXPECT_EQ(NamesOf(list), QStringList({"Enc_2", "enc_2", "Enc_3"}));
}

TEST(EncoderList, AnAxisCountsWithACopyUntilItIsCleared) {
    CEncoderList list;
    list.Add("Wheel", 0.25f);
    for (const int mask : {0, 3, 16})
        EXPECT_FALSE(list.AssignToAxis("Wheel", mask));
    EXPECT_FALSE(list.AssignToAxis("Other", 2));
    ASSERT_TRUE(list.AssignToAxis("Wheel", 2));
    list.Remove("Wheel");
    list.GetAxis(1)->UpdateCounter(100);
    list.GetAxis(1)->zeroTicks = 60;
    EXPECT_EQ(list.GetAxis(1)->TicksFromZero(), 40);
    EXPECT_EQ(list.GetAxis(1)->Position(), 10.0f);
    EXPECT_EQ(list.GetAxis(4), nullptr);
    EXPECT_TRUE(list.AssignToAxis({}, 2));
    EXPECT_EQ(list.GetAxis(1)->Position(), 0.0f);
}

Packer FullList(int32_t count, int32_t recordLength, const QString& name, int32_t nameLength) {
    Packer record;
    record << int32_t(1) << nameLength;
    for (const QChar character : name)
        record << character.unicode();
    record << 0.5f << uint32_t(0); // a later version's field
    Packer block;
    block << count;
    for (int i = 0; i < 2; ++i)
        block << (recordLength ? recordLength : int32_t(record.Bytes.size())) << record.Bytes;
    return Packer() << int32_t(6) << int32_t(block.Bytes.size()) << block.Bytes;
}

TEST(EncoderList, AppliesTheInstrumentsMessages) {
    CEncoderList list;
    EXPECT_EQ(Apply(list, FullList(2, 0, "X", 1)), EncoderListMessage::FullList);
    EXPECT_EQ(NamesOf(list), QStringList({"X", "X"})); // taken as it comes
    Apply(list, Packer() << int32_t(1) << QString("X") << 2.0f);
    Apply(list, Packer() << int32_t(3) << QString("X") << QString("Y"));
    Apply(list, Packer() << int32_t(4) << QString("Y") << 4.0f);
    Apply(list, Packer() << int32_t(2) << QString("X"));
    EXPECT_EQ(NamesOf(list), QStringList({"Y", "X_2"}));
    EXPECT_EQ(list.FindByName("Y")->scale, 4.0f);
    EXPECT_EQ(Apply(list, Packer() << int32_t(7)), EncoderListMessage::Refused);
    EXPECT_EQ(Apply(list, Packer()), EncoderListMessage::Refused);
    EXPECT_EQ(list.GetEncoders().size(), 2u);
    EXPECT_EQ(Apply(list, Packer() << int32_t(5)), EncoderListMessage::Clear);
    EXPECT_TRUE(list.GetEncoders().empty());
}

TEST(EncoderList, RefusesADamagedListAsAWhole) {
    CEncoderList list;
    list.Add("Kept", 1);
    for (const Packer& damaged :
         {FullList(3, 0, "X", 1), FullList(2, 1000, "X", 1), FullList(2, -8, "X", 1),
          FullList(2, 0, "X", 0x7FFFFFFF), FullList(2, 6, "X", 1),
          Packer() << int32_t(6) << int32_t(100) << int32_t(0),
          Packer() << int32_t(1) << int32_t(-5), Packer() << int32_t(1) << int32_t(0x7FFFFFFF)}) {
        EXPECT_EQ(Apply(list, damaged), EncoderListMessage::Refused);
        EXPECT_EQ(NamesOf(list), QStringList("Kept"));
    }
}

} // namespace
