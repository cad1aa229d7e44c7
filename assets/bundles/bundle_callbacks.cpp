// Turning complete bundles into assets, and handing them to whoever asked.

#include <algorithm>
#include <exception>
#include <string>
#include <utility>
#include <vector>

#include "assets/bundles/asset_bundle_manager.h"
#include "core/logging/trace_log.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Value;

void AssetBundleManager::TriggerCheckLoaded(const std::string& name) {
  if (std::find(m_BundleToCallback.begin(), m_BundleToCallback.end(), name) ==
      m_BundleToCallback.end()) {
    m_BundleToCallback.push_back(name);
  }
}

void AssetBundleManager::CheckBundleToCallBack() {
  AnswerGivenUp();
  // An answer may restart the game, which unloads the bundles of all others.
  for (size_t i = m_BundleToCallback.size(); i-- > 0 && IsActiveAndEnabled();) {
    const std::string name = m_BundleToCallback[i];
    Value asset;
    const Stage stage = FindAnswer(name, asset);
    if (stage == Stage::Waiting) continue;
    // It leaves the list first: an answer may ask for the same bundle again, or end everything.
    m_BundleToCallback.erase(m_BundleToCallback.begin() + static_cast<std::ptrdiff_t>(i));
    if (stage == Stage::Ready) Answer(name, asset);
    i = std::min(i, m_BundleToCallback.size());
  }
}

// What all requests of a bundle get: it is loaded the way that the first one asks for.
AssetBundleManager::Stage AssetBundleManager::FindAnswer(const std::string& name, Value& asset) {
  const auto requests = m_abCallbackDic.find(name);
  if (requests == m_abCallbackDic.end() || requests->second.empty()) return Stage::Over;
  const LoadConfig first = requests->second.front();
  if (first.loadType == LoadConfig::LEVEL) return Stage::Over;

  asset = GetAssets(name);
  if (first.IsServedBy(asset)) return Stage::Ready;

  const auto dependencies = m_Dependencies.find(name);
  const auto loaded = m_abDependenciesStateDic.find(name);
  if (dependencies != m_Dependencies.end() && loaded != m_abDependenciesStateDic.end() &&
      loaded->second.initCount < static_cast<int>(dependencies->second.size())) {
    return Stage::Over;  // the last one that comes asks again
  }
  const Record record = GetLoadState(name);
  if (!record) return Stage::Waiting;
  asset = {};
  if (record->IsMem() && record->AssetName().empty()) {
    Log::Error("no asset out of {0}: the bundle holds none", name);
    return Stage::Ready;
  }
  const bool now = first.loadType == LoadConfig::SINGLE &&
                   (loadAbType == 1 || (loadAbType == 2 && loadAbSynSet.contains(name)));
  if (now) {
    if (!record->IsMem()) return Stage::Waiting;
    asset = first.LoadImmediate(record->m_AssetBundle, record->AssetName());
  } else {
    if (!record->LoadAsset(first)) return Stage::Waiting;
    asset = first.GetAsset(record->m_LoadAssetRequest);
  }
  if (asset.IsNone()) {
    Log::Error("{0}trigger loaded error:{1}", scenix::Time::SinceStartup(), name);
  } else {
    GetAssets(name, asset);
  }
  return Stage::Ready;
}

void AssetBundleManager::Answer(const std::string& name, const Value& asset) {
  const std::vector<LoadConfig> requests = std::exchange(m_abCallbackDic[name], {});
  const Record record = GetLoadState(name);
  if (record && record->m_ReferencedCount <= 0) return;  // nobody waits any more
  for (const LoadConfig& request : requests) {
    try {
      request.Call(asset);
    } catch (const std::exception& error) {
      const std::string printed = TraceLog::PrintError(name + "|" + TraceLog::TextOf(error));
      TrackEvent("asset_callback_error", {{"asset_name", name}, {"err", printed}});
    }
  }
}

void AssetBundleManager::GiveUp(const std::string& name, const std::string& reason) {
  if (const Record record = GetLoadState(name)) record->WaitForNewRequest();
  m_givenUp.emplace_back(name, reason);
}

void AssetBundleManager::AnswerGivenUp() {
  for (const auto& [name, reason] : std::exchange(m_givenUp, {})) {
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
