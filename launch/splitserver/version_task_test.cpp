/*
 * Tests how a version's download list is worked out, checked, recorded and logged, both through
 * the C++ calls and through the names that scripts use. The fixture makes small hash lists and
 * tasks; the tests put lists and addresses into the global `HashLists` and `BundleAddresses`, from
 * which the code under test takes them. Files are real ones in the game's cache folder, so checks,
 * renames and records work on the disk.
 */
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/hash_lists.h"
#include "core/crypto/crc32.h"
#include "engine/base/file.h"
#include "engine/frame/frame_loop.h"
#include "launch/splitserver/finish_file_recorder.h"
#include "launch/splitserver/hash_checker.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/splitserver/record_writer.h"
#include "launch/splitserver/sum_checker.h"
#include "launch/test_launch_game.h"

namespace Druv::Res {
namespace {

using Base::hashCheck;
using Checker = SplitServerHashChecker;
using Base::BundleAddresses;
using Base::HashLists;
using Recorder = SplitServerFinishFileRecorder;
using scenix::Value;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

// Also the name of the folder between a cached bundle's name and its `__data` file.
const std::string kHash(32, 'c');

class VersionTasks : public Launch::LaunchGame {
 protected:
  // Runs before the base class's destructor. Addresses, retry counts and pooled tasks are static,
  // so without this the next test would begin with them.
  ~VersionTasks() override {
    BundleAddresses::resource_urls.clear();
    BundleAddresses::cacheRetryTimesDic.Clear();
    BundleAddresses::DNS_IND = 0;
    Checker::ClearPool();
  }

