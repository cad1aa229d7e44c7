// The frame step: advances the bundles that are on their way.

#include <algorithm>
#include <cstdint>
#include <exception>
#include <optional>
#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/fs_mgr.h"
#include "core/config/config.h"
#include "core/crypto/crc32.h"
#include "core/logging/log_debug.h"
#include "core/logging/log_help_base.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"

namespace Druv::Base {

using global::LogHelpBase;
using scenix::Log;
using Wait = LoadedAssetBundle::Wait;

// UPDATE_NUM is read again before every pass, so a script that changes it during a step changes
// how many follow. Zero or less means no step at all.
void AssetBundleManager::Update() {
  constexpr int32_t kMostPasses = 10'000;  // whatever scripts ask for, the frame must end
  for (int32_t i = 0; i < UPDATE_NUM && i < kMostPasses; ++i) _Update();
}

// Loads are advanced first, so the checks after them already see what finished in this same step.
void AssetBundleManager::_Update() {
  CheckBundleToLoad();
  CheckBundleToCallBack();
  CheckListToCallBack();
  CheckRemoveBundle();
  CheckFakeBundle();
  SaveDirtyList();
  if (secret.Check()) {
    secret.Reset();
    DumpState();
  }
}

void AssetBundleManager::CheckBundleToLoad() {
  // The retry clock must be set before the records advance, as EndPause asks it whether a pause is
  // over.
  retries.Update(scenix::Time::SinceStartup());
  // A copy: what a step tells the scripts may make them ask for more, or end everything.
  std::vector<Record> records;
  records.reserve(m_BundleToLoading.Size());
  // The copies are shared pointers, so a record that gets removed by an earlier one's step still
  // lives when its own turn comes.
  for (const auto& [key, record] : m_BundleToLoading | std::views::reverse) {
    records.push_back(record);
  }
  for (const Record& record : records) Advance(record);
  // Finished records are announced only after every record has had its step; until then Finish
  // merely collects them in m_BundleToRemove.
  FinishRecords();
  AdvanceLevels();
}

void AssetBundleManager::BundleToLoadingAdd(const Record& record) {
  record.Require();
  // The key is the record's address and not its name, so lookups need the very same record object.
  m_BundleToLoading.Set(record.get(), record);
}

void AssetBundleManager::BundleToLoadingRemove(const Record& record) {
  m_BundleToLoading.Erase(record.get());
}

// Takes a record at most one stage further per pass: a fetch that ends here gets its bundle
// request now, but the answer to that is looked at in a later pass at the earliest.
void AssetBundleManager::Advance(const Record& record) {
  switch (record->GetWait()) {
    case Wait::Nothing:
      return Settle(record);
    case Wait::Fetch:
      return TakeFetch(record);
    case Wait::Worker:
      return TakeWorkerRead(record);
    case Wait::Creation:
      return TakeBundle(record);
    case Wait::Pause:
      return EndPause(record);
    case Wait::NewRequest:
      // It leaves the queue without passing through Finish, so FinishRecords neither announces it
      // nor clears its state.
      return BundleToLoadingRemove(record);
    case Wait::Download:  // ends with one of the downloader's events
    case Wait::ScriptRequest:
      return;
  }
}

// When it ends without its bundle and somebody wants that, the check of idle records comes back to
// it.
void AssetBundleManager::Settle(const Record& record) {
  // Finish takes both a bundle that arrived and a load that ended before any bundle request was
  // made. What goes on below had a request that gave no bundle.
  if (record->IsMem() || !record->m_AssetBundleRequest) return Finish(record);
  if (record->m_cWWW)
    Log::Error("cWWW is done,but assetBundle is null :" + record->m_cWWW->GetUrl());
  Log::Error("m_AssetBundle create null:" + record->GetName());
  // The failed request has to go, since LoadFromMemoryAsync and LoadFromFileAsync hand back
  // whatever they find under this name instead of starting anew.
  abBundleDic.erase(record->GetName());
  record->ClearLoadState();
  if (record->m_ReferencedCount > 0) ReWWW(record, "ab_init_failed", "");
}

void AssetBundleManager::Finish(const Record& record) {
  // Queued before it leaves m_BundleToLoading; FinishRecords tells the waiting callers later in
  // the same step.
  m_BundleToRemove.push_back(record);
  BundleToLoadingRemove(record);
}

// Handles a download that has ended. Content that doesn't match the remote list is treated like a
// failed transfer. A good file goes to the worker if the record has a protected read in m_WWW,
// else straight to the engine.
void AssetBundleManager::TakeFetch(const Record& record) {
  // This copy keeps the fetch alive after m_cWWW is cleared further down, where its body is still
  // needed.
  const auto fetch = record->m_cWWW;
  if (!fetch->IsDone()) return;
  const std::string& name = record->GetName();
  std::optional<std::string> error = fetch->GetError();
  if (!error && !IsAsListed(name, fetch->GetBody())) error = "content differs from the list";
  // Only content that passed the check against the list counts as an arrival.
  if (!error) retries.NoteArrival(scenix::Time::SinceStartup());
  NoteRefusal(*record, fetch->GetStatus());
  if (error && record->m_WWW) {
    // Only the first try logs its error; later tries would repeat the same line.
    if (!record->isRetry) {
      LogHelpBase::LogError("CheckSaveFile fail url:" + fetch->GetUrl() +
                            ",assetBundleName:" + name + " error:" + *error);
    }
    record->WaitForNextTry({0, *error});
  } else if (error) {
    if (!record->isRetry) Log::Error("Downloading " + fetch->GetUrl() + *error);
    // A plain bundle's pause is given the present time plus DELAY_RECALL_TIME, whereas the
    // protected one above is given 0. The progress in the text shows how far the transfer got.
    record->WaitForNextTry({scenix::Time::SinceStartup() + DELAY_RECALL_TIME,
                            *error + scenix::ToText(fetch->GetProgress())});
  } else if (const auto read = record->m_WWW) {
    // From here the record goes on through m_WWW: the worker gets the bytes, and TakeWorkerRead
    // picks up its result in a later pass.
    record->m_cWWW = nullptr;
    CheckSaveFile(read->assetBundlePath, fetch->GetBody(), name);  // as it came, still protected
    read->SetBytes(fetch->GetBody());
    m_EncryptResourceWorker->RequestLoad(read);
  } else {
    // m_cWWW stays set, because TakeBundle writes its body to disk once the engine has made a
    // bundle of it.
    record->m_AssetBundleRequest =
        LoadFromMemoryAsync(record, fetch->GetBody(), RemoteEngineCrc(name));
  }
}

// Whether a downloaded file is the one that the remote list speaks of.
bool AssetBundleManager::IsAsListed(const std::string& name, const scenix::Bytes& content) {
  const List remote = HashLists::GetHashRemote();
  // Without a remote list nothing can be confirmed, so the content is refused.
  if (!remote) return false;
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  const int32_t size = remote->GetSize(stored);
  // A listed size below 1 means there is none to compare, and the checksum alone decides. With a
  // listed size of 500, a body of 499 bytes is refused before its checksum is computed.
  return (size < 1 || std::ssize(content) == size) &&
         static_cast<int64_t>(Common::Crc32(content)) == remote->GetCheckSum(stored);
}

// Picks up what the worker made of a protected file. An error finishes the record here without a
// new try; FinishRecords then sees that it has no bundle and only clears it.
void AssetBundleManager::TakeWorkerRead(const Record& record) {
  const auto read = record->m_WWW;
  const std::string& name = record->GetName();
  if (const auto error = read->GetError()) {
    m_DownloadingErrors[read->assetBundlePath] = *error;
    Log::Error("Downloading " + name + *error);
    Analytics::TrackEvent("asset_load_error", {{"asset_name", name}, {"error_msg", *error}});
    return Finish(record);
  }
  // Until both hold the record stays queued and is asked again in the next pass.
  if (!read->IsDone() || !read->HasBytes()) return;
  scenix::Bytes content = read->TakeBytes();
  const uint32_t crc = RemoteEngineCrc(name);
  const std::string& cachePath = read->assetBundleCachePath;
  // With this setting, an unprotected file that has a copy at its cache path is opened from there,
  // and the bytes read are dropped. The caching list first takes over the remote entry, so that it
  // describes the copy.
  if (Config::IsTrue("p_copy_streamingasset_out") && !read->isEncry && !cachePath.empty()) {
    const List remote = HashLists::GetHashRemote();
    const List caching = HashLists::GetHashCaching();
    if (remote && caching) caching->Update(name, remote->Get(name));
    record->m_AssetBundleRequest = LoadFromFileAsync(record, cachePath, crc, 0);
  } else {
    record->m_AssetBundleRequest = LoadFromMemoryAsync(record, std::move(content), crc);
  }
}

void AssetBundleManager::TakeBundle(const Record& record) {
  // Waits for the engine to finish the bundle, then either finishes the record or leaves it to
  // Settle.
  if (!record->m_AssetBundleRequest->IsDone()) return;
  record->m_AssetBundle = record->m_AssetBundleRequest->GetBundle();
  // Without a bundle the record stays as it is; Settle logs the failure and starts over if
  // somebody still holds a reference.
  if (!record->IsMem()) return;
  const auto fetch = record->m_cWWW;
  if (fetch || record->m_WWW) Finish(record);  // one out of a file: in the next step
  // Only plain downloads still have a fetch here, since TakeFetch saved the protected ones and
  // cleared m_cWWW. Saving waits until now so that only files the engine could open are kept.
  if (fetch && HashLists::hashPersistent) {
    CheckSaveFile(HashLists::hashPersistent->pathFunc(record->GetName()), fetch->GetBody(),
                  record->GetName());
  }
}

void AssetBundleManager::EndPause(const Record& record) {
  if (record->m_ReferencedCount < 1) return record->ClearLoadState();  // nobody wants it any more
  // Empty while the pause still runs; the record then stays queued and asks again in the next
  // pass.
  const auto pause = record->TakePauseIfOver(retries);
  if (!pause) return;
  if (pause->round)
    FetchAgain(record, pause->reason);
  else
    ReWWW(record, pause->reason, "");
}

void AssetBundleManager::FinishRecords() {
  // The list is emptied before anybody is told, so records that finish while scripts run their
  // callbacks go into a fresh list for the next step.
  for (const Record& record : std::exchange(m_BundleToRemove, {})) {
    if (record->IsMem()) {
      const std::string& name = record->GetName();
      record->refusals = 0;
      if (const auto owners = m_DependencyToOwnerDic.find(name);
          owners != m_DependencyToOwnerDic.end()) {
        // Walks a copy of the owners, because the checks it triggers may start new loads, and
        // LoadDependencies appends to this same list.
        for (const std::string& owner : Names(owners->second)) {
          const auto loaded = m_abDependenciesStateDic.find(owner);
          // Owners without an entry are passed over; LoadDependencies creates the entry and enters
          // whatever is already in memory at that time.
          if (loaded != m_abDependenciesStateDic.end()) loaded->second.Add(name, true);
          const Record other = GetLoadState(owner);
          // Say A needs B and B arrives. If A is still being loaded, nothing is checked now. If A
          // is no longer in the queue, B may have been the last missing piece, so A is checked at
          // once.
          const bool comesToo = other && m_BundleToLoading.Contains(other.get());
          if (!comesToo) TriggerCheckLoaded(owner);  // else its own arrival does it
        }
      }
      // Comes after the owners' entries were updated, and also for a bundle that nobody depends
      // on.
      TriggerCheckLoaded(name);
    }
    // A script that heard of the failure may have asked for it again.
    if (!m_BundleToLoading.Contains(record.get())) record->ClearLoadState();
  }
}

void AssetBundleManager::AdvanceLevels() {
  // Goes by index, since an operation's update may start another level and grow the vector, which
  // would break iterators. After an erase the index stays: if the second of three ends, the third
  // moves into its place and is next.
  for (size_t i = 0; i < m_InProgressOperations.size();) {
    const auto operation = m_InProgressOperations[i];
    if (operation->Update()) {
      ++i;
    } else {
      m_InProgressOperations.erase(m_InProgressOperations.begin() + static_cast<std::ptrdiff_t>(i));
    }
  }
}

void AssetBundleManager::CheckSaveFile(const std::string& path, const scenix::Bytes& bytes,
                                       const std::string& name) {
  // A failed save costs only the copy on disk. The bundle in memory is used all the same, so the
  // error is logged and goes no further.
  try {
    scenix::MakeRoomForFile(path);
    HashLists::SaveFile(path, bytes, name);
    // A bundle whose list is already the persistent one needs no new local entry.
    if (HashLists::GetHashCheck(name) != HashLists::hashPersistent) HashLists::SaveLocalHash(name);
  } catch (const std::exception& error) {
    Log::Error("can't keep the downloaded bundle {0}: {1}", name, error.what());
  }
}

void AssetBundleManager::SaveDirtyList() {
  const double now = scenix::Time::SinceStartup();
  // Writes only when there are unsaved changes and no earlier failure holds it back.
  if (!HashLists::hashLocal || !HashLists::hashLocal->IsDirty() || now < nextSave) return;
  try {
    HashLists::UpdateFileTxt();
  } catch (const std::exception& error) {
    // After a failure at 50 seconds the next try comes at 60 at the earliest, while the list stays
    // in memory.
    nextSave = now + 10;  // a full disk isn't asked every frame
    Log::Error("can't save the list of saved bundles: {0}", error.what());
  }
}

// Starts a lost bundle's load again. A record that is already queued is left alone, and the old
// request is dropped first so that the reload doesn't get it back.
void AssetBundleManager::RecallMissed(const Record& record) {
  if (m_BundleToLoading.Contains(record.get()) || record->GetName().empty()) return;
  abBundleDic.erase(record->GetName());
  ReWWW(record, "MissOperate", "");
}

void AssetBundleManager::CheckFakeBundle() {
  // There are two ways to look for lost bundles: a few names in every step when this is set, or
  // all loaded records at once every CHECK_FAKE_AB_SEC.
  if (Config::IsTrue("p_CheckFakeBundle")) {
    try {
      CheckFakeBundleBatch(m_batchSize);
    } catch (const std::exception& error) {
      LogDebug::LogError(scenix::Format("CheckFakeBundleNew Error:{0}", error.what()),
                         "AssetBundleManager");
    }
    return;
  }
  const double now = scenix::Time::SinceStartup();
  if (now - lastCheckFakeTime < CHECK_FAKE_AB_SEC) return;
  lastCheckFakeTime = now;
  std::vector<Record> records;
  // The records are gathered before any is recalled, so a reload may change m_LoadedAssetBundles
  // without upsetting the loop.
  for (const auto& [name, record] : m_LoadedAssetBundles) records.push_back(record);
  std::erase_if(records, [](const Record& record) { return !record->MissOperate(); });
  for (const Record& record : records) RecallMissed(record);
}

// Checks the next batchSize names of the remote list and keeps its place in m_checkIndex. With 10
// names and a batch of 4 it covers 0 to 3, then 4 to 7, then 8 and 9; index 10 ends that step and
// the next starts at 0.
void AssetBundleManager::CheckFakeBundleBatch(int32_t batchSize) {
  const List remote = HashLists::GetHashRemote();
  // The names are copied and sorted only while m_remoteList is empty, so the index keeps its
  // meaning from step to step.
  if (m_remoteList.empty() && remote) {
    m_remoteList = remote->GetListKeys();
    std::sort(m_remoteList.begin(), m_remoteList.end());
    m_checkIndex = 0;
  }
  const auto size = static_cast<int32_t>(m_remoteList.size());
  const int32_t batch = std::min(size, batchSize);
  for (int32_t i = 0; i < batch; ++i) {
    const int32_t index = m_checkIndex + i;
    if (index >= size) {
      m_checkIndex = 0;
      return;
    }
    std::string name = m_remoteList[static_cast<size_t>(index)];
    // The list has protected bundles by their stored name, the records by their own:
    // "ui_luascript.zip" is looked up as "ui_luascript", unless a record bears the full name.
    if (name.ends_with(".zip") && !GetLoadState(name))
      name.erase(name.rfind('.'));  // a protected one
    const Record record = GetLoadState(name);
    if (record && record->MissOperate()) RecallMissed(record);
  }
  m_checkIndex += batch;
}

bool AssetBundleManager::IsFrameFlowContinue() {
  // True tells the caller to go on with its work in this frame. That is the answer at once if the
  // limit is off or the caller has been put off frameWaitMax times: with 3, three refusals are
  // followed by a yes.
  if (!isFramimgProcessingAvailable || frameWaitCount >= frameWaitMax) return true;
  if (scenix::Time::SinceStartup() - scenix::Time::UnscaledNow() < perFrameTime) {
    frameWaitCount = 0;
    return true;
  }
  ++frameWaitCount;
  return false;
}

void AssetBundleManager::DumpState() {
  const auto describe = [](const char* pattern, const std::string& name, const Record& record) {
    // Callbacks may wait for a bundle that has no record, so the columns are left blank then.
    Log::Info(pattern, name, record ? scenix::ToText(record->IsResValid()) : "",
              record ? scenix::ToText(record->m_ReferencedCount) : "",
              record ? scenix::ToText(record->IsIdle()) : "");
  };
  Log::Info("******************m_BundleToLoading{0}", m_BundleToLoading.Size());
  for (const auto& [key, record] : m_BundleToLoading | std::views::reverse) {
    describe("Loading-{0},IsResValid:{1},:rc:{2},IsIdle:{3}", record->GetName(), record);
  }
  Log::Info("******************m_BundleToCallback{0}", m_BundleToCallback.Size());
  for (const auto& [name, awaited] : m_BundleToCallback) {
    describe("Callback-{0},IsResValid:{1},:rc:{2},IsIdle:{3}", name, GetLoadState(name));
  }
  for (const auto& [name, requests] : m_abCallbackDic) {
    if (!requests.empty()) Log::Info("m_abCallbackDic:{0} cbs:{1}", name, requests.size());
  }
  FSMgr::Instance()->Print();
  Log::Info("{0}", DescribeHeldBundles());
  Log::Info("GetAvailMemory:{0} -- {1}", GetAvailMemory(), GetToUnLoadAbCount());
  Log::Info("***** dump done ******");
}

// One line per bundle that somebody holds. If it is valid, its dependencies that aren't valid
// follow: with B valid and C without a record, only C is named, and in red because nobody holds
// it.
std::string AssetBundleManager::DescribeHeldBundles() {
  std::string text;
  for (const auto& [name, record] : scenix::Walk(m_LoadedAssetBundles)) {
    if (record->m_ReferencedCount == 0) continue;
    text += scenix::Format("la:-{0},rc:{1},IsResValid:{2}", name, record->m_ReferencedCount,
                           record->IsResValid());
    const auto known = m_Dependencies.find(name);
    if (record->IsResValid() && known != m_Dependencies.end()) {
      for (const std::string& dependency : Names(known->second)) {
        const Record other = GetLoadState(dependency);
        if (other && other->IsResValid()) continue;
        const std::string line =
            scenix::Format("--{0},rc:{1},IsResValid:{2}", dependency,
                           other ? scenix::ToText(other->m_ReferencedCount) : "",
                           other ? scenix::ToText(other->IsResValid()) : "");
        const bool isUnheld = !other || other->m_ReferencedCount < 1;
        text += isUnheld ? "<color=#ff0000>" + line + "</color>" : line;
      }
    }
    text += '\n';
  }
  return text;
}

}  // namespace Druv::Base
