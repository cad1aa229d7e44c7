/*
 * Checks the store of settings, the configuration shipped in the package and the stored log
 * switch. The settings and configurations are static and outlive a test, so tests clear or reset
 * them when they finish. The tests of shipped files pack a small bundle in memory, open it as the
 * package's resources and then read it through GameConfig or LogDebug. A recorder catches the log,
 * so that messages can be compared too.
 */
#include "core/config/config.h"

#include <optional>
#include <utility>

#include <gmock/gmock.h>

#include "core/config/game_config.h"
#include "core/logging/log_debug.h"
#include "engine/asset/asset.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/object/json.h"

namespace Druv::Base {
namespace {

using scenix::Value;
using scenix::ValueMap;
using testing::ElementsAre;

// The same key is overwritten for each case. The loop ends with 1 stored, which the check after it
// relies on: the default decides there, although the key exists.
TEST(Config, OnlyTheWordsAreBooleans) {
  const std::pair<Value, bool> cases[] = {{"TRUE", true}, {" true ", true}, {true, true},
                                          {false, false}, {"yes", false},   {1, false}};
  for (const auto& [value, isTrue] : cases) {
    Config::SetConfig("k", value);
    EXPECT_EQ(Config::IsTrue("k"), isTrue) << ToText(value);
  }
  EXPECT_TRUE(Config::IsTrue("k", true));  // 1 is no word
  EXPECT_TRUE(Config::IsTrue("absent", true));
  // The map is shared by the whole process, so what is left in it would reach the next test.
  Config::userData->Clear();
}

// Adding {a: 2, b: 3} keeps the earlier a = 1 and brings in only b. The empty key is dropped and a
// null map is ignored. A key set to null still takes up an entry, though reading it gives the
// default, so the size is 3: a, none and b.
TEST(Config, SettingsOnceMadeStay) {
  Config::SetConfig("a", 1);
  Config::SetConfig("", 1);
  Config::SetConfig("none", nullptr);
  Config::AddConfigs(std::make_shared<ValueMap>(ValueMap{{"a", 2}, {"b", 3}}));
  Config::AddConfigs(nullptr);
  EXPECT_EQ(Config::GetConfigValue("a", 0), Value(1));
  EXPECT_EQ(Config::GetConfigValue("b", 0), Value(3));
  EXPECT_EQ(Config::GetConfigValue("none", 7), Value(7));
  EXPECT_TRUE(Config::GetConfigValue("", 7).IsNone());
  EXPECT_EQ(Config::userData->Size(), 3u);
  Config::userData->Clear();
}

// The limit itself is still short: four characters pass, five don't, and the Chinese name shows
// that bytes aren't counted.
TEST(Config, ResourceMarksAreShort) {
  EXPECT_TRUE(Config::IsChResName("四个字符"));
  EXPECT_FALSE(Config::IsMGameName("four"));
  EXPECT_TRUE(Config::IsMGameName("fives"));
  EXPECT_FALSE(Config::IsChResName("fives"));
  EXPECT_FALSE(Config::IsChResName("") || Config::IsMGameName(""));
}

class ShippedConfig : public testing::Test {
 protected:
  // Opens a bundle with the two texts under the names that the readers look for. The null
  // configuration then drops the one in use, so the next read comes from the new bundle; without
  // it, a second call in the same test could still see the old values.
  static void Ship(const char* gameConfig, const char* serverMarks = "") {
    const auto bytes = [](std::string_view text) {
      return scenix::Bytes(text.begin(), text.end());
    };
    scenix::Resources::Open(scenix::ByteSource::FromMemory(
        scenix::PackBundle("resources", {{"text", "game_config", bytes(gameConfig)},
                                         {"text", "serverMarkConfig", bytes(serverMarks)}})
            .bytes));
    GameConfig::SetCfg(scenix::SharedRef<ValueMap>());
  }
  // Closes the resources before dropping the configuration, so that nothing of this bundle is read
  // again by later tests.
  ~ShippedConfig() override {
    scenix::Resources::Close();
    scenix::ObjectTable::EndFrame();
    GameConfig::SetCfg(scenix::SharedRef<ValueMap>());
  }
  scenix::LogRecorder log_;
};

// Halves go to the even neighbour: 2.5 gives 2, 3.5 gives 4 and -2.5 gives -2. A null entry
// converts to 0, false or empty text, and only an absent key gives the default. What can't convert
// throws: 3000000000 is above the largest int, 2147483647, and the text "12" is a number but no
// boolean.
TEST_F(ShippedConfig, ValuesConvertToTheWantedType) {
  Ship(R"({"half": 2.5, "more": 3.5, "below": -2.5, "text": "12", "yes": true, "null": null,
           "word": "False", "big": 3000000000, "list": [1]})");
  const std::pair<const char*, int> numbers[] = {{"half", 2},  {"more", 4}, {"below", -2},
                                                 {"text", 12}, {"yes", 1},  {"null", 0},
                                                 {"absent", 9}};
  for (const auto& [key, number] : numbers) EXPECT_EQ(GameConfig::TryGetInt(key, 9), number) << key;
  for (const char* key : {"word", "big", "list"}) {
    EXPECT_THROW(GameConfig::TryGetInt(key, 9), scenix::Error) << key;
  }
  EXPECT_TRUE(GameConfig::TryGetBool("half", false));
  EXPECT_FALSE(GameConfig::TryGetBool("word", true));
  EXPECT_FALSE(GameConfig::TryGetBool("null", true));
  EXPECT_TRUE(GameConfig::TryGetBool("absent", true));
  EXPECT_THROW(GameConfig::TryGetBool("text", false), scenix::Error);
  EXPECT_EQ(GameConfig::TryGetString("yes"), "True");
  EXPECT_EQ(GameConfig::TryGetString("half"), "2.5");
  EXPECT_EQ(GameConfig::TryGetString("null", "x"), "");
  EXPECT_EQ(GameConfig::TryGetString("absent"), std::nullopt);
  EXPECT_THROW(GameConfig::TryGetString("list"), scenix::Error);
}

// Valid JSON that is no object throws and leaves the configuration in use. Broken JSON doesn't
// throw but brings back the shipped one. If the shipped text is itself a list, there is no
// configuration, and reads give their defaults.
TEST_F(ShippedConfig, AnotherConfigurationCanTakeItsPlace) {
  Ship(R"({"from": "package"})");
  EXPECT_EQ(GameConfig::GetCfgToString(), R"({"from":"package"})");
  GameConfig::SetCfg(R"({"from": "scripts"})");
  EXPECT_EQ(GameConfig::TryGetString("from"), "scripts");
  EXPECT_THROW(GameConfig::SetCfg("[1]"), scenix::Error);
  EXPECT_EQ(GameConfig::TryGetString("from"), "scripts");
  GameConfig::SetCfg("{broken");
  EXPECT_EQ(GameConfig::TryGetString("from"), "package");
  Ship("[1]");
  EXPECT_EQ(GameConfig::TryGetString("from", "default"), "default");
  EXPECT_EQ(GameConfig::GetCfgToString(), std::nullopt);
}

// Blanks around key and value are cut, those inside a value stay. Lines that start with "#", have
// a second "=" or have no value give nothing.
TEST_F(ShippedConfig, ServerMarksAreReadByKey) {
  Ship("{}", " FTP_PASS = se cret \r\n#FTP_OFF=1\ntwo=signs=here\nempty=\nplain=1");
  LogDebug& log = *LogDebug::Instance();
  EXPECT_EQ(log.GetServerMarkConfigByKey("FTP_PASS"), "se cret");
  EXPECT_EQ(log.GetServerMarkConfigByKey("plain"), "1");
  // Keys that are found log nothing; this also empties the recorder for the check at the end.
  EXPECT_THAT(log_.Take(), ElementsAre());
  for (const char* key : {"#FTP_OFF", "two", "empty", ""}) {
    EXPECT_EQ(log.GetServerMarkConfigByKey(key), std::nullopt) << key;
  }
  scenix::Resources::Close();
  // This key was found a moment ago, so the marks aren't remembered once the resources are closed.
  EXPECT_EQ(log.GetServerMarkConfigByKey("plain"), std::nullopt);
  EXPECT_THAT(log_.Take(), testing::Each("Log: serverMarkConfigkey not found."));
}

// Here -1 means not read yet. The first call finds no preference and remembers false, so storing 1
// afterwards changes nothing until the field is set back to -1.
TEST(GameConfig, TheStoredLogSwitchIsReadOnce) {
  const scenix::TestFolder folder;
  scenix::Device::SetFolders(folder.Path(), folder.Path());
  GameConfig::iRes_GameConfig_isEnableLog = -1;
  EXPECT_FALSE(GameConfig::IsEnableLog());
  scenix::Preferences::SetInt("kRes_GameConfig_isEnableLog", 1);
  EXPECT_FALSE(GameConfig::IsEnableLog());
  GameConfig::iRes_GameConfig_isEnableLog = -1;  // as in the next process
  EXPECT_TRUE(GameConfig::IsEnableLog());
  GameConfig::iRes_GameConfig_isEnableLog = -1;
  scenix::Preferences::Open({});
}

}  // namespace
}  // namespace Druv::Base
