// The frame step: advances the bundles that are on their way.

#include <algorithm>
#include <cstdint>
#include <exception>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/download/fs_mgr.h"
#include "core/config/config.h"
#include "core/crypto/crc32.h"
#include "core/logging/log_debug.h"
#include "core/logging/log_help_base.h"
#include "engine/base/log.h"
#include "engine/frame/time.h"

namespace Druv::Base {

using global::LogHelpBase;
using scenix::Log;

void AssetBundleManager::Update() {
  for (int32_t i = 0; i < UPDATE_NUM; ++i) _Update();
}

void AssetBundleManager::_Update() {
  CheckRetries();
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
  for (auto node = m_BundleToLoading.begin(); node != m_BundleToLoading.end();) {
    const Record record = *node;
    // A retry puts the record back at the front, which this walk has passed.
    node = AdvanceRecord(record) == Node::Remove ? m_BundleToLoading.erase(node) : std::next(node);
  }
  FinishRecords();
  AdvanceLevels();
}

AssetBundleManager::Node AssetBundleManager::AdvanceRecord(const Record& record) {
  if (record->IsIdle()) {
    record->ClearLoadState();
    return record->retryAt == 0 ? Node::Remove : Node::Keep;
  }
  if (record->IsMem()) {
    m_BundleToRemove.push_back(record);
    return Node::Remove;
  }
  if (const auto error = record->m_WWW ? record->m_WWW->GetError() : std::nullopt) {
    m_DownloadingErrors[record->m_WWW->assetBundlePath] = *error;
    Log::Error("Downloading " + record->GetName() + *error);
    TrackEvent("asset_load_error", {{"asset_name", record->GetName()}, {"error_msg", *error}});
    m_BundleToRemove.push_back(record);
    return Node::Remove;
  }
  if (record->m_cWWW && record->m_cWWW->IsDone()) {
    const bool goesOn = record->m_WWW ? TakeProtectedFetch(record) : TakePlainFetch(record);
    if (!goesOn) return Node::Keep;
  }
  if (record->m_WWW && record->m_WWW->IsDone()) {
    AdvanceWorkerRead(record);
    return Node::Keep;
  }
  if (record->m_AssetBundleRequest && record->m_AssetBundleRequest->IsDone()) {
    record->m_AssetBundle = record->m_AssetBundleRequest->GetBundle();
    if (!record->m_AssetBundle) {
      abBundleDic.erase(record->GetName());
      record->m_AssetBundleRequest = nullptr;
      Log::Error("m_AssetBundle create null:" + record->GetName());
      ReWWW(record, "ab_init_failed", "");
    }
  }
  return Node::Keep;
}

// These two take what was downloaded. False when the record is done with for this step.
bool AssetBundleManager::TakePlainFetch(const Record& record) {
  const auto fetch = record->m_cWWW;
  const std::string& name = record->GetName();
  if (fetch->GetResult() != scenix::WebResult::Success) {
    WaitForRefetch(record, fetch->GetError().value_or(""));
    return false;
  }
  if (!record->m_AssetBundleRequest) {
    record->m_AssetBundleRequest =
        LoadFromMemoryAsync(record, fetch->GetBody(), RemoteEngineCrc(name));
    return false;
  }
  if (!record->m_AssetBundleRequest->IsDone()) return false;
  record->m_AssetBundle = record->m_AssetBundleRequest->GetBundle();
  if (record->m_AssetBundle) {
    m_BundleToRemove.push_back(record);
    CheckSaveFile(hashPersistent->pathFunc(name), fetch->GetBody(), name);
  } else {
    Log::Error("cWWW is done,but assetBundle is null :" + fetch->GetUrl());
  }
  record->m_cWWW = nullptr;
  return true;
}

bool AssetBundleManager::TakeProtectedFetch(const Record& record) {
  const auto fetch = std::exchange(record->m_cWWW, nullptr);
  const std::string error = fetch->GetError().value_or("");
  const bool isGood = fetch->GetResult() == scenix::WebResult::Success;
  if (isGood && IsAsListed(record->GetName(), fetch->GetBody())) {
    // Saved as it came, still protected.
    CheckSaveFile(record->m_WWW->assetBundlePath, fetch->GetBody(), record->GetName());
    record->m_WWW->SetBytes(fetch->GetBody());
    m_EncryptResourceWorker->RequestLoad(record->m_WWW);
    return true;
  }
  LogHelpBase::LogError("CheckSaveFile fail url:" + fetch->GetUrl() +
                        ",assetBundleName:" + record->GetName() + " error:" + error);
  NoteRefusal(*record, fetch->GetStatus());
  record->m_WWW = nullptr;
  ReWWW(record, error.empty() ? "content differs from the list" : error, "");
  return false;
}

void AssetBundleManager::WaitForRefetch(const Record& record, const std::string& error) {
  const double now = scenix::Time::SinceStartup();
  if (record->refetchAt == 0) {
    record->refetchAt = now + DELAY_RECALL_TIME;
    NoteRefusal(*record, record->m_cWWW->GetStatus());
    Log::Error("Downloading " + record->m_cWWW->GetUrl() + error);
  } else if (now >= record->refetchAt) {
    ReWWW(record, error + scenix::ToText(record->m_cWWW->GetProgress()), "");
  }
}

// Whether a downloaded file is the one that the remote list speaks of.
bool AssetBundleManager::IsAsListed(const std::string& name, const scenix::Bytes& content) {
  const List remote = GetHashRemote();
  if (!remote) return false;
  const std::string stored = GetEncryAssetBundleName(name);
  return static_cast<int64_t>(content.size()) == remote->GetSize(stored) &&
         static_cast<int64_t>(Common::Crc32(content)) == remote->GetCheckSum(stored);
}

void AssetBundleManager::AdvanceWorkerRead(const Record& record) {
  const std::string& name = record->GetName();
  if (!record->m_AssetBundleRequest) {
    if (!record->m_WWW->HasBytes()) return;
    const uint32_t crc = RemoteEngineCrc(name);
    const std::string& cachePath = record->m_WWW->assetBundleCachePath;
    if (Config::IsTrue("p_copy_streamingasset_out") && !record->m_WWW->isEncry &&
        !cachePath.empty()) {
      const List remote = GetHashRemote();
      const List caching = GetHashCaching();
      if (remote && caching) caching->Update(name, remote->Get(name));
      record->m_AssetBundleRequest = LoadFromFileAsync(record, cachePath, crc, 0);
      record->m_WWW->TakeBytes();
    } else {
      record->m_AssetBundleRequest = LoadFromMemoryAsync(record, record->m_WWW->TakeBytes(), crc);
    }
  }
  if (record->m_AssetBundleRequest->IsDone()) {
    record->m_AssetBundle = record->m_AssetBundleRequest->GetBundle();
    if (!record->m_AssetBundle) abBundleDic.erase(name);
    m_BundleToRemove.push_back(record);
  }
}

void AssetBundleManager::FinishRecords() {
  for (const Record& record : std::exchange(m_BundleToRemove, {})) {
    if (record->IsMem()) {
      const std::string& name = record->GetName();
      record->refusals = 0;
      if (const auto owners = m_DependencyToOwnerDic.find(name);
          owners != m_DependencyToOwnerDic.end()) {
        for (const std::string& owner : owners->second) {
          const auto loaded = m_abDependenciesStateDic.find(owner);
          if (loaded != m_abDependenciesStateDic.end()) loaded->second.Add(name, true);
          TriggerCheckLoaded(owner);
        }
      }
      TriggerCheckLoaded(name);
    }
    record->ClearLoadState();
  }
}

void AssetBundleManager::AdvanceLevels() {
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
  try {
    SaveFile(path, bytes, name);
    if (GetHashCheck(name) != hashPersistent) SaveLocalHash(name);
  } catch (const std::exception& error) {
    Log::Error("can't keep the downloaded bundle {0}: {1}", name, error.what());
  }
}

void AssetBundleManager::SaveDirtyList() {
  const double now = scenix::Time::SinceStartup();
  if (!hashLocal || !hashLocal->IsDirty() || now < nextSave) return;
  try {
    UpdateFileTxt();
  } catch (const std::exception& error) {
    nextSave = now + 10;  // a full disk isn't asked every frame
    Log::Error("can't save the list of saved bundles: {0}", error.what());
  }
}

void AssetBundleManager::RecallMissed(const Record& record) {
  const bool isPolled = std::find(m_BundleToLoading.begin(), m_BundleToLoading.end(), record) !=
                        m_BundleToLoading.end();
  if (isPolled || record->GetName().empty()) return;
  abBundleDic.erase(record->GetName());
  ReWWW(record, "MissOperate", "");
}

void AssetBundleManager::CheckFakeBundle() {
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
  std::vector<Record> missed;
  for (const auto& [name, record] : m_LoadedAssetBundles) {
    if (record->MissOperate()) missed.push_back(record);
  }
  for (const Record& record : missed) RecallMissed(record);
}

void AssetBundleManager::CheckFakeBundleBatch(int32_t batchSize) {
  const List remote = GetHashRemote();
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
    const Record record = GetLoadState(m_remoteList[static_cast<size_t>(index)]);
    if (record && record->MissOperate()) RecallMissed(record);
  }
  m_checkIndex += batch;
}

bool AssetBundleManager::IsFrameFlowContinue() {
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
    Log::Info(pattern, name, record ? scenix::ToText(record->IsResValid()) : "",
              record ? scenix::ToText(record->m_ReferencedCount) : "",
              record ? scenix::ToText(record->IsIdle()) : "");
  };
  Log::Info("******************m_BundleToLoading{0}", m_BundleToLoading.size());
  for (const Record& record : m_BundleToLoading) {
    describe("Loading-{0},IsResValid:{1},:rc:{2},IsIdle:{3}", record->GetName(), record);
  }
  Log::Info("******************m_BundleToCallback{0}", m_BundleToCallback.size());
  for (const std::string& name : m_BundleToCallback) {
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

std::string AssetBundleManager::DescribeHeldBundles() {
  std::string text;
  for (const auto& [name, record] : m_LoadedAssetBundles) {
    if (record->m_ReferencedCount == 0) continue;
    text += scenix::Format("la:-{0},rc:{1},IsResValid:{2}", name, record->m_ReferencedCount,
                           record->IsResValid());
    const auto known = m_Dependencies.find(name);
    if (record->IsResValid() && known != m_Dependencies.end()) {
      for (const std::string& dependency : known->second) {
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
