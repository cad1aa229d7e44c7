/*
 * Exercises the switches and what they steer: split server resources, clean-ups in the cache
 * folder, experiments, the game configuration and the login background. Several tests swap in
 * their own package settings through With, which opens the scene without an update run, call a
 * method of the updater, and then look at Split's statics, the stored preferences or the files.
 * The replaced game configuration is shared by the process, so the test that replaces it resets it
 * at the end.
 */
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "assets/services/load_sub_package_cfg.h"
#include "engine/base/file.h"
#include "engine/device/preferences.h"
#include "engine/draw/texture.h"
#include "engine/ui/graphics/image.h"
#include "launch/updater/game_config.h"
#include "launch/updater/gray_engine.h"
#include "launch/updater/test_updater.h"
#include "launch/updater/version_list.h"

namespace Launch {
namespace {

using global::GameConfig;
using global::GrayEngine;
using scenix::Preferences;
using scenix::ValueMap;
using Split = Druv::Base::SplitServerResVerMgr;
using testing::ElementsAre;
namespace fs = std::filesystem;

class Switches : public UpdaterTest {
 protected:
  // Replaces the whole map instead of adding to it, so nothing of an earlier case stays on. Idle
  // comes first because it brings up the updater whose map is changed.
  U& With(const ValueMap& switches) {
    U& updater = Idle();
    *updater.assetsUpdateInfo = switches;
    return updater;
  }
  void Make(std::initializer_list<const char*> names) const {
    for (const char* name : names) scenix::WriteFileAtomic(Cache() / name, "{}");
  }
  bool Has(const char* name) const { return fs::exists(Cache() / name); }
};

TEST(VersionList, HasNumbersAndRangesEitherWay) {
  using global::VersionList;
  // 9-7 is read as 7, 8, 9. The items x, -5 and 1-2-3 are dropped without spoiling the rest, the
  // second 7 is kept, and the space before 4 does no harm.
  EXPECT_THAT(VersionList("3,9-7,x,-5,1-2-3,7, 4").GetNumbers(), ElementsAre(3, 7, 8, 9, 7, 4));
  EXPECT_TRUE(VersionList("").IsEmpty());
  // Contains has to answer from the bounds of a range, since GetNumbers refuses to write out one
  // of two billion numbers.
  EXPECT_TRUE(VersionList("1-2147483647").Contains(2000000000));
  EXPECT_THROW(VersionList("1-2147483647").GetNumbers(), scenix::Error);
}

TEST_F(Switches, DecideWhetherServersHaveResourcesOfTheirOwn) {
  const struct {
    ValueMap switches;
    bool isOpen;
    bool mustBeAbove;
  } cases[] = {
      {{}, true, false},
      {{{"is_open_old_res_version", "False"}}, false, false},
      {{{"is_save_hash_remote_virtual", false}}, false, false},
      {{{"close_split_ser_app_ver_list", "3-5"}}, false, false},
      {{{"is_must_above_stream_ver_v1", true}, {"p_copy_all_streamingasset_to_caching_v2", true}},
       true,
       true},
      {{{"is_must_above_stream_ver_v1", true},
        {"p_copy_all_streamingasset_to_caching_v2", true},
        {"package_enable_copy_all_streamingasset_to_caching", true}},
       true,
       false}};
  for (const auto& each : cases) {
    U& updater = With(each.switches);
    // 4 lies within "3-5", so the case with that list closes the split. Of the last two cases,
    // copying by domain alone keeps the demand for a newer version; only together with the
    // package's switch is it dropped.
    Druv::Base::OldResVersionManager::streamingLocalFilesVer = 4;
    updater.SetSplitServerResSwitch();
    EXPECT_EQ(Split::IsOpenSplitServerRes, each.isOpen) << scenix::WriteJson(each.switches);
    EXPECT_EQ(Split::IsMustAboveStreamVer, each.mustBeAbove) << scenix::WriteJson(each.switches);
  }
}

TEST_F(Switches, InADebugBuildNoneIsOnByDefault) {
  Idle();
  GameConfig::Instance()->gameConfig->Set("ENABLE_KELVO_DEBUG_MODE", "True");
  // An empty text would be on in a release build, so this shows that the debug mode was picked up
  // from "True".
  EXPECT_FALSE(U::GetDefaultTrueByStr(""));
  EXPECT_TRUE(U::GetDefaultTrueByStr("true"));
}

TEST_F(Switches, ListedVersionsAreDeletedAndAllOfThemOnlyWhenTheNumberRises) {
  // 13 contains a 3 but isn't in the range 3-4, so the version has to be compared as a whole
  // number. The name with s1 shows that files of a single server are covered too.
  Make({"hashRemoteVirtualFile3.txt", "hashRemoteVirtualFile_s1_4.txt",
        "hashRemoteVirtualFile13.txt", "split_server/7.json", "ncfiles.txt"});
  With({{"delete_old_res_ver_list", "3-4"}}).SetSplitServerResSwitch();
  EXPECT_FALSE(Has("hashRemoteVirtualFile3.txt") || Has("hashRemoteVirtualFile_s1_4.txt"));
  EXPECT_TRUE(Has("hashRemoteVirtualFile13.txt"));

  // No number is stored yet, so 2 is a rise and the remaining versions go, together with the
  // split_server folder.
  With({{"p_clear_old_res_ver", 2}}).DeleteAllOldRes();
  EXPECT_FALSE(Has("hashRemoteVirtualFile13.txt") || Has("split_server"));
  EXPECT_TRUE(Has("ncfiles.txt"));
  // With 2 now stored, the same setting is no rise, and a file made afterwards stays.
  Make({"hashRemoteVirtualFile13.txt"});
  With({{"p_clear_old_res_ver", 2}}).DeleteAllOldRes();
  EXPECT_TRUE(Has("hashRemoteVirtualFile13.txt"));
}

TEST_F(Switches, CachedUpdateFilesGoWithARangeFileOrByNameButNeverOutsideTheirFolder) {
  scenix::WriteFileAtomic(Bundles() / "update.json", "{}");
  Idle().DeleteUpdateCache();
  EXPECT_TRUE(fs::exists(Bundles() / "update.json"));
  Make({"split_server/update_range_2.json", "split_server/a.json", "ncfiles.txt"});
  Idle().DeleteUpdateCache();
  EXPECT_FALSE(fs::exists(Bundles() / "update.json") || Has("split_server/update_range_2.json"));

  // Seen from split_server, the second name leads to the ncfiles.txt made above, which has to
  // survive.
  With({{"p_clear_cached_updatejson_ver", 1},
        {"need_clear_cached_updatejson_names", "a.json,../ncfiles.txt"}})
      .CheckToDeleteLocalUpdateJsons();
  EXPECT_FALSE(Has("split_server/a.json"));
  EXPECT_TRUE(Has("ncfiles.txt"));
}

TEST_F(Switches, CopyMarkersAreDeletedOnce) {
  const std::string marker = "p_copy_all_streamingasset_to_caching_complete";
  for (const char* version : {"189", "190"}) Preferences::SetInt(marker + version, 1);
  Idle().DeleteCopyStreamingassetCacheTag();
  // Only the marker of 189 is reported; the one of 190 isn't among the deleted keys.
  EXPECT_EQ(events["delete_copy_streamingasset_cache_tag"]["keys"], marker + "189");
  // Setting the marker again shows that the second call no longer deletes, rather than having
  // nothing to delete.
  Preferences::SetInt(marker + "189", 1);
  Idle().DeleteCopyStreamingassetCacheTag();
  EXPECT_TRUE(Preferences::Has(marker + "189"));
}

TEST_F(Switches, AnExperimentIsOnForTheBucketsOfItsRange) {
  // With bucket 999 a range of 1000 includes the device and one of 999 doesn't. Spaces, capitals
  // in the field names and empty entries are accepted, but the id has to match exactly. One
  // unreadable range turns off the whole text, even after a good entry.
  Preferences::SetInt("random_classify", 999);
  const std::pair<const char*, bool> cases[] = {{"[id:fx, range:1000]", true},
                                                {"id:fx,range:999", false},
                                                {"ID : fx , Range : 999-01000;;", true},
                                                {"id:fx,range:100001000", false},
                                                {"id:fx,range:1000;id:fx,range:abc", false},
                                                {"id:FX,range:1000", false},
                                                {"id:fx,range:99999999999", false}};
  for (const auto& [text, isOn] : cases) {
    GrayEngine::Instance()->LoadConfigFromJson(text);
    EXPECT_EQ(GrayEngine::Instance()->DecideFeature("fx"), isOn) << text;
  }
  // Of the table's entries only map comes out as on, which also shows that a fractional range is
  // accepted and that the bare 7 doesn't stop the reading.
  EXPECT_EQ(Run(R"(
    local gray = CS.GrayEngine.Instance
    gray:LoadConfigFromLuaTable({{id = "fx", range = 1000}, {id = "map", range = 1000.9}, 7,
                                 {id = "late", range = 1000}}, 4)
    return ("%s %s %s"):format(gray:DecideFeature "fx", gray:DecideFeature "map", gray:DecideFeature "late"))"),
            "false true false");
}

TEST_F(Switches, TheConfigurationIsReadOnceMoreAfterASubPackageHasReplacedIt) {
  using AssetLoadSubPackageCfg::SubPackageCfg;
  // Held across the replacement: the earlier object must keep its own CHANNEL_ID while a new one
  // takes its place.
  const auto shipped = GameConfig::Instance();
  SubPackageCfg::SubPackageAssetInfo(R"({"id": 77})");
  SubPackageCfg::ReplaceGameconfig();
  const auto replaced = GameConfig::Instance();
  EXPECT_EQ(shipped->TryGetString("CHANNEL_ID"), "1");
  EXPECT_EQ(replaced->TryGetString("CHANNEL_ID"), "77");
  // A further call must not read the configuration again, so it has to return the same object.
  EXPECT_EQ(GameConfig::Instance(), replaced);
  // These statics outlive the test and would hand channel 77 to the tests after it.
  SubPackageCfg::game_config = SubPackageCfg::subPackageAssetInfo = nullptr;
  SubPackageCfg::isFinishReplace = false;
}

TEST_F(Switches, TheBackgroundIsTheSeasonsElseTheLaunchersOrTheShippedOne) {
  // Tells the pictures apart by their width: 5 is the season picture written below, 9 the one
  // shown without it. The image counts as ready only once it is enabled.
  const auto width = [&](const char* scene) {
    Open(scene);
    // Set right after the scene is opened, so that the background appears without an update run.
    U::first = false;
    scenix::Ref<scenix::UIRawImage> image;
    RunUntil([&] {
      const auto object = scenix::SceneObject::Find("UILoginBg/imgLoginBg");
      image = object ? object->GetComponent<scenix::UIRawImage>() : nullptr;
      return image && image->IsEnabled();
    });
    return image->GetTexture()->GetWidth();
  };
  EXPECT_EQ(width("launch"), 9);
  // The stored mark s3 has to match the end of the season picture's file name.
  Preferences::SetText("split_ser_res_se_mark_0", "s3");
  const fs::path season = Bundles() / "ui/texture/SeasonLoading/loadingbg_season_s3.png";
  scenix::WriteFileAtomic(season, scenix::Create<scenix::Texture>(5, 5)->EncodePng());
  EXPECT_EQ(width("update"), 5);
  // A picture that can't be decoded must lead back to the usual background, not to an empty one.
  scenix::WriteFileAtomic(season, "damaged");
  EXPECT_EQ(width("update"), 9);
}

}  // namespace
}  // namespace Launch
