/*
 * Decides where a bundle lies in the download cache, and starts and stops the background passes
 * that check it. What they share is one CacheState in a slot: a method takes the current one,
 * while a pass keeps the one it began with, so DisposeBgDownloadFile can start afresh by putting
 * in a new state. CheckSum and PreABCheckSum build a pass, get its stop token from Begin and hand
 * it to RunPass, whose thread enters the matching Thread method. The bundle lists come from
 * BundleCatalog, which is asked anew at each use because it may be absent.
 */
#include "assets/download/bg_download_file_mgr.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <mutex>
#include <stop_token>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "assets/download/checksum_pass.h"
#include "core/logging/trace_log.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/shared_slot.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

// Names the folder of a bundle whose hash is unknown or malformed; its length is also the length
// GetHashFolder demands.
constexpr std::string_view kHashEmpty = "00000000000000000000000000000000";
// Room reserved in the path map to avoid rehashing, not a limit: further names are still accepted.
constexpr size_t MAX_DOWNLOAD_COUNT = 5000;

// What lasts from one start of the client to the next restart inside the process. A pass keeps the
// state it was started with, so that a late one changes nothing of the next start's.
struct CacheState {
  CacheState() { cachDataPathDic.reserve(MAX_DOWNLOAD_COUNT); }

  // Not recursive, so whoever holds it must not call GetRoot or GetNewPath, which lock it
  // themselves.
  std::mutex mutex;
  std::string rootPath;                                          // guarded by mutex
  std::unordered_map<std::string, std::string> cachDataPathDic;  // guarded by mutex
  scenix::SharedRef<BundleList> firstList;  // guarded by mutex; for what isn't in the map yet
  std::atomic<bool> preABChecked = false;
  std::atomic<uint64_t> lastT = 0;  // when the throttled save looked last; 0: never
  // Without a stop state request_stop does nothing, so stopping before the first pass was started
  // is harmless.
  std::stop_source checkSum{std::nostopstate};
  std::stop_source preCheck{std::nostopstate};
};

using State = scenix::SharedRef<CacheState>;

scenix::SharedSlot<CacheState>& CurrentState() {
  static scenix::SharedSlot<CacheState> state(std::make_shared<CacheState>());
  return state;
}

// The root is taken from the device folder once. A later change of that folder has no effect until
// DisposeBgDownloadFile replaces the state.
std::string GetRoot(CacheState& state) {
  std::lock_guard lock(state.mutex);
  if (state.rootPath.empty()) {
    state.rootPath = scenix::Device::PersistentDataPath() + "/NewCaching/";
    std::error_code ignored;  // whoever writes there tells the reason
    std::filesystem::create_directories(state.rootPath, ignored);
  }
  return state.rootPath;
}

// Turns any exception into a log line and an empty path, so callers test for empty instead of
// catching. Name "ui/a" with a hash of 32 times "A" gives <root>ui/a/, then 32 times "a", then
// /__data.
std::string MakeDataPath(CacheState& state, const std::string& abName, std::string_view hash) {
  try {
    const std::string folder = scenix::JoinInside(GetRoot(state), abName).string();
    return scenix::Format("{0}/{1}/__data", folder, BgDownloadFileMgr::GetHashFolder(hash));
  } catch (const std::exception& error) {
    TraceLog::PrintError(scenix::Format("no place in the cache for a bundle: {0}", error.what()));
    return "";
  }
}

std::string GetHash(const scenix::SharedRef<BundleList>& list, const std::string& abName) {
  return list ? list->GetHash(abName) : "";
}

// Looks for the path in the map, then for the hash in the first list, then in the remote list. The
// lock is given up in between, because the lists are foreign code and MakeDataPath locks again
// through GetRoot.
std::string GetNewPath(CacheState& state, const std::string& abName) {
  scenix::SharedRef<BundleList> firstList;
  {
    std::lock_guard lock(state.mutex);
    const auto known = state.cachDataPathDic.find(abName);
    if (known != state.cachDataPathDic.end()) return known->second;
    firstList = state.firstList;
  }
  std::string hash = GetHash(firstList, abName);
  const auto catalog = BundleCatalog::Get();
  if (hash.empty()) hash = GetHash(catalog ? catalog->GetRemoteList() : nullptr, abName);
  std::string path = MakeDataPath(state, abName, hash);
  // A path without a known hash is a makeshift one and isn't remembered, so a later call can still
  // settle the name once a list knows it.
  if (hash.empty() || path.empty()) return path;
  std::lock_guard lock(state.mutex);
  // Another thread may have entered the name since the first lookup. Its path then stays and is
  // returned here too, so both callers agree.
  return state.cachDataPathDic.try_emplace(abName, std::move(path)).first->second;
}

