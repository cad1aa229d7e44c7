#include "platform/sdk/kelvo_helper.h"

#include <atomic>
#include <exception>
#include <mutex>
#include <string>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Kelvo {

namespace {

std::mutex tasksLock;  // guards the next two; the main thread reads instance_ without it
KelvoHelper* instance_ = nullptr;
std::vector<KelvoHelper::Action> tasks_;
std::atomic<bool> hasTasks_ = false;

void TakeTasks(std::vector<KelvoHelper::Action>& empty) {
  std::lock_guard lock(tasksLock);
  empty.swap(tasks_);
  hasTasks_ = false;
}

}  // namespace

void KelvoHelper::CreateObject() {
  if (instance_ != nullptr) return;
  const auto helper = scenix::SceneObject::Create("KelvoHelper")->AddComponent<KelvoHelper>();
  std::lock_guard lock(tasksLock);
  instance_ = helper.Get();
}

void KelvoHelper::RunOnGameThread(const Action& action) {
  std::lock_guard lock(tasksLock);
  if (!action || instance_ == nullptr) return;
  tasks_.push_back(action);
  hasTasks_ = true;
}

void KelvoHelper::Awake() {
  GetSceneObject()->KeepAcrossScenes();
}

void KelvoHelper::Update() {
  if (!hasTasks_.load(std::memory_order_relaxed)) return;
  TakeTasks(localTasks_);
  // By index, and a copy: an action may end this component, which empties the list.
  for (size_t i = 0; i < localTasks_.size(); ++i) {
    try {
      const Action action = localTasks_[i];
      action();
    } catch (const std::exception& error) {
      scenix::Log::Warning("Failed to invoke callback: {0}", error.what());
    }
  }
  localTasks_.clear();
}

void KelvoHelper::OnDisable() {
  std::lock_guard lock(tasksLock);
  if (instance_ == this) instance_ = nullptr;
}

void KelvoHelper::OnDestroy() {
  localTasks_.clear();
  if (instance_ != nullptr) return;  // the queue is a successor's
  std::vector<Action> dropped;
  TakeTasks(dropped);
}

namespace {
const auto kHelper = scenix::Register<KelvoHelper, scenix::Component>()
                         .Method<&KelvoHelper::CreateObject>()
                         .Method<&KelvoHelper::RunOnGameThread>();
}  // namespace

}  // namespace Kelvo
