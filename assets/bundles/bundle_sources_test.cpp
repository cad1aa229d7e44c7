/*
 * Runs the choice of a bundle's list, the check of cached files, the saving of lists and the
 * cleaning calls against real files in a test folder. The fixture points the device folders there,
 * and its Install helper puts the remote, caching, shipped and persistent lists in place from
 * JSON. Those lists are static, so they are reset both before and after a test, and one test
 * doesn't see what another left. Results are read from return values, from the files on disk and
 * from the recorded events.
 */
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_lists.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/fs_mgr.h"
#include "core/config/config.h"
#include "core/crypto/crc32.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"

namespace Druv::Base {
namespace {

using M = AssetBundleManager;
using scenix::Preferences;
using testing::ElementsAre;
namespace fs = std::filesystem;

constexpr char kHash[] = "0123456789abcdef0123456789abcdef";

// The members are built in the order of their declaration, so folder_ has to stay ahead of saved_
// and cache_, which are paths inside it. The two recorders exist before the constructor's body
// runs.
class BundleSources : public testing::Test {
 protected:
  BundleSources() {
    scenix::Device::SetFolders(folder_ / "data", folder_ / "package");
    Reset();
    BundleLists::Install();
    BundlePaths::SetBaseDownloadingURL("file://" + saved_.string() + "/");
  }
  // The body runs before folder_ is destroyed, so downloads are disposed of while their folder
  // still exists. The catalog, the URL and the preferences are static too and would otherwise
  // reach the next test.
  ~BundleSources() override {
    Reset();
    BundleCatalog::Install(nullptr);
    BundlePaths::SetBaseDownloadingURL("");
    Preferences::DeleteAll();
  }
  static void Reset() {
    HashLists::ForgetLists();
    HashLists::isLocal = HashLists::s_IsLocalReviewing = false;
    BgDownloadFileMgr::DisposeBgDownloadFile();
  }
  static HashLists::List Read(const std::string& json) { return hashCheck::Parse(json, "", ""); }
  // A list that isn't given is an empty one, not a null one. InitHashCheck has to come last, when
  // all the lists are set.
  static void Install(const std::string& remote, const std::string& caching = "{}",
                      const std::string& shipped = "{}", const std::string& persistent = "{}") {
    HashLists::SetHashRemote(Read(remote));
    HashLists::SetHashCaching(Read(caching));
    HashLists::GetHashCaching()->name = "hashCaching";
    HashLists::hashStreamingAssets = Read(shipped);
    HashLists::hashStreamingAssets->name = "hashStreamingAssets";
    // Both pointers share one list, so an entry saved through hashLocal shows up in hashPersistent
    // as well.
    HashLists::hashPersistent = HashLists::hashLocal = Read(persistent);
    M::InitHashCheck();
  }

