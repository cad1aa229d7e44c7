/*
 * Copies bundles on a small pool of threads. A request is counted and queued; a thread takes it,
 * finds the name the bundle is stored under, reads it from the install-time pack, the package or a
 * plain file, undoes the inversion for shipped ones, cuts off the filler and writes the rest under
 * a temporary name beside the target. An exception on the way becomes the task's error, and the
 * counts are updated before the task is marked done. One lock guards the queue and another the
 * counts, and no method here holds both at once.
 */
#include "assets/copier/copy_worker.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <span>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/copier/copier_log.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/device/java_world.h"
#include "engine/object/register.h"

namespace Druv::Caching {

using Base::BundlePaths;
using scenix::Bytes;
using scenix::Error;
using scenix::Format;
using Worker = StreamingAssetCopyWorker;
namespace fs = std::filesystem;

namespace {

const std::string kWorkerTag = "[StreamingAssetCopyWorker] ";
constexpr int32_t kMostThreads = 8;

// `whence` ends the message for a missing file.
template <class Package>
Bytes ReadPackaged(const Package& package, const std::string& name, const std::string& path,
                   const std::string& whence) {
  // A length below 1 is taken as a missing file, so an empty entry in a package is reported as not
  // found too.
  const int64_t length = package.GetLength(path);
  if (length < 1)
    throw SourceFileNotFoundException(
        Format("源文件不存在: {0}, path: {1}, size={2}{3}", name, path, length, whence));
  Bytes content(static_cast<size_t>(length));
  // A short read would leave the end of the buffer without the file's bytes, so it fails the task
  // instead of passing on a damaged bundle.
  if (const int64_t read = package.Read(path, content); read != length) {
    throw Error(
        Format("读取资源失败: {0}, path: {1}, 期望{2}字节，实际{3}字节", name, path, length, read));
  }
  return content;
}

}  // namespace

bool StreamingAssetCopyTask::IsDone() const {
  return isDone;
}

// The flag is read first because a worker thread writes `error` without the reader's knowledge.
// Setting the atomic flag afterwards is what makes the text visible to other threads.
std::optional<std::string> StreamingAssetCopyTask::GetError() const {
  return isDone ? error : std::nullopt;
}

void StreamingAssetCopyTask::Dispose() {
  isDone = false;
  error.reset();
  sourcePath.clear();
  targetPath.clear();
}

Worker::StreamingAssetCopyWorker(int32_t bitX, int32_t threadCount)
    : shipped_(bitX, BundlePaths::m_abBaseOffset, BundlePaths::m_abNameMod),
      m_StreamingAssetsPath(Base::BaseLoader::GetStreamAssetRelativePath()),
      m_StreamingABPath(Base::BaseLoader::GetStreamingAssetsPath()) {
  // Has to come before the threads start: it sets the pack and its path, which they read without a
  // lock.
  SetUpPlatform();
  // The count is clamped, so 0 gives one thread and 20 gives eight.
  for (int32_t i = 0; i < std::clamp(threadCount, 1, kMostThreads); ++i) {
    m_WorkerThreads.emplace_back([this, i](std::stop_token) {
      CopyWorkerThread(Format("StreamingAssetCopyWorker-{0}", i));
    });
  }
  CLogger::Log(kWorkerTag + Format("已启动 {0} 个工作线程", m_WorkerThreads.size()));
}

Worker::~StreamingAssetCopyWorker() {
  EndThreads();
}

// The try block spans the whole body, so a failure here ends in a warning and the worker goes on
// without the pack.
void Worker::SetUpPlatform() try {
  const auto activity = AndroidAutoSplitTools::GetScenixCurrentActivity();
  OpenManager(activity);
  const std::string packPath = GetInstallTimePackPath(kBundlePack).value_or("");
  if (packPath.empty()) {
    CLogger::Log(kWorkerTag + "the install-time pack has no path; using the data path " +
                 scenix::Device::DataPath());
  }
  const scenix::Value assets = activity->Call("getAssets");
  CLogger::Log(Format("GetInstallTimePackPath _manager ={0} packPath ={1}", assets, packPath));
  if (packPath.empty()) return;
  // Opened before the path is stored: if opening throws, both stay empty and agree that there is
  // no pack.
  installTimePack_.emplace(packPath);
  assetBundleInstallTimePackPath = packPath;
} catch (const std::exception& error) {
  CLogger::LogWarning(kWorkerTag + "Android初始化失败: " + error.what());
}

// Counted first, so that never more tasks are processed than there are.
void Worker::RequestCopy(const Task& task) {
  task.Require();
  {
    std::lock_guard lock(m_StatsLock);
    ++m_TotalTasks;
  }
  std::lock_guard lock(queueLock_);
  m_QueueToCopy.push_back(task);
  queueChanged_.notify_one();
}

int32_t Worker::GetQueueCount() const {
  std::lock_guard lock(queueLock_);
  return static_cast<int32_t>(m_QueueToCopy.size());
}

// `TakeTask` moves a task from the queue into `beingCopied_` under this same lock, so no task can
// be missed between the two.
bool Worker::IsIdle() const {
  std::lock_guard lock(queueLock_);
  return m_QueueToCopy.empty() && beingCopied_ == 0;
}

// Dropped tasks stay in `m_TotalTasks`. After 3 of 10 are dropped, at most 7 are ever processed,
// and the counts don't meet until `ResetStatistics`.
void Worker::DropQueued() {
  std::lock_guard lock(queueLock_);
  m_QueueToCopy.clear();
}

void Worker::GetStatistics(int32_t& total, int32_t& completed, int32_t& failed,
                           int32_t& skipped) const {
  std::lock_guard lock(m_StatsLock);
  total = m_TotalTasks;
  completed = m_CompletedTasks;
  failed = m_FailedTasks;
  skipped = 0;  // a task whose target is there counts as completed
}

std::set<std::string> Worker::GetFailedTaskNames() const {
  std::lock_guard lock(m_StatsLock);
  return m_FailedTaskNames;
}

int32_t Worker::GetProcessedCount() const {
  std::lock_guard lock(m_StatsLock);
  return m_CompletedTasks + m_FailedTasks;
}

// Belongs where the worker is idle. A task still being copied would be counted afterwards without
// its total, giving 1 processed of 0.
void Worker::ResetStatistics() {
  std::lock_guard lock(m_StatsLock);
  m_TotalTasks = m_CompletedTasks = m_FailedTasks = 0;
  m_FailedTaskNames.clear();
}

// The threads are joined first, so none is still running when the manager is closed.
void Worker::Close() {
  EndThreads();
  CloseManager();
  CLogger::Log(kWorkerTag + "已关闭，所有工作线程已停止");
}

void Worker::EndThreads() noexcept {
  // All are asked to stop before any is joined, so they finish side by side. A copy under way is
  // completed, since the request is looked at only in `TakeTask`.
  for (auto& thread : m_WorkerThreads) thread.RequestStop();
  for (auto& thread : m_WorkerThreads) thread.Join();
  std::lock_guard lock(queueLock_);
  m_QueueToCopy.clear();
}

void Worker::CopyWorkerThread(const std::string& name) {
  while (const Task task = TakeTask()) {
    Process(task);
    // Taken only after `Process` has counted the task, so an idle worker has its counts up to
    // date. The lock ends with the loop's body, before `TakeTask` locks again.
    std::lock_guard lock(queueLock_);
    --beingCopied_;
  }
  CLogger::Log(kWorkerTag + name + " 工作线程已退出");
}

Worker::Task Worker::TakeTask() {
  std::unique_lock lock(queueLock_);
  const std::stop_token stop = Base::WorkerThread::ThisStop();
  // Waiting with the stop token means a stop request wakes the thread without a notification.
  queueChanged_.wait(lock, stop, [&] { return !m_QueueToCopy.empty(); });
  // A stop wins over tasks still queued. It also keeps `front` from being called on an empty queue
  // when the stop was what ended the wait.
  if (stop.stop_requested()) return nullptr;
  Task task = std::move(m_QueueToCopy.front());
  m_QueueToCopy.pop_front();
  ++beingCopied_;
  return task;
}

void Worker::Process(const Task& task) {
  try {
    CopyAsset(task);
  } catch (const SourceFileNotFoundException& error) {
    task->error = error.what();
    CLogger::LogWarning(kWorkerTag + error.what());
  } catch (const std::exception& error) {
    task->error = error.what();
    CLogger::LogError(kWorkerTag +
                      Format("拷贝失败: {0}, 错误: {1}", task->assetBundleName, error.what()));
  }
  std::lock_guard lock(m_StatsLock);
  // Counts tasks, while the set below holds names: two failed tasks for one bundle add 2 here and
  // one name there.
  ++(task->error ? m_FailedTasks : m_CompletedTasks);
  if (task->error) m_FailedTaskNames.insert(task->assetBundleName);
  // Set last, so whoever sees it finds the error and the counts already in place.
  task->isDone = true;
}

void Worker::CopyAsset(const Task& task) const {
  // Leaves no error, so the task counts as completed although no temporary file is written for it.
  if (fs::exists(task->targetPath)) return;
  const std::string& name = task->assetBundleName;
  const Bytes content = ReadSource(name, StoredPath(task->sourcePath));
  if (content.empty()) throw Error("文件内容为空: " + name);

  const size_t filler = FillerOf(name);
  // Keeps the unsigned subtraction below from wrapping. With 16 bytes of filler, 1000 bytes leave
  // 968, starting at offset 16, while 30 bytes are refused.
  if (content.size() < 2 * filler)
    throw Error(Format("{0} bytes can't have {1} of filler at each end", content.size(), filler));
  const std::string temp = task->targetPath + TEMP_FILE_SUFFIX;
  scenix::MakeRoomForFile(temp);
  scenix::WriteFileAtomic(temp, std::span(content).subspan(filler, content.size() - 2 * filler));
  if (!fs::exists(temp)) throw Error("原子性写入失败: " + name);
}

// Bundles ship under the same other names in the install-time pack as in the package.
std::string Worker::StoredPath(const std::string& source) const {
  // Puts the pack's path in place of the assets root. With roots "/s" and "/s/AssetBundles" and a
  // pack at "/p.apk", this gives "/p.apk/AssetBundles". It relies on the bundle path beginning
  // with the assets path.
  const std::string inPack =
      assetBundleInstallTimePackPath + m_StreamingABPath.substr(m_StreamingAssetsPath.size());
  // The package is searched before the pack, and the first hit wins. Without a hit the source
  // stays as given, which is how plain files get through.
  for (const std::string& root : {m_StreamingABPath, inPack}) {
    if (const auto stored = shipped_.FindStored(source, root)) return *stored;
  }
  return source;
}

Bytes Worker::ReadSource(const std::string& name, const std::string& source) const {
  Bytes content;
  // Testing for the pack matters because without one its path is empty and the prefix would be
  // just "/AssetBundles/". The added 1 drops the slash: "/p.apk/AssetBundles/x" is read as
  // "AssetBundles/x".
  if (installTimePack_ && source.starts_with(assetBundleInstallTimePackPath + "/AssetBundles/")) {
    content = ReadPackaged(*installTimePack_, name,
                           source.substr(assetBundleInstallTimePackPath.size() + 1),
                           ", assetBundlePath: " + source);
  } else if (source.starts_with(m_StreamingAssetsPath + '/')) {
    content = ReadPackaged(scenix::PackageReader(), name,
                           source.substr(m_StreamingAssetsPath.size() + 1), "");
  } else if (fs::is_regular_file(source)) {
    return scenix::ReadFile(source);  // it wasn't shipped, so nothing was inverted
  } else {
    throw SourceFileNotFoundException("源文件不存在: " + name + ", path: " + source);
  }
  shipped_.Restore(content);
  return content;
}

// Encrypted bundles have no filler to cut. The zip's name is shortened first, so that it is judged
// by the same type as "luascript".
size_t Worker::FillerOf(const std::string& name) const {
  const bool isEncrypted =
      BundlePaths::IsEncryptType(scenix::Replace(name, "luascript.zip", "luascript"));
  return isEncrypted ? 0 : shipped_.GetFillerOf(name);
}

namespace {
const auto kWorker = scenix::Register<Worker, InstallTimePacks>()
                         .Property<&Worker::GetQueueCount>("QueueCount")
                         .Method<&Worker::GetStatistics>()
                         .Method<&Worker::GetProcessedCount>()
                         .Method<&Worker::ResetStatistics>()
                         .Method<&Worker::Close>()
                         .Method<&Worker::GetFailedTaskNames>();
// `isDone` and `error` are exposed through their getters, so the error stays hidden until the task
// is done.
const auto kCopyTask = scenix::Register<StreamingAssetCopyTask>()
                           .AnyThread()
                           .Field<&StreamingAssetCopyTask::assetBundleName>()
                           .Field<&StreamingAssetCopyTask::sourcePath>()
                           .Field<&StreamingAssetCopyTask::targetPath>()
                           .Property<&StreamingAssetCopyTask::IsDone>("isDone")
                           .Property<&StreamingAssetCopyTask::GetError>("error")
                           .Step<&StreamingAssetCopyTask::Dispose>();
}  // namespace

const bool Worker::kSteps = scenix::Extend<Worker>()
                                .Step<&Worker::RequestCopy>()
                                .Step<&Worker::CopyWorkerThread>()
                                .Step<&Worker::CopyAsset>()
                                .Step<&Worker::GetInstallTimePackPath>()
                                .Step<&Worker::IsInstallTimePackAvailable>()
                                .Step<&Worker::GetInstallTimePackName>()
                                .Step<&Worker::IsInstallTimeAssetPath>()
                                .Step<&Worker::RefreshInstallTimePackStatus>();

}  // namespace Druv::Caching
