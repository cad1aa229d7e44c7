/*
 * Keeps the paths of finished files in memory and in one text file per version, and moves
 * downloads to their final place. PathsOf loads a version's file once into VerFinishFilesDic and
 * adds its paths to FinishFilesHashSet, which joins the loaded versions. AddFile puts a path in
 * both and writes a line through ServerRecordWriter; IsInRecord asks both and then the disk. In
 * memory a path has the cache's root, in the file it doesn't, so the reading and the writing side
 * must change together.
 */
#include "launch/splitserver/finish_file_recorder.h"

#include <filesystem>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_paths.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/splitserver/record_writer.h"

namespace Druv::Res {

using Base::AssetBundleManager;
using Base::BundlePaths;
using Recorder = SplitServerFinishFileRecorder;
namespace fs = std::filesystem;

namespace {

std::string RecordPath(int32_t version) {
  return SplitServerPathMgr::GetDownloadRecorderPath(Recorder::FinishFileRecorderName, version);
}

}  // namespace

// Read from the version's file at the first need.
Recorder::Paths& Recorder::PathsOf(int32_t version) {
  // The entry is made before the file is read, so a missing or unreadable file leaves an empty set
  // and isn't tried again until ClearVersion or Clear.
  const auto [entry, isNew] = VerFinishFilesDic.try_emplace(version);
  Paths& paths = entry->second;
  if (!isNew) return paths;
  if (const auto lines = ReadAllLines(version)) {
    const std::string root = BundlePaths::GetHttpDownloadingPath();
    // AddFile cut the root off: under "/c/", the line "a/b" stands for "/c/a/b".
    for (const std::string& line : *lines) paths.insert(root + line);
    FinishFilesHashSet.insert(paths.begin(), paths.end());
  }
  return paths;
}

void Recorder::AddFile(int32_t version, const FileTask& task) try {
  SplitLog::LogWarning(4, "FinishFileRecorder add file, version:{0}, {1}", version, task->savePath);
  const std::string path = SplitServerPathMgr::GetFinalSavePath(task);
  if (path.empty()) {
    SplitLog::LogWarning(0, "AddFile got empty filePath for version:{0}, ab:{1}", version,
                         task->abName);
    return;
  }
  // PathsOf loads the earlier lines first, so a path that the file already lists isn't written a
  // second time.
  if (!PathsOf(version).insert(path).second) return;
  FinishFilesHashSet.insert(path);
  if (!ServerRecordWriter) {
    ServerRecordWriter = std::make_shared<SplitServerRecordWriter>();
    AssetBundleManager::OnDestroyAction.Add(&StopWriter);
  }
  ServerRecordWriter->WriteLine(RecordPath(version),
                                scenix::Replace(path, BundlePaths::GetHttpDownloadingPath(), ""));
} catch (const std::exception& error) {
  SplitLog::LogWarning(0, "AddFile failed, Exception:{0}", error.what());
}

void Recorder::AddFiles(int32_t version, const FileTasks& taskList) {
  SplitLog::LogWarning(4, "FinishFileRecorder AddFiles, version: {0}", version);
  for (const FileTask& task : scenix::Walk(taskList)) AddFile(version, task);
}

bool Recorder::IsInRecord(int32_t version, const FileTask& task) {
  std::string path;
  try {
    path = SplitServerPathMgr::GetFinalSavePath(task);
    // The joint set comes first, so a file finished for another loaded version counts too, and
    // this version's record is read only if the path isn't there. With an abSize of 500 a file of
    // 480 bytes doesn't count; an abSize below 1 leaves the size out.
    const bool isRecorded = FinishFilesHashSet.contains(path) || PathsOf(version).contains(path);
    // One that turned out damaged has been deleted; a power cut may have left one too short.
    return isRecorded && fs::exists(path) &&
           (task->abSize < 1 || std::cmp_equal(fs::file_size(path), task->abSize));
  } catch (const std::exception& error) {
    SplitLog::LogWarning(0, "check IsInRecord error for {0} version {1}, Exception: {2}", version,
                         path, error.what());
    // A failed look counts as not recorded, so the version's totals include the file.
    return false;
  }
}

std::optional<std::vector<std::string>> Recorder::ReadAllLines(int32_t version) try {
  const std::string path = RecordPath(version);
  if (!fs::exists(path)) return std::nullopt;
  std::vector<std::string> lines = scenix::Split(scenix::DecodeText(scenix::ReadFile(path)), '\n');
  // The text after the last line break is an empty item, which PathsOf would otherwise turn into
  // the bare root.
  std::erase(lines, "");
  return lines;
} catch (const std::exception& error) {
  SplitLog::LogWarning(0, "ReadAllLines error for {0} version, Exception: {1}", version,
                       error.what());
  return std::nullopt;
}

bool Recorder::FileRename(const FileTask& task) {
  if (!task || task->savePath.empty()) {
    SplitLog::LogWarning(0, task ? "FileRename savePath is null" : "FileRename task is null");
    return false;
  }
  const std::string& from = task->savePath;
  const std::string& to = task->finalSavePath;
  if (to.empty()) {
    SplitLog::LogWarning(4, "FileRename finalSavePath is null, {0}", from);
    return true;
  }
  // Names the step under way for the log in the catch below.
  const char* failure = "Delete target file fail";
  try {
    if (!fs::exists(from)) {
      SplitLog::LogWarning(4, "FileRename savePath is not exist, {0}", from);
      return true;
    }
    if (fs::exists(to))
      SplitLog::LogWarning(3, "FileRename delete old file, finalSavePath: {0}", to);
    failure = "Move file fail";
    fs::rename(from, to);  // takes the old one's place in one step
  } catch (const std::exception& error) {
    SplitLog::LogWarning(0, "{0}, {1}, {2}, Exception: {3}", failure, task->abName, from,
                         error.what());
    return false;
  }
  SplitLog::LogWarning(4, "FileRename success, {0}--> {1}", from, to);
  return true;
}

void Recorder::StopWriter() {
  // The static is emptied before Stop runs, so a second call does nothing and a later AddFile
  // makes a new writer.
  if (const auto writer = std::exchange(ServerRecordWriter, nullptr)) writer->Stop();
}

void Recorder::ClearVersion(int32_t version) {
  // The joint set doesn't know which version a path came from, so it is emptied whole. Other
  // versions still find their own paths in VerFinishFilesDic.
  FinishFilesHashSet.clear();
  VerFinishFilesDic.erase(version);
}

void Recorder::Clear() {
  FinishFilesHashSet.clear();
  VerFinishFilesDic.clear();
}

namespace {

const auto kRecorder = scenix::Register<Recorder>()
                           .Field<&Recorder::FinishFileRecorderName>()
                           .Field<&Recorder::ServerRecordWriter>()
                           .Field<&Recorder::VerFinishFilesDic>()
                           .Field<&Recorder::FinishFilesHashSet>()
                           .Method<&Recorder::AddFile>()
                           .Method<&Recorder::AddFiles>()
                           .Method<&Recorder::IsInRecord>()
                           .Method<&Recorder::ReadAllLines>()
                           .Method<&Recorder::FileRename>()
                           .Method<&Recorder::StopWriter>()
                           .Method<&Recorder::ClearVersion>()
                           .Method<&Recorder::Clear>();

}  // namespace

}  // namespace Druv::Res
