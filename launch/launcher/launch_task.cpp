#include "launch/launcher/launch_task.h"

#include <optional>
#include <string>

#include "engine/asset/asset_bundle.h"
#include "engine/base/guard.h"
#include "engine/frame/routine.h"
#include "engine/object/register.h"

namespace Launch {

void Detach(Task<> task) {
  const auto finish = [detached = task.get()] { scenix::Guard([&] { detached->GetResult(); }); };
  if (task->IsHandedOver())
    finish();
  else
    task->OnCompleted(finish);
}

scenix::Routine SyncScenixThread(Task<> task) {
  while (!task->IsCompleted()) co_await scenix::NextFrame();
  task->CallStateComplete();
}

void RunForTask(LaunchTask<>& task, const scenix::Delegate<void()>& work) noexcept {
  std::exception_ptr failure;
  try {
    work();
  } catch (...) {
    failure = std::current_exception();
  }
  if (failure)
    task.SetStateFaulted(std::move(failure));
  else
    task.SetStateSucceeded();
}

namespace {

template <class T>
bool RegisterTask(std::string_view name) {
  scenix::Register<LaunchTask<T>>(name)
      .NoHotfix()
      .template Method<&LaunchTask<T>::Create>()
      .template Method<&LaunchTask<T>::GetAwaiter>()
      .template Property<&LaunchTask<T>::IsHandedOver>("IsCompleted")
      .template Method<&LaunchTask<T>::OnCompleted>()
      .template Method<&LaunchTask<T>::GetResult>()
      .template Method<&LaunchTask<T>::SetStateSucceeded>()
      .template Method<&LaunchTask<T>::CallStateComplete>();
  if constexpr (!std::is_void_v<T>) {
    scenix::Extend<LaunchTask<T>>().template Method<&LaunchTask<T>::SetResult>();
  }
  return true;
}

const bool kRegistered =
    scenix::RegisterEnum<AwaiterStatus, AwaiterStatus::Pending, AwaiterStatus::Succeeded,
                         AwaiterStatus::Faulted>() &&
    RegisterTask<void>("Launch.LaunchTask") && RegisterTask<bool>("Launch.LaunchTaskOfBool") &&
    RegisterTask<std::string>("Launch.LaunchTaskOfText") &&
    RegisterTask<std::optional<scenix::Bytes>>("Launch.LaunchTaskOfBytes") &&
    RegisterTask<scenix::Ref<scenix::AssetBundle>>("Launch.LaunchTaskOfBundle");

}  // namespace

}  // namespace Launch
