#include <filesystem>
#include <map>

#include <zip.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/fs_mgr.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "platform/test_phone.h"
#include "platform/utility/utility.h"

namespace Druv::Script {
namespace {

using Base::AssetBundleManager;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;
using testing::StartsWith;
namespace fs = std::filesystem;

struct Archives : Phone {
  Archives()
      : Phone({{"bundles/late/a.txt", "first"}, {"bundles/late/b.txt", "second"}},
              R"({"onlyOnServer": ["late/"]})") {
    Run("zip, from, to = '" + archive + "', '" + from.string() + "', '" + to.string() + "'");
  }
  ~Archives() override { SetZipCodePage(kUtf8CodePage); }

  // Stored, with the names as they are.
  void Write(const Files& entries) const {
    zip_t* zip = zip_open(archive.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const auto& [name, content] : entries) {
      const auto index = zip_file_add(zip, name.c_str(),
                                      zip_source_buffer(zip, content.data(), content.size(), 0), 0);
      zip_set_file_compression(zip, index, ZIP_CM_STORE, 0);
    }
    ASSERT_EQ(zip_close(zip), 0);
  }
  bool Unpack(const std::string& password = "") const {
    fs::remove_all(to);
    return Utility::DecompressFile(std::make_shared<ZipInputStream>(archive, password), archive,
                                   to);
  }
  std::map<std::string, std::string> Unpacked() const {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder / "out")) {
      if (entry.is_regular_file())
        files[entry.path().lexically_relative(to)] = *scenix::TryReadText(entry);
    }
    return files;
  }
  static Lines Answers() {
    Base::BgDownloadFileMgr::StopCheckSumThread();  // it goes on as long as a game does
    Base::WorkerTasks::Wait();
    Lines heard = Heard();
    Base::WorkerTasks::Wait();
    return heard;
  }

  const scenix::TestFolder folder;
  const std::string archive = folder / "a.zip";
  const fs::path from = folder / "from";
  const fs::path to = folder / "out/to";
};

TEST_F(Archives, HoldAFolderOrAListOfItsFiles) {
  const std::string large(100'000, 'x');
  scenix::WriteFileAtomic(from / "a/b.txt", large);
  scenix::WriteFileAtomic(from / "信.txt", std::string_view(""));
  for (const char* root : {"from", "from .. '/'"}) {
    Run(std::string("U.CreateZip(zip, nil, ") + root + ", 9, 1, 1)");
    EXPECT_LT(fs::file_size(archive), 1000u);
    EXPECT_TRUE(Unpack());
    EXPECT_THAT(Unpacked(), ElementsAre(Pair("a/b.txt", large), Pair("信.txt", "")));
  }

  Run("U.CreateZip(zip, 'secret', from, {'a/b.txt', 'missing'}, 0, 1, 1)");
  EXPECT_GT(fs::file_size(archive), large.size());
  EXPECT_FALSE(Unpack());
  EXPECT_FALSE(Unpack("wrong"));
  EXPECT_TRUE(Unpack("secret"));
  EXPECT_THAT(Unpacked(), ElementsAre(Pair("a/b.txt", large)));

  Run("U.CreateZip(zip, '', from, {'missing'}, 5, 1, 1)");
  EXPECT_TRUE(Unpack());
  EXPECT_THAT(Eval("U.CreateZip(from .. '/no/a.zip', '', from, 5, 1, 1)"), HasSubstr("no/a.zip"));
}

TEST_F(Archives, NeverWriteOutsideTheirFolder) {
  Write({{"dir/", ""},
         {"../up", "1"},
         {"dir/../../up2", "2"},
         {(folder / "out/absolute").string(), "3"},
         {"dir/in", "4"}});
  EXPECT_TRUE(Unpack());
  EXPECT_THAT(Unpacked(), ElementsAre(Pair("dir/in", "4")));
  EXPECT_THAT(log.Take(), ElementsAre("Warning: decompressPath fileName is empty:dir/"));
}

TEST_F(Archives, ThatAreDamagedStopAtTheDamage) {
  Write({{"a", "good"}, {"b", "harmed"}, {"c", "never"}});
  const std::string bytes = *scenix::TryReadText(archive);
  scenix::WriteFileAtomic(archive, scenix::Replace(bytes, "harmed", "HARMED"));
  EXPECT_FALSE(Unpack());
  EXPECT_THAT(Unpacked(), ElementsAre(Pair("a", "good"), testing::Key("b")));
  scenix::WriteFileAtomic(archive, bytes.substr(0, bytes.size() / 2));
  EXPECT_FALSE(Unpack());
  EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: DecompressFile read Exception:"),
                                      StartsWith("Error: DecompressFile Exception:")));
}