scenix::SharedRef<ChecksumPass> MakePass(const State& state) {
  const auto pass = std::make_shared<ChecksumPass>();
  // The pass holds on to its state. Once that state has been replaced, names are resolved in the
  // old map, and nothing of the old run fixes a path for the new one.
  pass->pathOf = [state](const std::string& name) {
    const bool isLate = state != CurrentState().Get();
    return isLate ? GetNewPath(*state, name) : BgDownloadFileMgr::GetNewCachingDataPath(name);
  };
  return pass;
}

// Makes `source` the only running pass of its kind, ended at the latest with the bundle manager.
std::stop_token Begin(std::stop_source& source, void (*end)()) {
  // The old source has to be stopped before it is replaced, since afterwards nobody could reach
  // its pass from here. The source has no lock, hence the rule that passes aren't started and
  // stopped from several threads.
  source.request_stop();
  source = std::stop_source();
  if (const auto catalog = BundleCatalog::Get()) {
    // Removing first keeps the handler from piling up when passes are started repeatedly.
    catalog->OnDestroyAction().Remove(end);
    catalog->OnDestroyAction().Add(end);
  }
  return source.get_token();
}

// A pass of its own thread, which also ends with the thread.
void RunPass(std::stop_source source, std::function<void()> pass) {
  WorkerTasks::Run([source = std::move(source), pass = std::move(pass)](std::stop_token stop) {
    // Forwards the worker's stop to the pass, which therefore watches a single token. If the
    // worker was already stopped, the callback runs right here, before the pass begins. The copied
    // source shares its stop state with the original.
    const std::stop_callback end(stop, [own = source]() mutable { own.request_stop(); });
    pass();
  });
}

void SaveWhenDirty(const std::stop_token& stop) {
  std::mutex mutex;
  std::condition_variable_any never;
  std::unique_lock lock(mutex);
  const auto isOver = [&] { return stop.stop_requested(); };
  // Nobody notifies this variable; it serves as a sleep of 2 s that a stop cuts short. On a
  // timeout the predicate is false and the list is looked at, on a stop it is true and the loop
  // ends without a further save.
  while (!never.wait_for(lock, stop, std::chrono::seconds(2), isOver)) {
    const auto catalog = BundleCatalog::Get();
    const auto caching = catalog ? catalog->GetCachingList() : nullptr;
    if (caching && caching->IsDirty()) catalog->UpdateCachingFileTxt();
  }
}

}  // namespace

void BgDownloadFileMgr::InitCachingFileMgr() {
  GetRoot(*CurrentState().Get());
}

std::string BgDownloadFileMgr::GetRootPath() {
  const State state = CurrentState().Get();
  std::lock_guard lock(state->mutex);
  return state->rootPath;
}

std::string BgDownloadFileMgr::GetNewCachingDataPath(const std::string& abName) {
  return GetNewPath(*CurrentState().Get(), abName);
}

// Built anew on each call and never remembered, because the caching list's hash for a bundle can
// change during the run. Without an entry the path lies in the all-zero folder.
std::string BgDownloadFileMgr::GetCurNewCachingDataPath(const std::string& abName) {
  const auto catalog = BundleCatalog::Get();
  const std::string hash = GetHash(catalog ? catalog->GetCachingList() : nullptr, abName);
  return MakeDataPath(*CurrentState().Get(), abName, hash);
}

std::string BgDownloadFileMgr::GetDataPathOfHash(const std::string& abName, std::string_view hash) {
  return MakeDataPath(*CurrentState().Get(), abName, hash);
}

void BgDownloadFileMgr::SetNewCachingPath(const std::string& abName) {
  GetNewCachingDataPath(abName);
}

// Keeps the list instead of walking through it; GetNewPath looks a name up when it is first asked
// for. A second list is ignored, and paths already in the map go before the first one.
void BgDownloadFileMgr::SetNewCachingPaths(const scenix::SharedRef<BundleList>& list) {
  const State state = CurrentState().Get();
  std::lock_guard lock(state->mutex);
  if (!state->firstList) state->firstList = list;
}

// Admitting hex digits alone keeps separators and dots out of the path, and lowering them gives
// two spellings of a hash one folder.
std::string BgDownloadFileMgr::GetHashFolder(std::string_view hash) {
  const bool isHash = hash.size() == kHashEmpty.size() &&
                      hash.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
  return isHash ? scenix::ToLower(hash) : std::string(kHashEmpty);
}

void BgDownloadFileMgr::CheckSum() {
  const State state = CurrentState().Get();
  const auto pass = MakePass(state);
  pass->saveWhileRunning = true;
  pass->stop = Begin(state->checkSum, &StopCheckSumThread);
  // Has to follow Begin, which replaced the source: the copy made here then belongs to the same
  // stop state as the pass's token.
  RunPass(state->checkSum, [pass] { ThreadCheckSum(pass); });
}

void BgDownloadFileMgr::ThreadCheckSum(const scenix::SharedRef<ChecksumPass>& pass) {
  const auto catalog = BundleCatalog::Get();
  const auto remote = catalog ? catalog->GetRemoteList() : nullptr;
  // After a pass that returned true, this thread stays to save the list until it is stopped.
  if (pass->Run(remote ? remote->GetListKeys() : std::vector<std::string>()))
    SaveWhenDirty(pass->stop);
}

