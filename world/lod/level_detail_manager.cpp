/*
 * Keeps the present zoom distance and the one of the last frame's end, and calls the registered
 * handlers when a distance is set. UpdateLodDistance stores the product and dispatches at once, so
 * handlers can read both distances while they run. Only LateUpdate moves the present value to the
 * previous one, which gives all zooms between two of its calls the same value to compare with.
 */
#include "world/lod/level_detail_manager.h"

#include <algorithm>
#include <utility>

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "world/lod/client_utils.h"

namespace Druv::Script {

void LevelDetailManager::Start() {
  Base::StaticVariableCleanupManager::RegisterCleanupTarget(this);
}

void LevelDetailManager::LateUpdate() {
  previousDistance_ = distance_;
}

void LevelDetailManager::OnDestroy() {
  Base::StaticVariableCleanupManager::UnregisterCleanupTarget(this);
  // ClientUtils holds a reference of its own; once it is dropped, the next use asks Instance again
  // instead of getting this one.
  ClientUtils::ClearCore();
  BehvSingleton::OnDestroy();
}

void LevelDetailManager::AddHandler(scenix::Delegate<void()> handler) {
  if (handler && std::ranges::find(handlers_, handler) == handlers_.end()) {
    handlers_.push_back(std::move(handler));
  }
}

void LevelDetailManager::RemoveHandler(scenix::Delegate<void()> handler) {
  std::erase(handlers_, handler);
}

void LevelDetailManager::Dispath() {
  std::erase_if(handlers_, [](const auto& handler) { return handler.HasEnded(); });
  for (size_t i = 0; i < handlers_.size(); ++i) {
    // Called through a copy and by index, because a handler may add or remove handlers, which can
    // move the vector's elements or destroy the one that is running.
    const scenix::Delegate<void()> handler = handlers_[i];
    handler();
  }
}

void LevelDetailManager::UpdateLodDistance(scenix::Ref<scenix::Camera> camera, float dist) {
  // A field of view of 2 and a distance of 250 give 500.
  distance_ = camera->fieldOfView * dist;
  Dispath();
}

float LevelDetailManager::GetLodDistance() {
  return distance_;
}

float LevelDetailManager::GetPreviousLodDistance() {
  return previousDistance_;
}

void LevelDetailManager::CleanupStaticVariables() {
  handlers_.clear();
}

int LevelDetailManager::GetCleanupPriority() {
  return 602;
}

std::string LevelDetailManager::GetCleanupTargetName() {
  return "LevelDetailManager";
}

namespace {
const auto kManager = scenix::Register<LevelDetailManager, scenix::Component>()
                          .Method<&LevelDetailManager::Instance>()
                          .Method<&LevelDetailManager::AddHandler>()
                          .Method<&LevelDetailManager::RemoveHandler>()
                          .Method<&LevelDetailManager::Dispath>()
                          .Method<&LevelDetailManager::UpdateLodDistance>()
                          .Method<&LevelDetailManager::GetLodDistance>()
                          .Method<&LevelDetailManager::GetPreviousLodDistance>()
                          .Method<&LevelDetailManager::LateUpdate>()
                          .Method<&LevelDetailManager::CleanupStaticVariables>()
                          .Method<&LevelDetailManager::GetCleanupPriority>()
                          .Method<&LevelDetailManager::GetCleanupTargetName>();
}

const bool LevelDetailManager::kSteps =
    scenix::Extend<LevelDetailManager>().Step<&LevelDetailManager::Init>();

}  // namespace Druv::Script