TEST_F(Archives, HaveUnmarkedNamesInTheCodePage) {
  Write({{"\xD6\xD0.txt", "1"}, {"文.txt", "2"}});
  Utility::SetZipwellDefaultCodePage(936);
  EXPECT_TRUE(Unpack());
  EXPECT_THAT(Unpacked(), ElementsAre(Pair("中.txt", "1"), Pair("文.txt", "2")));
  Run("U.CreateZip(zip, '', to, 1, 1, 1)");
  EXPECT_THAT(*scenix::TryReadText(archive), HasSubstr("\xD6\xD0.txt"));
  EXPECT_THROW(Utility::SetZipwellDefaultCodePage(7), scenix::Error);
}

TEST_F(Archives, AnswerFromTheBackgroundWhateverHappens) {
  Write({{"a", "1"}});
  Run("U.DecompressFileAsync(zip, to, note)");
  Base::WorkerTasks::Wait();
  EXPECT_THAT(Heard(0), IsEmpty());
  EXPECT_THAT(Answers(), ElementsAre("true"));
  Run("U.DecompressFileAsync2(zip, to, note, '')");
  Base::WorkerTasks::Wait();
  EXPECT_THAT(Heard(0), ElementsAre("true"));

  scenix::WriteFileAtomic(archive, std::string_view("no archive"));
  Run(R"(U.DecompressFileAsync(zip, to, note) U.DecompressFileAsync(zip .. 'x', to, note)
         U.DecompressFileAndUpdateNewCachingAsync(zip, to, note, 'url', true, true, true))");
  EXPECT_THAT(Answers(), testing::UnorderedElementsAre("false", "false", "false|url"));
  EXPECT_TRUE(fs::exists(archive) && fs::exists(to));
}

TEST_F(Archives, FillTheCacheWithTheBundlesOfThisVersion) {
  ASSERT_TRUE(game.Start());
  const auto remote = AssetBundleManager::GetHashRemote();
  std::string bundle;
  for (const auto& entry : fs::recursive_directory_iterator(game.ServerFiles())) {
    if (entry.path().string().find("late/a.txt") != std::string::npos && entry.is_regular_file())
      bundle = *scenix::TryReadText(entry);
  }
  const std::string list =
      R"({"list": {"unknown": ["1", "", "1", "0"], "late/b.txt": ["1", "", "1", "5"], "late/a.txt": ["1", "", "1", ")" +
      remote->GetCheckSumStr("late/a.txt") + R"("]}})";
  Write({{"files.txt", list}, {"late/a.txt", bundle}, {"late/b.txt", "older"}});
  EXPECT_EQ(Eval("U.IsLocalFile {'late/a.txt', 'late/b.txt'}"), "{}");
  log.Take();

  Run("U.DecompressFileAndUpdateNewCachingAsync(zip, to, note, 'url', true, true, true)");
  EXPECT_THAT(Answers(), ElementsAre("true|url"));
  EXPECT_FALSE(fs::exists(archive) || fs::exists(to));
  EXPECT_THAT(log.Take(), testing::IsSupersetOf({HasSubstr("not in the remote list: unknown"),
                                                 HasSubstr("CRC不一致:late/b.txt, 5 <=> ")}));
  EXPECT_EQ(Eval("U.IsLocalFile {'late/a.txt', 'late/b.txt', 'late/a.txt'}"), "{late/a.txt}");
  EXPECT_FALSE(fs::exists(Base::BgDownloadFileMgr::GetNewCachingDataPath("late/b.txt")));
  game.TakeRequests();
  EXPECT_EQ(game.LoadText("late/a.txt"), "first");
  EXPECT_THAT(game.TakeRequests(), IsEmpty());
}

TEST_F(Archives, LeaveTheCacheAloneWhereTheyLackABundleOrSomebodyWritesIt) {
  ASSERT_TRUE(game.Start());
  const auto remote = AssetBundleManager::GetHashRemote();
  Write({{"files.txt", remote->ToJson()}, {"late/a.txt", "brought"}});
  const std::string busy = Base::BgDownloadFileMgr::GetNewCachingDataPath("late/a.txt");
  const auto download = Base::FSMgr::Instance()->Get(busy);

  Run("U.DecompressFileAndUpdateNewCachingAsync(zip, to, note, 'url', true, false, false)");
  EXPECT_THAT(Answers(), ElementsAre("true|url"));
  EXPECT_THAT(log.Take(),
              testing::IsSupersetOf({HasSubstr("used by other module: " + busy),
                                     HasSubstr("文件不存在:" + (to / "late/b.txt").string())}));
  EXPECT_EQ(fs::file_size(busy), 0u);
  EXPECT_FALSE(fs::exists(Base::BgDownloadFileMgr::GetNewCachingDataPath("late/b.txt")));
  EXPECT_EQ(Eval("U.IsLocalFile {'late/a.txt', 'late/b.txt'}"), "{}");
  Base::FSMgr::Instance()->Return(busy, download);
}

}  // namespace
}  // namespace Druv::Script
