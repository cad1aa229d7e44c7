/*
 * Tests the shared file buffer, the binary format and Base64. The file tests depend on static
 * state in FileEd that outlives a test, so they compare log lines from a known point on. The
 * format tests send one sample through Serialize and Deserialize, whole, cut and shifted, and add
 * a script's table and values that must be refused.
 */
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include <gmock/gmock.h>

#include "core/crypto/base64.h"
#include "core/crypto/binary_format.h"
#include "core/crypto/file_ed.h"
#include "core/util/random_core.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"
#include "engine/object/json.h"
#include "engine/object/value_cast.h"

namespace Druv::Common {
namespace {

using global::BinaryFormat;
using scenix::Bytes;
using scenix::Value;
using testing::ElementsAre;
using testing::StartsWith;

TEST(FileEd, ReadsThroughOneGrowingBuffer) {
  scenix::LogRecorder log;
  const std::string small = testing::TempDir() + "file_ed_small";
  const std::string large = testing::TempDir() + "file_ed_large";
  scenix::WriteFileAtomic(small, std::string_view("\xEF\xBB\xBFshort"));
  scenix::WriteFileAtomic(large, Bytes(2'000'000, 'x'));

  int32_t size = -1;
  FileEd::ReadAllBytes(small, size);
  EXPECT_EQ(size, 8);
  // Throws away the line of the first read, which appears just when no earlier read had made the
  // buffer.
  log.Take();
  const auto& buffer = FileEd::ReadAllBytes(large, size);
  EXPECT_EQ(size, 2'000'000);
  EXPECT_EQ(buffer->size(), 0x200000u);
  EXPECT_THAT(log.Take(), ElementsAre("Log: fileBuff size:2097152"));
  // The buffer still holds the end of the large file, so this also shows that the text stops after
  // its own 8 bytes. No log line means no new buffer.
  EXPECT_EQ(FileEd::ReadAllText(small), "\xEF\xBB\xBFshort");
  EXPECT_TRUE(log.Take().empty());
  std::filesystem::remove(small);
  std::filesystem::remove(large);
}

TEST(FileEd, AMissingFileIsNothingAndABadPathIsLogged) {
  scenix::LogRecorder log;
  int32_t size = 5;
  EXPECT_FALSE(FileEd::ReadAllBytes(testing::TempDir() + "no such file", size));
  EXPECT_EQ(size, 0);
  EXPECT_FALSE(FileEd::ReadAllText(testing::TempDir()));
  EXPECT_TRUE(log.Take().empty());
  // Too long for a file name, so the lookup fails with an error and doesn't simply find nothing.
  EXPECT_FALSE(FileEd::ReadAllText(std::string(5000, 'x')));
  EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: ReadAllText:")));
}

TEST(FileEd, BothTransformsRunForward) {
  const Bytes once = FileEd::Encryptor({1, 2}, "k", "");
  EXPECT_EQ(once, (Bytes{'k' ^ 1, 'k' ^ 1 ^ 2}));
  EXPECT_EQ(FileEd::Decryptor({1, 2}, "k", ""), once);
  // The first byte comes back as 1, but the second becomes 'k' ^ 2, as the running value is built
  // from the transformed bytes.
  EXPECT_NE(FileEd::Decryptor(once, "k", ""), (Bytes{1, 2}));
  EXPECT_THROW(FileEd::Encryptor({1}, "", ""), scenix::Error);
}

Value Sample() {
  scenix::ValueMap map;
  // One item for each of the kinds none, bool, the integers but UInt64, float, double and text;
  // the script test below brings in a UInt64.
  map.Set("z", scenix::ValueList{nullptr, true, false, -1, 7u, int64_t{1} << 60, 0.5f, 0.1, "文"});
  map.Set("a", Bytes{0, 255});
  return map;
}

TEST(BinaryFormat, GivesBackWhatWasSerialized) {
  Bytes bytes = BinaryFormat::Serialize(Sample());
  const auto size = static_cast<int32_t>(bytes.size());
  // Three bytes in front and one behind: index 3 must skip the former, and the length is cut to
  // `size` + 1, which leaves the 'x' unread.
  bytes.insert(bytes.begin(), 3, 0);
  bytes.push_back('x');
  EXPECT_EQ(BinaryFormat::Deserialize(bytes, 3, size + 100), Sample());
}

TEST(BinaryFormat, DamagedBytesGiveNothingAndOneLogLine) {
  scenix::LogRecorder log;
  const Bytes bytes = BinaryFormat::Serialize(Sample());
  const auto size = static_cast<int32_t>(bytes.size());
  // No proper beginning of the bytes may pass for a value, whether the cut falls into the mark, a
  // count or the content.
  for (int32_t cut = 0; cut < size; ++cut) {
    EXPECT_TRUE(BinaryFormat::Deserialize(bytes, 0, cut).IsNone());
    EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: Deserialize error:")));
  }
  for (const auto& [index, length] : {std::pair(-1, 5), std::pair(0, -1), std::pair(size + 1, 5)}) {
    EXPECT_TRUE(BinaryFormat::Deserialize(bytes, index, length).IsNone());
  }
  Bytes deep = BinaryFormat::Serialize(scenix::ValueList{});
  for (int i = 0; i < 100'000; ++i) deep.insert(deep.end(), {1, 0, 0, 0, 'a'});
  EXPECT_TRUE(BinaryFormat::Deserialize(deep, 4, INT32_MAX).IsNone());
}

TEST(BinaryFormat, TakesAScriptsTableAsData) {
  scenix::LuaEnv lua;
  // The second number is the largest of 64 bits, which a double can't hold exactly, so the text
  // below shows that it stayed an integer.
  const scenix::Value table = lua.Run("return {ids = {1, 0xFFFFFFFFFFFFFFFFULL}}")[0];
  const scenix::Bytes bytes = BinaryFormat::Serialize(table);
  EXPECT_EQ(ToText(BinaryFormat::Deserialize(bytes, 0, static_cast<int32_t>(bytes.size()))),
            R"({"ids":[1,18446744073709551615]})");
}

TEST(BinaryFormat, RefusesWhatIsNoPlainValue) {
  EXPECT_THROW(BinaryFormat::Serialize({}), scenix::Error);
  EXPECT_THROW(BinaryFormat::Serialize(scenix::ToValue(std::make_shared<RandomCore>(1))),
               scenix::Error);
  const auto endless = std::make_shared<scenix::ValueList>();
  // The list now holds itself, and just the depth limit ends the walk.
  endless->push_back(endless);
  EXPECT_THROW(BinaryFormat::Serialize(endless), scenix::Error);
  // Breaks the circle of shared pointers, which would otherwise keep the list alive for good.
  endless->clear();
}

TEST(Base64, ReadsWhatItWrites) {
  // Lengths 0 to 3 and 5 cover each possible rest after groups of three bytes.
  for (const std::string text : {"", "a", "ab", "abc", "\xFF\xFE\xFD??"}) {
    const Bytes bytes(text.begin(), text.end());
    EXPECT_EQ(FromBase64(ToBase64(bytes)), bytes);
  }
  // The bits split into 62, 63 and 60: both special characters, then '8' and one '='.
  EXPECT_EQ(ToBase64(Bytes{0xFB, 0xFF}), "+/8=");
  // Spaces, tabs and line ends between the characters are skipped.
  EXPECT_EQ(FromBase64(" +/\r\n8=\t"), (Bytes{0xFB, 0xFF}));
  for (const char* wrong : {"abc", "a===", "ab=c", "=abc", "ab-_", "----", "a\0bc"}) {
    EXPECT_FALSE(FromBase64(wrong)) << wrong;
  }
}

}  // namespace
}  // namespace Druv::Common