  const scenix::TestFolder folder_;
  const fs::path saved_ = folder_ / "data/AssetBundles/Android";
  const fs::path cache_ = folder_ / "data/NewCaching";
  const scenix::LogRecorder log_;
  const EventRecorder events_;
};

TEST_F(BundleSources, TheFirstListWithTheRemoteVersionServes) {
  // An entry holds version, hash, size and checksum: "all" has version 1, no hash, size 10 and
  // checksum 5.
  Install(
      R"({"list": {"all": ["1","","10","5"], "saved": ["1","","20","6"], "new": ["2","","30","7"],
                       "shipped": ["1","","","8"], "none": ["1","","40","0"], "late": ["1","","50","9"],
                       "fr": ["1","","60","10"]},
              "langkey2mark": {"fr": ["l"]}, "langmark2list": {"l": ["fr"]}})",
      R"({"list": {"all": ["1","","","5"], "new": ["1","","","6"], "none": ["","","","0"]}})",
      R"({"list": {"all": ["1","","","5"], "shipped": ["1","","","8"], "extra": ["","","","1"]}})",
      R"({"list": {"all": ["1","","","5"], "saved": ["1","","","6"]}})");
  // "all" has the remote version in three local lists, and the caching one wins. "new" is cached
  // as version 1 while the remote list says 2, so only the remote list fits. "extra" is shipped
  // but unknown to the remote list, so no list serves it.
  const struct {
    const char* bundle;
    const char* list;
  } cases[] = {{"all", "hashCaching"},
               {"saved", "hashPersistent"},
               {"new", "hashRemote"},
               {"shipped", "hashStreamingAssets"},
               {"none", ""},
               {"extra", ""},
               {"", ""}};
  for (const auto& [bundle, name] : cases) {
    const HashLists::List list = HashLists::GetHashCheck(bundle);
    EXPECT_EQ(list ? list->name : "", name) << bundle;
    // A bundle is local when some list serves it and that list isn't the remote one; with no list
    // at all it isn't local either.
    EXPECT_EQ(HashLists::IsLocalFile(bundle), list && list != HashLists::GetHashRemote()) << bundle;
  }
  // "none" counts as different although no list serves it. "fr" carries the language mark "l" and
  // appears only when true is passed.
  EXPECT_THAT(HashLists::GetDiffList(false).value(), ElementsAre("late", "none", "new"));
  EXPECT_THAT(HashLists::GetDiffList(true).value(), ElementsAre("fr", "late", "none", "new"));
  EXPECT_EQ(M::GetResSize("new"), 30);

  // During a local review the shipped list answers even for a name that it doesn't contain.
  HashLists::s_IsLocalReviewing = true;
  EXPECT_EQ(HashLists::GetHashCheck("unknown"), HashLists::hashStreamingAssets);
  HashLists::s_IsLocalReviewing = false;
  // With the shipped list itself as the remote one, a name found in no list is local too.
  HashLists::SetHashRemote(HashLists::hashStreamingAssets);
  EXPECT_TRUE(HashLists::IsLocalFile("whatever"));
  // Without a remote list the difference is unknown, which is nullopt and not an empty list.
  HashLists::SetHashRemote(nullptr);
  EXPECT_EQ(HashLists::GetHashCheck("all"), nullptr);
  EXPECT_EQ(HashLists::GetDiffList(true), std::nullopt);
}

// The name decides: a list called hashRemoteVirtual_7 isn't replaced by one without such a name,
// but hashRemoteVirtual_8 does replace it. The refusal is visible only in the event, where
// is_set_val is false.
TEST_F(BundleSources, AnOlderVersionsListStaysWhenAPlainOneComes) {
  const auto older = std::make_shared<hashCheck>();
  older->name = "hashRemoteVirtual_7";
  HashLists::SetHashRemote(older);
  HashLists::SetHashRemote(std::make_shared<hashCheck>());
  EXPECT_EQ(HashLists::GetHashRemote(), older);
  EXPECT_FALSE(events_["set_hash_remote"]["is_set_val"].ToBool());
  EXPECT_EQ(events_["set_hash_remote"]["old_hash_name"], scenix::Value("hashRemoteVirtual_7"));
  const auto other = std::make_shared<hashCheck>();
  other->name = "hashRemoteVirtual_8";
  HashLists::SetHashRemote(other);
  EXPECT_EQ(HashLists::GetHashRemote(), other);
}

// The name has 10 characters, and the offset is 100 plus the remainder of 10 by mod: 10 % 7 = 3
// gives 103, 10 % -3 = 1 gives 101. For mod 0 the whole length is added. Characters count, not
// bytes: the 12 bytes of UTF-8 would give 105 for mod 7.
TEST_F(BundleSources, ShippedBundlesBeginBehindAFiller) {
  const struct {
    int32_t mod;
    int32_t offset;
  } cases[] = {{7, 103}, {0, 110}, {-1, 100}, {-3, 101}};
  for (const auto& [mod, offset] : cases)
    EXPECT_EQ(BundlePaths::GetABOffset(100, mod, "ten/长letrs"), offset);
}

