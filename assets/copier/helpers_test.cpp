// What the copier stands on: its log, the atomic writer, and the search for split packages.

#include <filesystem>
#include <thread>

#include <gmock/gmock.h>

#include "assets/copier/copier_log.h"
#include "assets/copier/copy_worker.h"
#include "assets/copier/file_atomic_writer.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/scripted_java.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"

namespace Druv::Caching {
namespace {

using scenix::TryReadText;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Level = CLogger::LogLevel;
using Tools = AndroidAutoSplitTools;

// The logger and the scripted Java classes are shared by the whole process, so each test starts
// with an empty cache and puts the defaults back at its end.
struct CopierHelpers : testing::Test {
  CopierHelpers() { CLogger::ClearCache(); }
  ~CopierHelpers() override {
    Java("");
    CLogger::EnableAll();
    CLogger::SetMaxCacheCount(1000);
  }
  // Takes the inside of a JSON object without its braces, so an empty string scripts no classes at
  // all.
  static void Java(const std::string& classes) {
    scenix::FrameLoop::Reset();
    scenix::ScriptedJava::Get().SetScript(*scenix::ParseJson("{" + classes + "}").AsMap());
  }

  scenix::LogRecorder log;
  const scenix::TestFolder folder;
};

TEST_F(CopierHelpers, TheLogKeepsTheLatestLinesWhateverIsSwitchedOn) {
  CLogger::EnableErrorOnly();
  // Four lines are logged below, so the first one falls out of the cache.
  CLogger::SetMaxCacheCount(3);
  CLogger::Log("dropped");
  CLogger::LogError("abc");
  CLogger::LogWarningFormat("{0} left", {2});
  CLogger::LogException(scenix::Error("broken", "the trace"));
  // The warning isn't printed while only errors are on, but the cache still has it, as the check
  // on recent logs shows.
  EXPECT_THAT(log.Take(), ElementsAre("Error: abc", HasSubstr("broken")));
  EXPECT_THAT(
      CLogger::GetAllErrorLogsAsString(true),
      testing::MatchesRegex(
          "\\[[-0-9]{10} [:0-9]{8}\\.[0-9]{3}\\] \\[ERROR\\] abc\n[^\n]* broken\nthe trace\n"));
  // The latest line comes last, so of the final two the warning stands before the exception.
  EXPECT_THAT(CLogger::GetRecentLogs(2),
              ElementsAre(testing::Field(&LogEntry::Message, "2 left"), testing::_));
  EXPECT_THAT(CLogger::GetRecentLogs(Level::Error, -1), IsEmpty());
  EXPECT_EQ(CLogger::GetLogs(Level::Error, 0, scenix::Time::UtcTicks()).size(), 2u);
  // A negative limit acts like 0: nothing is kept.
  CLogger::SetMaxCacheCount(-5);
  CLogger::Log("not kept");
  EXPECT_EQ(CLogger::GetCacheCount(), 0);
}

TEST_F(CopierHelpers, AFileIsWrittenWholeOrNotAtAll) {
  const std::string file = folder / "new/file";
  // A temporary file that is already there must not stop the next write.
  scenix::WriteFileAtomic(file + ".tmp", std::string_view("left by a crash"));
  EXPECT_TRUE(FileAtomicWriter::WriteAllText(file, "old", ".tmp"));
  EXPECT_FALSE(FileAtomicWriter::WriteAllBytes(file, std::nullopt, ".tmp"));
  // A folder that isn't empty stands where the temporary file should go, so the write fails before
  // the target is touched. Cleanup passes over folders silently, which is why only two lines are
  // logged.
  std::filesystem::create_directories(file + ".blocked/inside");
  EXPECT_FALSE(FileAtomicWriter::WriteAllText(file, "new", ".blocked"));
  EXPECT_EQ(TryReadText(file), "old");
  EXPECT_THAT(log.Take(),
              ElementsAre(HasSubstr("数据为空"), HasSubstr("WriteAllText 写入失败: " + file)));

  // Both threads use the same temporary name, so only the path's lock keeps them apart. Each text
  // is one repeated letter, so a mixture or a shortened file would match neither.
  const auto write = [&](char letter) {
    for (int i = 0; i < 5; ++i)
      EXPECT_TRUE(FileAtomicWriter::WriteAllText(file, std::string(9999, letter), ".tmp"));
  };
  std::jthread other(write, 'a');
  write('b');
  // Joined by hand because the `jthread` would do so only at the end of the scope, after the file
  // is read.
  other.join();
  EXPECT_THAT(TryReadText(file).value(),
              testing::AnyOf(std::string(9999, 'a'), std::string(9999, 'b')));
}

// Goes through the ways one by one, each scripted so that the ones before it find nothing or are
// outdone. The search is for "AssetBundles" while the phone lists "assetbundles", so case must not
// matter.
TEST_F(CopierHelpers, ASplitIsFoundByWhateverWayThePhoneHas) {
  const std::string names = R"("splitNames": ["config", "assetbundles"])";
  const auto phone = [&](const std::string& package, const std::string& application) {
    Java(
        R"("Source": {"methods": {"getPath": {"returns": "/by/method"}}}, "android.content.pm.PackageInfo": {"fields": {)" +
        package + R"(}}, "android.content.pm.ApplicationInfo": {"fields": {)" + application + "}}");
    return Tools::GetSplitApkPath("AssetBundles").value_or("none");
  };
  const std::string folders = R"("splitSourceDirs": ["/a", "/listed"], "sourceDir": ")" +
                              (folder / "base.apk").string() + '"';
  EXPECT_EQ(phone("", ""), "none");
  // The null entry stands for "config" and has to be passed over. The second has an empty
  // `sourceDir`, so its path comes from the method.
  EXPECT_EQ(
      phone(names + R"(, "splitSources": [null, {"new": "Source", "fields": {"sourceDir": ""}}])",
            ""),
      "/by/method");
  // The name is second in the list, so the second folder is taken.
  EXPECT_EQ(phone(names, folders), "/listed");
  // A split lying beside the base package wins over the listed folders.
  scenix::WriteFileAtomic(folder / "split_AssetBundles.apk", std::string_view());
  EXPECT_EQ(phone(names, folders), folder / "split_AssetBundles.apk");
  // Empties the record of calls, so the check below proves that a repeated search is answered
  // without asking Java.
  scenix::ScriptedJava::Get().TakeCalls();
  EXPECT_TRUE(Tools::GetSplitApkPath("AssetBundles"));
  EXPECT_THAT(scenix::ScriptedJava::Get().TakeCalls(), IsEmpty());

