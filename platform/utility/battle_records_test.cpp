/*
 * Tests the battle records that Utility writes and reads: six letters, four length bytes with the
 * highest first, then an LZO stream. The tests change the length, cut the stream or drop the head,
 * then check the result and often the log. A reader is told where the stream begins and finds the
 * length in the four bytes before that place.
 */
#include <algorithm>
#include <string>

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "platform/utility/utility.h"

namespace Druv::Script {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

std::string AsText(const scenix::Bytes& bytes) {
  return {bytes.begin(), bytes.end()};
}

std::string Compress(const std::string& battle) {
  return AsText(Utility::CompressBattle(battle));
}

// Puts another length into a finished record. Byte 9 gets the lowest eight bits, so 256 is written
// as 0, 0, 1, 0.
std::string WithLength(std::string record, uint32_t length) {
  for (int i = 0; i < 4; ++i) record[9 - i] = static_cast<char>(length >> 8 * i);
  return record;
}

TEST(BattleRecords, ComeBackAsTheyWereWritten) {
  scenix::LogRecorder log;
  // The last size, 16 MiB, is exactly MAX_BUFF_SIZE.
  for (const size_t size : {0, 1, 256, 70'000, 16 << 20}) {
    std::string battle(size, '\0');
    for (size_t i = 0; i < size; i += 61) battle[i] = static_cast<char>(i);
    std::string record = Compress(battle);
    EXPECT_TRUE(record.starts_with("ZENDAK"));
    EXPECT_EQ(Utility::ReadUint(record, 6), size);
    EXPECT_TRUE(AsText(Utility::DecompressBattle(record, 10)) == battle) << size;
    EXPECT_TRUE(AsText(Utility::DecompressBattle(record.substr(6), 4)) == battle) << size;
    // Turned round, 256 reads as 65536, which is within the limit too, so the limit alone can't
    // tell the two byte orders apart.
    std::reverse(&record[6], &record[10]);  // as earlier versions wrote it
    EXPECT_TRUE(AsText(Utility::DecompressBattle(record, 10)) == battle) << size;
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST(BattleRecords, WithAWrongLengthAreLogged) {
  scenix::LogRecorder log;
  const std::string record = Compress(std::string(100, 'a'));
  const std::string tooLong = WithLength(record, Utility::MAX_BUFF_SIZE + 1);
  // A length over the limit gives back the whole record untouched, head included.
  EXPECT_EQ(AsText(Utility::DecompressBattle(tooLong, 10)), tooLong);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("ulength=16777217 too long check")));
  EXPECT_THAT(Utility::DecompressBattle(WithLength(record, 99), 10), IsEmpty());
  EXPECT_THAT(log.Take(),
              ElementsAre(HasSubstr("output overrun"), HasSubstr("ulength=99,mate_k=0")));
  // With one byte too many the result still has the 100 bytes really expanded, and the mismatch is
  // only logged.
  EXPECT_EQ(Utility::DecompressBattle(WithLength(record, 101), 10).size(), 100u);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("ulength=101,mate_k=100")));
}

TEST(BattleRecords, ThatAreCutOrMisplacedGiveNothing) {
  scenix::LogRecorder log;
  const std::string record = Compress("a battle, a battle, a battle, a battle, and its end");
  for (size_t size = 10; size < record.size(); ++size) {
    EXPECT_THAT(Utility::DecompressBattle(record.substr(0, size), 10), IsEmpty()) << size;
  }
  // Place 3 leaves no room for four length bytes before it. A place equal to the size is allowed,
  // as the cut to ten bytes above shows, so the last one tried is one further.
  for (const int32_t place : {INT32_MIN, 3, static_cast<int32_t>(record.size()) + 1}) {
    EXPECT_THROW(Utility::DecompressBattle(record, place), scenix::Error);
  }
  EXPECT_THROW(Utility::DecompressBattle2({}), scenix::Error);
}

TEST(BattleRecords, WithoutAHeadHoldUpTo8MiB) {
  scenix::LogRecorder log;
  EXPECT_EQ(Utility::DecompressBattle2(Compress(std::string(8 << 20, 'a')).substr(10)).size(),
            8u << 20);
  EXPECT_THAT(Utility::DecompressBattle2(Compress(std::string((8 << 20) + 1, 'a')).substr(10)),
              IsEmpty());
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("output overrun")));
}

}  // namespace
}  // namespace Druv::Script
