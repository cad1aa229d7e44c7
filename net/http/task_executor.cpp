#include "net/http/task_executor.h"

#include <algorithm>

#include "core/logging/string_ex.h"
#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "net/http/http_facade.h"

namespace Druv::Base {

namespace {

constexpr char kName[] = "RunableTaskExecutor";

bool GoesOn(scenix::Routine& routine) {
  try {
    return routine.Step();
  } catch (const std::exception& error) {
    scenix::Log::Error(error.what());
    return false;
  }
}

}  // namespace

scenix::Ref<RunableTaskExecutor> RunableTaskExecutor::instance() {
  Initialize();
  return _instance;
}

void RunableTaskExecutor::Initialize() {
  if (_instance && !_instance->GetSceneObject()->IsMarkedDestroyed()) return;
  auto object = scenix::SceneObject::Find(kName);
  if (!object || object->IsMarkedDestroyed()) object = scenix::SceneObject::Create(kName);
  object->KeepAcrossScenes();
  _instance = object->GetComponent<RunableTaskExecutor>();
  if (!_instance) _instance = object->AddComponent<RunableTaskExecutor>();
}

void RunableTaskExecutor::Awake() {
  if (GetName() == kName && !_instance) _instance = this;
  Initialize();
  CHttp::Instance()->Create(this);
  StaticVariableCleanupManager::RegisterCleanupTarget(this);
}

void RunableTaskExecutor::OnDestroy() {
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
  DropTasks();
}

void RunableTaskExecutor::AddTask(const scenix::SharedRef<IRunnableTask>& task) {
  ieContainer.push_back(std::make_shared<Running>(task, task->OnExcute()));
}

void RunableTaskExecutor::SetMaxConcurrent(int32_t v) {
  mConcurrentCount = v;
}

void RunableTaskExecutor::Update() {
  StringEx::frameCount = scenix::Time::FrameCount();
  StringEx::realtimeSinceStartup = static_cast<float>(scenix::Time::SinceStartup());

  const int64_t steps = std::min<int64_t>(mConcurrentCount, std::ssize(ieContainer));
  for (int64_t i = 0; i < steps && !ieContainer.empty(); ++i) {
    if (curNode == ieContainer.end()) curNode = ieContainer.begin();
    const scenix::SharedRef<Running> running = *curNode;
    const bool goesOn = GoesOn(running->routine);
    if (curNode == ieContainer.end()) return;  // the step has dropped all tasks
    curNode = goesOn ? std::next(curNode) : ieContainer.erase(curNode);
  }
}

void RunableTaskExecutor::DropTasks() {
  curNode = ieContainer.end();
  ieContainer.clear();
}

void RunableTaskExecutor::CleanupStaticVariables() {
  DropTasks();
  mConcurrentCount = kFirstConcurrentCount;
  _instance = nullptr;
}

int RunableTaskExecutor::GetCleanupPriority() {
  return 300;
}

std::string RunableTaskExecutor::GetCleanupTargetName() {
  return kName;
}

namespace {
using E = RunableTaskExecutor;
const auto kTask = scenix::Register<IRunnableTask>().Method<&IRunnableTask::OnExcute>();
const auto kExecutor = scenix::Register<E, scenix::Component>()
                           .Property<&E::instance>()
                           .Method<&E::Initialize>()
                           .Method<&E::AddTask>()
                           .Method<&E::SetMaxConcurrent>()
                           .Method<&E::CleanupStaticVariables>()
                           .Method<&E::GetCleanupPriority>()
                           .Method<&E::GetCleanupTargetName>();
}  // namespace

}  // namespace Druv::Base