  // Without the player class each of the three ways fails and logs its own line, followed by one
  // for the whole search.
  Java(R"("org.scenix.Player": null)");
  log.Take();
  EXPECT_FALSE(Tools::GetAllSplitNames());
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("方式1"), HasSubstr("方式2"), HasSubstr("方式3"),
                                      HasSubstr("无法获取Split名称")));
}

TEST_F(CopierHelpers, TheWorkerKnowsPathsOfInstallTimePacks) {
  Java(R"("android.content.pm.PackageInfo": {"fields": {"splitNames": ["Art"]}})");
  StreamingAssetCopyWorker worker(0, 20);
  EXPECT_THAT(log.Take(), Contains(HasSubstr("已启动 8 个工作线程")));
  // The first part of the path has to be the whole pack name, in any case, after an optional
  // "jar:" and host. So "artist/a" doesn't match, nor does "/art/a", whose first part is empty.
  for (const auto& [path, isInPack] : {std::pair{"art/a", true},
                                       {"ART", true},
                                       {"jar:host/art/a", true},
                                       {"/art/a", false},
                                       {"jar:art", false},
                                       {"artist/a", false},
                                       {"", false}}) {
    EXPECT_EQ(worker.IsInstallTimeAssetPath(path), isInPack) << path;
  }
  worker.Close();
  // One line for each thread shows that `Close` waited for all eight.
  EXPECT_THAT(log.Take(), Contains(HasSubstr("工作线程已退出")).Times(8));
  EXPECT_FALSE(worker.IsInstallTimePackAvailable("art"));
}

TEST_F(CopierHelpers, TheWorkerInvertsNothingOfAPlainFile) {
  scenix::WriteFileAtomic(folder / "plain", std::string_view("abc"));
  // With 1 every byte of a shipped file would be inverted, so "abc" coming through unchanged shows
  // that plain files are spared. A thread count of 0 still gives one thread.
  StreamingAssetCopyWorker worker(1, 0);
  const auto task =
      std::make_shared<StreamingAssetCopyTask>("a", folder / "plain", folder / "target");
  const auto missing =
      std::make_shared<StreamingAssetCopyTask>("b", folder / "none", folder / "other");
  // The single thread takes tasks in order, so once the second is done the first is too, and
  // waiting for one is enough.
  worker.RequestCopy(task);
  worker.RequestCopy(missing);
  while (!missing->isDone) std::this_thread::yield();
  EXPECT_EQ(TryReadText(folder / "target.temp"), "abc");
  EXPECT_THAT(missing->error.value(), HasSubstr("源文件不存在: b"));
  EXPECT_THAT(worker.GetFailedTaskNames(), ElementsAre("b"));
}

}  // namespace
}  // namespace Druv::Caching