TEST_F(BundleSources, ACachedBundleIsTakenBackOnlyWhenItIsWhole) {
  const std::string content = "the bundle";
  const uint32_t crc = Common::Crc32(scenix::Bytes(content.begin(), content.end()));
  // The size and the checksum are those of the whole content, so a file passes only if it matches
  // both.
  const std::string remote =
      fmt::format(R"({{"list": {{"a": ["2", "{}", "{}", "{}"]}}}})", kHash, content.size(), crc);
  const fs::path file = cache_ / "a" / kHash / "__data";
  const struct {
    std::optional<std::string> content;
    bool isHeld;  // somebody writes it
    bool isGood;
    bool isListed;
    bool isKept;
    bool isNew = false;  // not in the list before
  } cases[] = {
      {content, false, true, true, true},
      {content.substr(1), false, false, false, false},
      {"the bungle", false, false, false, false},
      {std::nullopt, false, false, false, false},
      {content, false, true, true, true, true},
      {content.substr(1), false, false, false, true, true},  // a download goes on from there
      {std::nullopt, false, false, false, false, true},
      {content, true, false, true, true},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.content.value_or("no file") + (one.isHeld ? " in use" : "") +
                 (one.isNew ? " not listed" : ""));
    HashLists::ForgetLists();
    Install(remote, one.isNew ? R"({"list": {}})" : R"({"list": {"a": ["1"]}})");
    fs::remove(file);
    if (one.content) scenix::WriteFileAtomic(file, *one.content);
    // The stream is held during the check and returned at the end of the round, before the next
    // one replaces the file.
    const auto stream = one.isHeld ? FSMgr::Instance()->Get(file.string()) : nullptr;
    EXPECT_EQ(HashLists::CheckLocalHash("a"), one.isGood);
    EXPECT_EQ(HashLists::GetHashCaching()->Contains("a"), one.isListed);
    // Taking the file back raises the entry from 1 to the remote version 2. An untouched entry
    // keeps 1, and a bundle without an entry answers "current".
    EXPECT_EQ(HashLists::GetHashCaching()->GetVer("a"), one.isGood     ? "2"
                                                        : one.isListed ? "1"
                                                                       : "current");
    EXPECT_EQ(fs::exists(file), one.isKept);
    if (stream) FSMgr::Instance()->Return(file.string(), stream);
  }
  // The last case left the whole content on disk. The sum is the CRC as decimal text, the form
  // used in the lists.
  EXPECT_EQ(HashLists::GetFileSum(file.string()), std::to_string(crc));
  EXPECT_EQ(HashLists::GetFileSum("/no/such/file"), "");
}

// "luascript" is saved under the remote list's key "luascript.zip", and "unknown", which the
// remote list lacks, adds nothing.
TEST_F(BundleSources, ListsAreSavedAndReadBack) {
  Install(R"({"list": {"a": ["1", "h"], "luascript.zip": ["2"]}})");
  BundlePaths::SetEncryptSets();
  HashLists::SaveLocalHash("a");
  HashLists::SaveLocalHash("luascript");
  HashLists::SaveLocalHash("unknown");
  HashLists::SaveCachingHash("luascript");
  scenix::WriteFileAtomic(saved_ / "files.txtbackup", std::string_view("{}"));
  HashLists::UpdateFileTxt();
  HashLists::UpdateCachingFileTxt();
  EXPECT_FALSE(HashLists::hashLocal->IsDirty() || HashLists::GetHashCaching()->IsDirty());
  EXPECT_FALSE(fs::exists(saved_ / "files.txtbackup"));
  const auto persistent = Read(HashLists::ReadLocalFile((saved_ / "files.txt").string()).value());
  EXPECT_THAT(persistent->GetListKeys(), ElementsAre("a", "luascript.zip"));
  const auto caching = Read(HashLists::ReadLocalFile((cache_ / "ncfiles.txt").string()).value());
  EXPECT_THAT(caching->GetListKeys(), ElementsAre("luascript.zip"));

  // What an interrupted save of an old client left.
  HashLists::SetHashCaching(nullptr);
  // The list breaks off in the middle of its JSON, so the backup with "b" is read instead.
  // Clearing the caching list first makes InitHashCachingCheck go back to the disk.
  scenix::WriteFileAtomic(cache_ / "ncfiles.txt", std::string_view(R"({"list": {"a")"));
  scenix::WriteFileAtomic(cache_ / "ncfiles.txtbackup", std::string_view(R"({"list": {"b": []}})"));
  EXPECT_THAT(M::InitHashCachingCheck()->GetListKeys(), ElementsAre("b"));
  HashLists::SetHashCaching(nullptr);
  fs::remove(cache_ / "ncfiles.txt");
  EXPECT_EQ(M::InitHashCachingCheck()->Count(), 0u) << "a list that was deleted stays so";
}