  // Begins with a parsed empty list and adds the entries one by one. Each has a size of
  // 2,000,000,000 bytes and differs from the others in its name and checksum.
  static Checker::List List(std::initializer_list<std::pair<const char*, int>> checkSums) {
    const auto list = hashCheck::Parse(R"({"list": {}})", "", "");
    for (const auto& [name, sum] : checkSums) {
      list->Update(name, hashCheck::Entry{"12", kHash, "2000000000", std::to_string(sum)});
    }
    return list;
  }
  static std::vector<std::string> Names(const VersionTask& version) {
    std::vector<std::string> names;
    for (const FileTask& task : *version.taskList) names.push_back(task->abName);
    return names;
  }
  // Size and checksum are those of the text "hello", so a file with just that in it is a good one.
  // The temporary path comes before the final one.
  FileTask TaskOf(const std::string& name) const {
    return std::make_shared<TaskFileInfo>(TaskFileInfo{
        name, 5, 0x3610A686, {}, Cache() / (name + ".tmp"), Cache() / name});  // "hello"
  }
  fs::path Record(int version) const {
    return Cache() / ("split_server/finishFileRecorder" + std::to_string(version) + ".txt");
  }
};

TEST_F(VersionTasks, AreTheBundlesThatNoLocalListHasAndCountWhatIsNotRecorded) {
  // "cached" has the same sum here and locally, so it isn't wanted. "changed" is: its sums are 2
  // and 9. So is "unknown", as two sums of zero don't count as a match, and "remote", as the third
  // list doesn't count as a local one. "french" is a text bundle, left out until the call asks for
  // those, and "../out", whose path climbs out of its folder, is left out both times.
  const auto server = List(
      {{"cached", 1}, {"changed", 2}, {"unknown", 0}, {"remote", 3}, {"french", 4}, {"../out", 5}});
  server->langkey2mark = hashCheck::TextLists{{"fr", {"f"}}};
  server->langmark2list = hashCheck::TextLists{{"f", {"french"}}};
  // The second list is null, and the call has to get past it.
  HashLists::mCacheList = {List({{"cached", 1}, {"changed", 9}, {"unknown", 0}}), nullptr,
                           List({{"remote", 3}})};
  BundleAddresses::resource_urls = {"http://a/$file_ver/", "http://b/$file_ver/",
                                    "http://c/$file_ver/"};
  // Index 1 and 4 retries make 5, which is past the three addresses. The one expected below is
  // index 2, which is also 5 modulo 3.
  BundleAddresses::DNS_IND = 1;
  BundleAddresses::cacheRetryTimesDic.Set("changed", 4);

  const auto version = Checker::GetVersionTask(server, 12, false, nullptr);
  EXPECT_THAT(Names(*version), ElementsAre("remote", "unknown", "changed"));
  // Three files of 2,000,000,000 bytes, a sum that doesn't fit into 32 bits.
  EXPECT_EQ(version->totalSize, 6000000000);
  const FileTask changed = version->taskList->back();
  EXPECT_EQ(changed->downloadUrl, "http://c/12/changed");
  EXPECT_EQ(changed->savePath, Cache() / "changed" / kHash / "__data.tmp");
  EXPECT_TRUE(Checker::CheckIsNeedDownloadBeforeRequest(server, changed, 12));

  scenix::WriteFileAtomic(changed->finalSavePath, "content");
  // The file needs its listed length as well as its line in the record before the request counts
  // as needless.
  fs::resize_file(changed->finalSavePath, 2000000000);  // takes no room
  Recorder::AddFile(12, changed);
  EXPECT_FALSE(Checker::CheckIsNeedDownloadBeforeRequest(server, changed, 12));
  // An earlier result that is passed in is filled anew and returned itself. "changed" stays among
  // the four tasks but isn't counted, though it was recorded for version 12 and this call is for
  // 13.
  EXPECT_EQ(Checker::GetVersionTask(server, 13, true, version), version);
  EXPECT_THAT(Names(*version), ElementsAre("french", "remote", "unknown", "changed"));
  EXPECT_EQ(version->fileCount, 3);
  EXPECT_EQ(Checker::GetVersionTask(nullptr, 12, true, nullptr), nullptr);
}

// A version can't start without them, and then nobody comes to fetch them anew.
TEST_F(VersionTasks, AreAlsoAManifestOrScriptsOfWhichAListNamesALostOrDamagedCopy) {
  constexpr int kHello = 0x3610A686;
  // Server and local list agree on all the sums, so by the lists alone nothing would be wanted.
  // "note.txt" has no file at all here and still isn't asked for.
  const auto server = List({{"Android", kHello}, {"luascript", kHello}, {"note.txt", 1}});
  for (const bool isCached : {true, false}) {
    for (const std::string damaged : {"Android", "luascript"}) {
      // The first is too short, the second has the right length but the wrong sum, and the third
      // is written and then removed.
      for (const char* content : {"hell", "hallo", "lost"}) {
        SCOPED_TRACE(testing::Message() << isCached << " " << damaged << " " << content);
        const auto local = List({{"Android", kHello}, {"luascript", kHello}, {"note.txt", 1}});
        HashLists::SetHashCaching(isCached ? local : nullptr);
        HashLists::hashPersistent = isCached ? nullptr : local;
        HashLists::mCacheList = {local, server};
        for (const std::string name : {"Android", "luascript"}) {
          // A bundle of the caching list lies in a folder named by its hash, one of the persistent
          // list directly under its name.
          const fs::path file = isCached ? Cache() / name / kHash / "__data" : Bundles() / name;
          scenix::WriteFileAtomic(file, std::string_view(name == damaged ? content : "hello"));
          if (name == damaged && content == std::string_view("lost")) fs::remove(file);
        }
        EXPECT_THAT(Names(*Checker::GetVersionTask(server, 12, true, nullptr)),
                    ElementsAre(damaged));
      }
    }
  }
}

TEST_F(VersionTasks, OfALongListTakeAFrameForEveryThreeThousandEntries) {
  SplitLog::SetLogLevel(-1);
  const auto server = List({});
  for (int i = 0; i < 9000; ++i) server->Update(std::to_string(i), hashCheck::Entry{"1"});
  // The callback writes into this variable, so it has to outlive the frames that are run below.
  Value built;
  Checker::GetVersionTaskDicAsync(
      server, 12, true, [&](const Value& map) { built = map; }, nullptr);
  int frames = 0;
  // 9,000 entries at 3,000 a frame make three steps before the callback comes.
  for (; built.IsNone(); ++frames) scenix::FrameLoop::Step(kSlow);
  SplitLog::SetLogLevel(5);
  EXPECT_EQ(frames, 3);
  const VersionTask version = VersionTask::Of(built);
  EXPECT_EQ(version.fileCount, 9000);
  EXPECT_EQ(version.taskList->front()->abName, "0");

  // Task 99 is emptied and task 100 isn't, so the pool takes a hundred of these. It gives back the
  // last one put in first, which is task 99.
  Checker::RecycleTasks(*version.taskList);
  EXPECT_EQ(version.taskList->at(99)->abName, "");
  EXPECT_EQ(version.taskList->at(100)->abName, "100");
  EXPECT_EQ(Checker::GetTaskFromPool(), version.taskList->at(99));

  bool hasFailed = false;
  // Without a list the failure is reported during the call itself, with no frame in between.
  Checker::GetVersionTaskAsync(nullptr, 12, true, nullptr, [&] { hasFailed = true; });
  EXPECT_TRUE(hasFailed);
}

TEST_F(VersionTasks, ACheckKeepsAShortFileAndDeletesALongOrWrongOne) {
  const struct {
    const char* content;
    bool isGood;
    // A short file may be the beginning of a download and can be continued. One that is too long,
    // or has the full length and the wrong sum, can't become good by adding to it.
    bool stays;
  } cases[] = {{"hello", true, true},
               {"hell", false, true},
               {"hello!", false, false},
               {"jello", false, false}};
  const FileTask task = TaskOf("a");
  // The last case has its file deleted, so no temporary file is left over when the final path has
  // its turn.
  for (const std::string& path : {task->savePath, task->finalSavePath}) {
    for (const auto& each : cases) {
      scenix::WriteFileAtomic(path, each.content);
      EXPECT_EQ(SplitServerSumChecker::CheckFileSum(task, false), each.isGood) << each.content;
      EXPECT_EQ(fs::exists(path), each.stays) << each.content;
    }
  }
}

TEST_F(VersionTasks, ScriptsHaveAWholeVersionChecked) {
  scenix::WriteFileAtomic(Cache() / "good", "hello");
  // The first call has nothing to check and must hand over nil. In the second, "good" passes and
  // "lost" has no file, so the list holds the path of "lost" alone. `none`, `failed` and `folder`
  // are globals because the scripts below read them.
  Run("folder = '" + Cache().string() + R"(/'
    local function Task(name)
      local task = CS.Druv.Res.TaskFileInfo()
      task.abName, task.abSize, task.checkSum, task.savePath = name, 5, 0x3610A686, folder .. name
      return task
    end
    local Checker = CS.Druv.Res.SplitServerSumChecker
    Checker.CheckVerTaskSumAsync(nil, function(failed) none = failed == nil end)
    Checker.CheckVerTaskSumAsync({taskList = {Task "good", Task "lost"}}, function(list) failed = list end))");
  // The answers come in later frames, so both are waited for.
  ASSERT_TRUE(RunUntil([] { return Run("return none and failed ~= nil").ToBool(); }));
  EXPECT_EQ(Run("return #failed == 1 and failed[1] == folder .. 'lost'"), true);
  EXPECT_THAT(Log(), HasSubstr("ThreadCheckVerTaskSum 0 successCount:1 failCount:1"));
}

TEST_F(VersionTasks, TheRecordGetsEachLineOnceAlsoAfterACutOneAndLosesNoneAtTheStop) {
  // The record ends in the middle of a line, as after an interrupted write. That line has to be
  // closed first, or "b0" would be read as "cub0".
  scenix::WriteFileAtomic(Record(12), "old\ncu");
  std::string lines;
  for (int i = 0; i < 300; ++i) {
    const FileTask task = TaskOf("b" + std::to_string(i));
    // Neither the second copy of the task nor "old", which the file has already, may add a line.
    Recorder::AddFiles(12, {task, task, TaskOf("old")});
    Recorder::AddFile(13, task);
    lines += task->abName + "\n";
  }
  // Comes back once the waiting lines are written, so the files can be read straight away.
  Recorder::StopWriter();
  EXPECT_EQ(Read(Record(12)), "old\ncu\n" + lines);
  // A new record begins with the UTF-8 byte order mark; the one that was there before gets none.
  EXPECT_EQ(Read(Record(13)), "\xEF\xBB\xBF" + lines);

  // Forgets what is remembered of the records, so the answers below have to come from the files.
  Recorder::Clear();
  const FileTask task = TaskOf("b0");
  scenix::WriteFileAtomic(task->finalSavePath, "hello");
  // Version 14 has no record of its own. Once the file has been found in the record of 13, it
  // counts as recorded for 14 too, so the order of these three lines matters.
  EXPECT_FALSE(Recorder::IsInRecord(14, task));
  EXPECT_TRUE(Recorder::IsInRecord(13, task));
  EXPECT_TRUE(Recorder::IsInRecord(14, task));
  fs::resize_file(task->finalSavePath, 0);
  EXPECT_FALSE(Recorder::IsInRecord(13, task)) << "the phone has died before it was on the disk";
  fs::remove(task->finalSavePath);
  EXPECT_FALSE(Recorder::IsInRecord(13, task)) << "it has to be fetched again";
}

TEST_F(VersionTasks, TheWriterFlushesByItselfAndGoesOnAfterAFileThatItCannotMake) {
  scenix::WriteFileAtomic(Cache() / "file", "");
  const auto writer = std::make_shared<SplitServerRecordWriter>();
  // "file" is a regular file, so no directory can be made in its place. The next line must still
  // arrive, and before `Stop` is called.
  writer->WriteLine(Cache() / "file/below", "lost");
  writer->WriteLine(Record(1), "kept");
  EXPECT_TRUE(RunUntil([&] { return Read(Record(1)).ends_with("kept\n"); }, kQuick));
  writer->Stop();
  EXPECT_THAT(Log(), HasSubstr("Failed to create directory"));
}

TEST_F(VersionTasks, ScriptsMayPassNothingForAListOrATask) {
  // `error` stands where the success callback goes, so a wrong call of it would raise a script
  // error. The last three calls each report one failure, which makes the 3 below.
  Run(R"(
    local Res = CS.Druv.Res
    local Checker, Recorder = Res.SplitServerHashChecker, Res.SplitServerFinishFileRecorder
    Recorder.AddFiles(1, nil)
    Recorder.AddFile(1, nil)
    Checker.RecycleTasks(nil)
    assert(not Recorder.IsInRecord(1, nil) and not Checker.IsInRemote(nil, nil))
    assert(not Checker.CheckIsNeedDownloadBeforeRequest(nil, nil, 1))
    assert(Checker.GetVersionTask(nil, 1, true, nil) == nil)
    assert(Res.SplitServerPathMgr.GetResDownloadUrl(nil, "a") == nil)
    failures = 0
    local function Failed() failures = failures + 1 end
    Checker.GetVersionTaskDicAsync(nil, 1, true, error, Failed)
    Checker.SaveHashRemoteVirtualFileWithDic(nil, nil, nil, nil, error, Failed)
    Res.SplitServerHttpWebRequest():Download(nil, function(isDone) assert(not isDone) Failed() end))");
  EXPECT_EQ(Run("return failures").ToInt(), 3);
  EXPECT_FALSE(fs::exists(Record(1)));
}

TEST_F(VersionTasks, ARenameTakesTheOldFilesPlace) {
  const FileTask task = TaskOf("a");
  EXPECT_TRUE(Recorder::FileRename(task));  // there is nothing to move
  scenix::WriteFileAtomic(task->savePath, "new");
  scenix::WriteFileAtomic(task->finalSavePath, "old");
  EXPECT_TRUE(Recorder::FileRename(task));
  EXPECT_EQ(Read(task->finalSavePath), "new");
  // A null task is a failure, unlike a missing temporary file.
  EXPECT_FALSE(Recorder::FileRename(nullptr));
}

TEST_F(VersionTasks, TheLogsCacheKeepsTheNewestLinesOfItsLevel) {
  // Empties the cache, and the next line the recorder, so that earlier messages aren't taken for
  // those of this test.
  SplitLog::PrintCacheMsg();
  log.Take();
  // Three lines go into a cache of two, so the first drops out. Level 3 lies above the level that
  // is set, so "detail" appears nowhere. The second print finds the cache empty and writes
  // nothing. A message without arguments is kept as it is, braces included.
  Run(R"(
    local Log = CS.Druv.Res.SplitServerLogHelper
    Log.CacheMaxCount = 2
    Log.SetLogLevel(2)
    for i = 1, 3 do Log.CacheLog(2, "line {0} of {1}", i, 3) end
    Log.CacheLog(3, "detail")
    Log.LogWarning(3, "detail")
    Log.PrintCacheMsg()
    Log.PrintCacheMsg()
    Log.LogWarning(0, "{0}!", "failed")
    Log.LogWarning "{0} stays"
    Log.CacheMaxCount = 5000
    Log.SetLogLevel(5))");
  std::vector<std::string> lines = log.Take();
  std::erase_if(lines, [](const std::string& line) { return line.find("sw_split") == line.npos; });
  EXPECT_THAT(lines, ElementsAre(testing::MatchesRegex(
                                     "Warning: sw_split_ser_res_log\nLog, msg:line 2 of 3, "
                                     "[^\n]*\nLog, msg:line 3 of 3, [^\n]*ms"),
                                 HasSubstr("sw_split_ser_res_log, msg:failed!, time: "),
                                 HasSubstr("msg:{0} stays,")));
}

}  // namespace
}  // namespace Druv::Res
