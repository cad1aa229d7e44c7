// Turning complete bundles into assets, and handing them to whoever asked.

#include <exception>
#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/track_events.h"
#include "core/logging/trace_log.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Value;

// Enters the name with no operation to wait for, which CheckBundleToCallBack takes as due, so the
// bundle is looked at in its next pass. An operation noted earlier for the name is no longer
// waited for.
void AssetBundleManager::TriggerCheckLoaded(const std::string& name) {
  m_BundleToCallback.Set(name, {});
}

// One pass over the awaited bundles: failures are answered first, then the names that are due are
// collected, and FindAnswer decides for each whether to answer, wait or drop the entry.
void AssetBundleManager::CheckBundleToCallBack() {
  AnswerGivenUp();
  Names names;  // a copy, as an answer may ask for more
  for (const auto& [name, awaited] : m_BundleToCallback | std::views::reverse) {
    const auto operation = awaited.lock();
    // The reference is weak. One that is empty or whose operation is gone counts as due, so the
    // name cannot wait for something that no longer exists.
    if (!operation || operation->IsDone()) names.push_back(name);
  }
  for (const std::string& name : names) {
    if (!IsActiveAndEnabled()) return;  // an answer has restarted the game
    Value asset;
    const Stage stage = FindAnswer(name, asset);
    if (stage == Stage::Waiting) {
      // Waits for the request that FindAnswer may just have begun. Without a record the entry
      // stays as it was, and the name is due again in the next pass.
      const Record record = GetLoadState(name);
      if (record) m_BundleToCallback.Set(name, record->m_LoadAssetRequest);
      continue;
    }
    m_BundleToCallback.Erase(name);  // first: an answer may ask for the same bundle again
    // Over removes the entry alone. The requests stay in m_abCallbackDic until the name is entered
    // again.
    if (stage == Stage::Ready) Answer(name, asset);
  }
}

// What all requests of a bundle get: it is loaded the way that the first one asks for.
AssetBundleManager::Stage AssetBundleManager::FindAnswer(const std::string& name, Value& asset) {
  // Answer leaves an empty list behind, so an entry without requests means the same as no entry.
  const auto requests = m_abCallbackDic.find(name);
  if (requests == m_abCallbackDic.end() || requests->second.empty()) return Stage::Over;
  const LoadConfig first = requests->second.front();
  if (first.loadType == LoadConfig::LEVEL) return Stage::Over;

  // An asset kept from an earlier load answers at once, provided that it suits what the first
  // request wants.
  asset = GetAssets(name);
  if (first.IsServedBy(asset)) return Stage::Ready;

  const auto dependencies = m_Dependencies.find(name);
  const auto loaded = m_abDependenciesStateDic.find(name);
  // With three dependencies and an initCount of 2, the bundle is not ready yet.
  if (dependencies != m_Dependencies.end() && loaded != m_abDependenciesStateDic.end() &&
      loaded->second.initCount < static_cast<int>(dependencies->second.size())) {
    return Stage::Over;  // the last one that comes asks again
  }
  const Record record = GetLoadState(name);
  if (!record) return Stage::Waiting;
  if (!record->IsMem() && m_BundleToLoading.Contains(record.get())) {
    return Stage::Over;  // its arrival asks again
  }
  // The kept asset did not suit the first request, so it must not slip out through the returns
  // below.
  asset = {};
  if (record->IsMem() && record->AssetName().empty()) {
    Log::Error("no asset out of {0}: the bundle holds none", name);
    // Ready with an empty asset, so the callers hear of the failure instead of waiting on.
    return Stage::Ready;
  }
  // Loading at once is for SINGLE requests: with loadAbType 1 for all of them, with 2 for the
  // names in loadAbSynSet. The others go through LoadAsset over several passes.
  const bool now = first.loadType == LoadConfig::SINGLE &&
                   (loadAbType == 1 || (loadAbType == 2 && loadAbSynSet.contains(name)));
  if (now) {
    if (!record->IsMem()) return Stage::Waiting;
    asset = first.LoadImmediate(record->m_AssetBundle, record->AssetName());
  } else {
    if (!record->LoadAsset(first)) return Stage::Waiting;
    asset = first.GetAsset(record->m_LoadAssetRequest);
  }
  // An empty result is not kept, so a later request tries to load again, but it is still handed to
  // those who wait now.
  if (asset.IsNone()) {
    Log::Error("{0}trigger loaded error:{1}", scenix::Time::SinceStartup(), name);
  } else {
    GetAssets(name, asset);
  }
  return Stage::Ready;
}