TEST_F(BundleSources, CleaningTakesOnlyWhatItIsMeantFor) {
  const auto write = [](const fs::path& file) {
    scenix::WriteFileAtomic(file, std::string_view("{}"));
  };
  // Looks at the top level only. The set sorts the names, as directory_iterator gives no fixed
  // order and ElementsAre compares in order.
  const auto names = [](const fs::path& folder) {
    std::set<std::string> found;
    for (const auto& entry : fs::directory_iterator(folder)) found.insert(entry.path().filename());
    return found;
  };
  for (const char* name :
       {"hashRemoteVirtualFile7.txt", "hashRemoteVirtualFile_s3_7.txt", "ncfiles.txt",
        "split_server/a.json", "split_server/b.json", "split_server/c.json"}) {
    write(cache_ / name);
  }
  write(saved_ / "update.json");
  BundlePaths::SetBaseDownloadingURL("");  // as before the start-up
  M::CleanCachedLocalVirtualFiles();
  EXPECT_THAT(names(cache_), ElementsAre("ncfiles.txt", "split_server"));
  EXPECT_EQ(events_["clean_cached_virtual_files"]["deleteCount"], scenix::Value("2"));

  M::CleanCachedSplitServerInfos("SomeError", "");
  EXPECT_TRUE(fs::exists(saved_ / "update.json")) << "it isn't switched on after errors";
  // The empty item and the missing gone.json are passed over and not counted, so two deletions are
  // reported for four items.
  M::CleanCachedSplitServerInfos("why", "a.json,,gone.json,c.json");
  EXPECT_THAT(names(cache_ / "split_server"), ElementsAre("b.json"));
  EXPECT_EQ(events_["clean_cached_split_server_infos"]["deleteCount"], scenix::Value("2"));
  EXPECT_EQ(events_["clean_cached_local_updatejson"]["deleteCount"], scenix::Value("1"));
  EXPECT_FALSE(fs::exists(saved_ / "update.json"));

  // This name leads out of split_server to a file that exists; it must survive, and the call
  // records an error event.
  M::CleanCachedSplitServerInfos("why", "../ncfiles.txt");
  EXPECT_TRUE(fs::exists(cache_ / "ncfiles.txt"));
  EXPECT_EQ(events_.Count("CleanCachedSplitServerInfos_Error"), 1u);
  // Now split_server goes as a whole, b.json included, and the count reads 2147483647 instead of a
  // number of files.
  M::CleanCachedLocalUpdateJsonAndVirtualFiles();
  EXPECT_THAT(names(cache_), ElementsAre("ncfiles.txt"));
  EXPECT_EQ(events_["clean_cached_split_server_infos"]["deleteCount"], scenix::Value("2147483647"));
}

// A path is answered back only while copying is switched on and its folder is in the set:
// "casualgame" is there from the start, "other" only after it is added. Once the copy has run,
// even the first path is refused.
TEST_F(BundleSources, ShippedBundlesAreMeantForTheCacheOnce) {
  Install("{}");
  HashLists::hashStreamingAssetsFiles2 = Read("{}");
  const std::string meant = (cache_ / "casualgame/a").string();
  EXPECT_EQ(M::SetNeedCopyStreamingasset(meant), std::nullopt) << "it isn't switched on";
  Config::SetConfig("p_copy_streamingasset_out", "true");
  EXPECT_EQ(M::SetNeedCopyStreamingasset(meant), meant);
  EXPECT_EQ(M::SetNeedCopyStreamingasset((cache_ / "other/a").string()), std::nullopt);
  EXPECT_TRUE(M::AddNeedCopyStreamingassetSets("other"));
  EXPECT_FALSE(M::AddNeedCopyStreamingassetSets("other"));
  EXPECT_NE(M::SetNeedCopyStreamingasset((cache_ / "other/a").string()), std::nullopt);
  M::CopyStreamingassetToNewCaching();
  EXPECT_EQ(M::SetNeedCopyStreamingasset(meant), std::nullopt);
  // The fixture doesn't reset this setting, so the test has to take it back itself.
  Config::SetConfig("p_copy_streamingasset_out", {});
}

}  // namespace
}  // namespace Druv::Base