void BgDownloadFileMgr::StopCheckSumThread() {
  CurrentState().Get()->checkSum.request_stop();
}

void BgDownloadFileMgr::PreABCheckSum(const std::string& names) {
  const State state = CurrentState().Get();
  // With nothing to check, the result is there at once and no thread is started.
  if (names.empty()) {
    state->preABChecked = true;
    return;
  }
  const auto pass = MakePass(state);
  pass->prefix = ".PreABCheck";
  // Sets the flag in the state the pass began with, so a late pass can't report a check of the
  // next start as done. The flag stays true until the state is replaced.
  pass->onFailure = pass->onEnd = [state] { state->preABChecked = true; };
  pass->stop = Begin(state->preCheck, &StopPreCheckThread);
  RunPass(state->preCheck, [pass, names] { ThreadPreABCheckSum(pass, names); });
}

void BgDownloadFileMgr::ThreadPreABCheckSum(const scenix::SharedRef<ChecksumPass>& pass,
                                            const std::string& names) {
  // "a||b" gives a and b. Separators alone leave no names: the pass isn't run and the flag stays
  // as it was, unlike with an empty text.
  std::vector<std::string> list = scenix::Split(names, '|');
  std::erase(list, "");
  if (!list.empty() && pass->Run(list)) pass->onEnd();
}

void BgDownloadFileMgr::StopPreCheckThread() {
  CurrentState().Get()->preCheck.request_stop();
}

bool BgDownloadFileMgr::GetPreABChecked() {
  return CurrentState().Get()->preABChecked;
}

void BgDownloadFileMgr::CheckSaveCacheFileTxt(const scenix::SharedRef<BundleList>& list) {
  const State state = CurrentState().Get();
  std::atomic<uint64_t>& lastT = state->lastT;
  const uint64_t now = scenix::Time::SteadyMilliseconds();
  uint64_t last = lastT;
  // After a look at 1000 ms, a call at 3000 ms returns here and one at 3001 ms goes on.
  if (last != 0 && now - last <= 2000) return;
  // Of several threads that get this far with the same last time, one wins the exchange and the
  // others leave. The time counts as used even if nothing needs saving.
  if (!lastT.compare_exchange_strong(last, now)) return;
  const auto catalog = BundleCatalog::Get();
  if (catalog && list && list->IsDirty()) catalog->UpdateCachingFileTxt();
}

void BgDownloadFileMgr::DisposeBgDownloadFile() {
  // Both stops work on the current state, so they must come before the new one is set. They don't
  // wait for the threads.
  StopCheckSumThread();
  StopPreCheckThread();
  CurrentState().Set(std::make_shared<CacheState>());
}

void BgDownloadFileMgr::SaveInfo(const std::string& path, const std::string& text) {
  const std::string root = scenix::Device::PersistentDataPath() + "/";
  // Dots are resolved before the comparison, so "<data>/a/../../x" is refused. The slash at the
  // end of the root keeps a neighbour such as "<data>2/x" from passing as a file of the folder.
  const std::string normal = std::filesystem::path(path).lexically_normal().string();
  if (!normal.starts_with(root)) {
    throw scenix::Error("can't write " + path + ": not in the data folder");
  }
  scenix::WriteFileAtomic(normal, text + "\n");
}

namespace {

const auto kBgDownloadFileMgr = scenix::Register<BgDownloadFileMgr>()
                                    .Method<&BgDownloadFileMgr::InitCachingFileMgr>()
                                    .Property<&BgDownloadFileMgr::GetRootPath>("rootPath")
                                    .Method<&BgDownloadFileMgr::GetNewCachingDataPath>()
                                    .Method<&BgDownloadFileMgr::GetCurNewCachingDataPath>()
                                    .Method<&BgDownloadFileMgr::SetNewCachingPath>()
                                    .Method<&BgDownloadFileMgr::CheckSum>()
                                    .Method<&BgDownloadFileMgr::StopCheckSumThread>()
                                    .Method<&BgDownloadFileMgr::PreABCheckSum>()
                                    .Property<&BgDownloadFileMgr::GetPreABChecked>("preABChecked")
                                    .Method<&BgDownloadFileMgr::CheckSaveCacheFileTxt>()
                                    .Method<&BgDownloadFileMgr::DisposeBgDownloadFile>()
                                    .Method<&BgDownloadFileMgr::SaveInfo>();
const auto kChecksumPass = scenix::Register<ChecksumPass>();

}  // namespace

// As a static member its initializer may name the private thread bodies, which the registrations
// above could not.
const bool BgDownloadFileMgr::kSteps = scenix::Extend<BgDownloadFileMgr>()
                                           .Step<&BgDownloadFileMgr::ThreadCheckSum>()
                                           .Step<&BgDownloadFileMgr::ThreadPreABCheckSum>();

}  // namespace Druv::Base