void AssetBundleManager::Answer(const std::string& name, const Value& asset) {
  // The list is emptied before the first call, so a callback that asks for the same bundle adds to
  // a new list and does not disturb this loop.
  const std::vector<LoadConfig> requests = std::exchange(m_abCallbackDic[name], {});
  const Record record = GetLoadState(name);
  if (record && record->m_ReferencedCount <= 0) return;  // nobody waits any more
  for (const LoadConfig& request : requests) {
    // Caught for each request, so that one failing callback does not cost the others their answer.
    try {
      request.Call(asset);
    } catch (const std::exception& error) {
      const std::string printed = TraceLog::PrintError(name + "|" + TraceLog::TextOf(error));
      Analytics::TrackEvent("asset_callback_error", {{"asset_name", name}, {"err", printed}});
    }
  }
}

// Notes the failure without calling anybody. The callbacks run from AnswerGivenUp, outside of the
// code that gave up.
void AssetBundleManager::GiveUp(const std::string& name, const std::string& reason) {
  if (const Record record = GetLoadState(name)) record->WaitForNewRequest();
  m_givenUp.Set(name, reason);
}

void AssetBundleManager::AnswerGivenUp() {
  // The map is taken out first, so a bundle given up during an answer lands in a new map and waits
  // for the next pass.
  for (const auto& [name, reason] : std::exchange(m_givenUp, {})) {
    // A bundle that fails also fails those that depend on it. The names are copied because the
    // callbacks run by Answer may change the dictionary of owners.
    Names waiting = {name};
    if (const auto owners = m_DependencyToOwnerDic.find(name);
        owners != m_DependencyToOwnerDic.end()) {
      waiting.insert(waiting.end(), owners->second.begin(), owners->second.end());
    }
    for (const std::string& asked : waiting) {
      const std::string error = "no asset out of " + asked + ": " + reason + " (" + name + ")";
      for (const auto& operation : scenix::Walk(m_InProgressOperations)) {
        auto* level = dynamic_cast<AssetBundleLoadLevelOperation*>(operation.get());
        if (level != nullptr && level->GetBundleName() == asked) level->Fail(error);
      }
      const auto requests = m_abCallbackDic.find(asked);
      if (requests == m_abCallbackDic.end() || requests->second.empty()) continue;
      Log::Error(error);
      Answer(asked, {});
    }
  }
}

void AssetBundleManager::DropEarlierRun() {
  constexpr const char* kReason = "the start begins again";
  for (const auto& operation : scenix::Walk(m_InProgressOperations)) {
    auto* level = dynamic_cast<AssetBundleLoadLevelOperation*>(operation.get());
    if (level != nullptr) level->Fail(kReason);
  }
  // The requests are set aside so that they outlast the clearing. They have to be back in
  // m_abCallbackDic before AnswerGivenUp, which looks them up there.
  auto waiting = std::exchange(m_abCallbackDic, {});
  ClearMGRCollection();
  scenix::AssetBundle::UnloadAll(false);
  // An answer may ask again, which has to come after all that.
  for (const auto& [name, requests] : waiting) m_givenUp.Set(name, kReason);
  m_abCallbackDic = std::move(waiting);
  AnswerGivenUp();
}

// Works until the list is empty, including answers that callbacks add meanwhile. Each one is taken
// off the list before its call, so a callback that throws is not called again.
void AssetBundleManager::CheckListToCallBack() {
  while (!m_ListToCallback.empty() && IsActiveAndEnabled()) {
    const CallBackConfig answer = std::move(m_ListToCallback.front());
    m_ListToCallback.pop_front();
    try {
      if (answer.callback) answer.callback(answer.obj);
    } catch (const std::exception& error) {
      Log::Exception(error);
    }
  }
}

}  // namespace Druv::Base
