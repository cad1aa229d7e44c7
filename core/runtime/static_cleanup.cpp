#include "core/runtime/static_cleanup.h"

#include <algorithm>
#include <exception>
#include <mutex>
#include <utility>

#include "engine/base/log.h"
#include "engine/frame/dispatcher.h"
#include "engine/lua/script_table.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

using Target = scenix::SharedRef<IStaticCleanup>;

// The engine's queue of actions knows nothing of this registry, so it is entered from the start.
class DispatcherCleanup : public IStaticCleanup {
 public:
  void CleanupStaticVariables() override { scenix::Dispatcher::Clear(); }
  int GetCleanupPriority() override { return 600; }
  std::string GetCleanupTargetName() override { return "Dispatcher"; }
};

struct Registry {
  std::recursive_mutex lockObject;
  std::vector<Target> cleanupTargets{std::make_shared<DispatcherCleanup>()};
  bool isCleaningUp = false;
};

// Never destroyed: targets may unregister themselves while the process ends.
Registry& Get() {
  static auto* registry = new Registry;
  return *registry;
}

auto Find(std::vector<Target>& targets, const IStaticCleanup* target) {
  return std::find_if(targets.begin(), targets.end(),
                      [&](const Target& each) { return each.get() == target; });
}

std::vector<Target> InCleanupOrder() {
  std::vector<std::pair<int, Target>> ranked;
  {
    std::lock_guard lock(Get().lockObject);
    for (const Target& target : std::vector(Get().cleanupTargets)) {
      ranked.emplace_back(target->GetCleanupPriority(), target);
    }
  }
  std::stable_sort(ranked.begin(), ranked.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<Target> targets;
  for (auto& [priority, target] : ranked) targets.push_back(std::move(target));
  return targets;
}

void Cleanup(IStaticCleanup& target) {
  try {
    target.CleanupStaticVariables();
  } catch (const std::exception& error) {
    scenix::Log::Error("StaticVariableCleanupManager: 清理目标 " + target.GetCleanupTargetName() +
                       " 时发生异常: " + error.what());
  }
}

}  // namespace

void StaticVariableCleanupManager::RegisterCleanupTarget(scenix::SharedRef<IStaticCleanup> target) {
  if (target == nullptr) {
    scenix::Log::Error("StaticVariableCleanupManager: 尝试注册空的清理目标");
    return;
  }
  std::lock_guard lock(Get().lockObject);
  auto& targets = Get().cleanupTargets;
  if (Find(targets, target.get()) == targets.end()) targets.push_back(std::move(target));
}

void StaticVariableCleanupManager::UnregisterCleanupTarget(const IStaticCleanup* target) {
  Target last;  // let go after the lock: its end may run code of its own
  std::lock_guard lock(Get().lockObject);
  auto& targets = Get().cleanupTargets;
  const auto found = Find(targets, target);
  if (found == targets.end()) return;
  last = std::move(*found);
  targets.erase(found);
}

void StaticVariableCleanupManager::CleanupAll() {
  bool& isCleaningUp = Get().isCleaningUp;
  if (isCleaningUp) {
    scenix::Log::Warning("StaticVariableCleanupManager: 清理操作正在进行中，跳过重复调用");
    return;
  }
  isCleaningUp = true;
  try {
    for (const Target& target : InCleanupOrder()) Cleanup(*target);
  } catch (const std::exception& error) {
    scenix::Log::Error(std::string("StaticVariableCleanupManager: 清理过程中发生严重异常: ") +
                       error.what());
  }
  isCleaningUp = false;
}

bool StaticVariableCleanupManager::IsCleaningUp() {
  return Get().isCleaningUp;
}

int StaticVariableCleanupManager::GetRegisteredTargetCount() {
  std::lock_guard lock(Get().lockObject);
  return static_cast<int>(Get().cleanupTargets.size());
}

std::vector<std::string> StaticVariableCleanupManager::GetRegisteredTargetNames() {
  std::lock_guard lock(Get().lockObject);
  std::vector<std::string> names;
  for (const Target& target : std::vector(Get().cleanupTargets)) {
    names.push_back(target->GetCleanupTargetName());
  }
  return names;
}

namespace {

class TableCleanup final : public IStaticCleanup, scenix::ScriptTable {
 public:
  using ScriptTable::ScriptTable;

  void CleanupStaticVariables() override { Call("CleanupStaticVariables"); }
  int GetCleanupPriority() override { return Call<int>("GetCleanupPriority"); }
  std::string GetCleanupTargetName() override { return Call<std::string>("GetCleanupTargetName"); }
};

void UnregisterFromScript(const Target& target) {
  StaticVariableCleanupManager::UnregisterCleanupTarget(target.get());
}

const auto kTarget = scenix::Register<IStaticCleanup>()
                         .Method<&IStaticCleanup::CleanupStaticVariables>()
                         .Method<&IStaticCleanup::GetCleanupPriority>()
                         .Method<&IStaticCleanup::GetCleanupTargetName>()
                         .TakesTable<TableCleanup>();
const auto kManager = scenix::Register<StaticVariableCleanupManager>()
                          .Method<scenix::Overload<void(scenix::SharedRef<IStaticCleanup>)>(
                              &StaticVariableCleanupManager::RegisterCleanupTarget)>()
                          .MethodNamed<&UnregisterFromScript>("UnregisterCleanupTarget")
                          .NoSlot()  // C++ callers give a raw pointer
                          .Method<&StaticVariableCleanupManager::CleanupAll>()
                          .Method<&StaticVariableCleanupManager::IsCleaningUp>()
                          .Method<&StaticVariableCleanupManager::GetRegisteredTargetCount>()
                          .Method<&StaticVariableCleanupManager::GetRegisteredTargetNames>();

}  // namespace

}  // namespace Druv::Base
