/*
 * Tests reading an update file and its encrypted form. The first test covers loose types, defaults
 * and refused documents; the second compares the cipher's output with fixed bytes and then
 * decrypts it under the right and a wrong name.
 */
#include "assets/versions/update_info.h"

#include <memory>
#include <string>

#include <gmock/gmock.h>

#include "core/config/game_config.h"
#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/object/json.h"

namespace Druv::Base {
namespace {

using testing::ElementsAre;

TEST(UpdateFile, IsReadWithItsKeysAndDefaults) {
  const auto info = UpdateInfo::FromJson(
      R"({"version": 3000000000, "reviewing_version": "12", "$platform": 1, "use_file2_zip": {},
          "res_key": "2024-01-02T03:04:05Z", "se_mark": 3, "update_urls": ["a", 5],
          "reinstall_versions": [1, "2"], "files_url_map": {"b": "x", "a": "y"}, "files_url": null})");
  // Above 2147483647, so this fails if the version is ever narrowed to 32 bits.
  EXPECT_EQ(info->Version, 3000000000);
  EXPECT_EQ(info->ReviewingVersion, 12);
  EXPECT_EQ(info->Res_Key, "2024-01-02T03:04:05Z");
  EXPECT_EQ(info->SeasonMark, "3");
  EXPECT_THAT(info->Update_Urls.value(), ElementsAre("a", "5"));
  EXPECT_THAT(info->ReinstallVersions.value(), ElementsAre(1, 2));
  // "b" comes before "a" in the document, and the map has to keep that order rather than sort.
  EXPECT_EQ(info->FilesUrlMap->begin()->second, "x");
  EXPECT_EQ(info->FilesUrl, std::nullopt);
  EXPECT_EQ(info->MustReinstallVersions, std::nullopt);
  EXPECT_EQ(UpdateInfo::FromJson("{}")->Version, 0);
  // Three documents are no JSON object, two have no whole number as version, and two have the
  // wrong kind of value.
  for (const char* damaged : {"", "[]", "{", R"({"version": "x"})", R"({"version": 1.5})",
                              R"({"update_urls": "a"})", R"({"files_url": {}})"}) {
    EXPECT_THROW(UpdateInfo::FromJson(damaged), scenix::Error) << damaged;
  }
}

TEST(UpdateFile, IsEncryptedAsTheReleaseToolsDoIt) {
  GameConfig::SetCfg(R"({"UPDATE_CONFIG_PASS_PHRASE": "k;vm.tuaq!%&$471)#"})");
  const std::string json = R"({"res_key": "é"})";
  const scenix::Bytes content = EncryptUpdateFile(json, "u1.dat");
  // Pins all 48 bytes, three AES blocks. A change made to both directions alike would pass the
  // round trip but fail here.
  EXPECT_EQ(scenix::ToHex(content.data(), content.size()),
            "bd5908bd7badb7ae74dac5ed9aee01081e0d3770da2b58a5"
            "8ed8e7a332d33090789f16cbad9f8ae79d9fb99ddb4203ab");
  EXPECT_EQ(DecryptUpdateFile(content, "u1.dat"), json);
  std::string other;
  // Either outcome will do: an Error, which leaves the text empty, or a text that differs.
  try {
    other = DecryptUpdateFile(content, "u2.dat");
  } catch (const scenix::Error&) {
  }
  EXPECT_NE(other, json);
  // The configuration is shared, so the phrase is taken out again for other tests.
  GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
}

}  // namespace
}  // namespace Druv::Base
