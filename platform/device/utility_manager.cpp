/*
 * Ties the application's life to the log, the frame rate and the switching of components by class.
 * Awake makes the first manager the instance, Update passes each new rate measurement on to the
 * listeners, and OnDestroy ends the log if it is the instance that goes. A pause lowers the target
 * rate and a resume restores it. Components are kept in one set for each class; switching a set
 * changes its members at once, and OnEnabledComponent answers for those that want to be enabled
 * later.
 */
#include "platform/device/utility_manager.h"

#include "core/logging/log_debug.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace global {

using Druv::Base::LogDebug;
using scenix::FrameLoop;

namespace {
constexpr int kPausedRate = 2;
// A remembered rate of 11 or more is restored as it is; 10 becomes 30. This also covers a second
// pause without a resume, which remembers the paused rate of 2 and would otherwise keep the
// application there.
constexpr int kLowestRateKept = 11;
constexpr int kResumedRate = 30;  // in the place of a lower one
}  // namespace

void UtilityManager::ComponentInfo::SetComponent(AnyComponent value) {
  component = value;
}

void UtilityManager::ComponentInfo::SetEnabled(bool bEnabled) {
  // A component that has ended is passed over, and one already in the wanted state is not switched
  // again.
  if (component && component->IsEnabled() != bEnabled) component->SetEnabled(bEnabled);
}

scenix::Ref<UtilityManager> UtilityManager::GetInstance() {
  return instance;
}

void UtilityManager::RegisterLowMemory(const Action& action) {
  // Removing the action first keeps it from being held twice.
  UnregisterLowMemory(action);
  scenix::Device::LowMemory().Add(action);
}

void UtilityManager::UnregisterLowMemory(const Action& action) {
  scenix::Device::LowMemory().Remove(action);
}

uint32_t UtilityManager::GetCurrentFps() const {
  return fpsUtility->GetCurrentFps();
}

void UtilityManager::RegisterFPSListener(const Action& handler) {
  updateFPSChanged.Add(handler);
}

void UtilityManager::UnRegisterFPSListener(const Action& handler) {
  updateFPSChanged.Remove(handler);
}

void UtilityManager::AddComponent(AnyComponent component) {
  // The component must be alive, since its class is the key. A new set starts enabled, and adding
  // to a disabled set does not switch the component off; it has to ask OnEnabledComponent.
  componentSet[component->GetClass()].componentSet[component].SetComponent(component);
}

// Through all sets, since a component that has ended no longer tells its class.
void UtilityManager::RemoveComponent(AnyComponent component) {
  for (auto& [type, set] : componentSet) set.componentSet.erase(component);
}

void UtilityManager::EnableComponentType(const scenix::Class& type, bool bEnabled) {
  const auto found = componentSet.find(&type);
  // Nothing is remembered for a class without a set: if it is disabled before its first component
  // is added, it still starts enabled.
  if (found == componentSet.end()) return;
  ComponentSetInfo& set = found->second;
  // Set before the members are switched, so one that asks OnEnabledComponent meanwhile gets the
  // new answer.
  set.bEnabled = bEnabled;
  std::erase_if(set.componentSet, [](const auto& entry) { return !entry.first; });
  auto members = set.componentSet;  // a copy: they add and remove themselves when they are switched
  for (auto& [component, info] : members) info.SetEnabled(bEnabled);
}

bool UtilityManager::OnEnabledComponent(AnyComponent component, bool bEnabled) const {
  if (!bEnabled) return false;
  const auto found = componentSet.find(component->GetClass());
  // A class that was never added is not held back.
  return found == componentSet.end() || found->second.bEnabled;
}

void UtilityManager::Awake() {
  if (instance) {
    // The message says that a UtilityManager exists already and names the first one's object. Only
    // the newcomer is destroyed, and instance stays as it was.
    scenix::Log::Error("已经存在UtilityManager组件，节点名:" + instance->GetName());
    scenix::Destroy(this);
  } else {
    instance = this;
  }
  LogDebug::Instance()->DeleteOldLogFiles();
  LogDebug::Subscribe();
}

void UtilityManager::Start() {
  fpsUtility->Start();
}

void UtilityManager::Update() {
  fpsUtility->Update();
  if (fpsUtility->GetFpsCount() == preFPSCount) return;
  // Stored before the listeners run, so the same measurement is not announced again if one of them
  // breaks off.
  preFPSCount = fpsUtility->GetFpsCount();
  updateFPSChanged.RaiseToCaller();
}

void UtilityManager::OnApplicationPause(bool paused) {
  if (paused) {
    // Must be read before the rate is lowered, or the 2 would be remembered.
    lastTargetFrameRate = FrameLoop::GetTargetRate();
    FrameLoop::SetTargetRate(kPausedRate);
  } else {
    FrameLoop::SetTargetRate(lastTargetFrameRate >= kLowestRateKept ? lastTargetFrameRate
                                                                    : kResumedRate);
  }
  LogDebug::Instance()->OnApplicationPause(paused);
}

void UtilityManager::OnApplicationFocus(bool focused) {
  // A loss of focus is a pause for the log only; the frame rate stays.
  LogDebug::Instance()->OnApplicationPause(!focused);
}

void UtilityManager::OnDestroy() {
  if (instance.Get() != this) return;  // the log is the first one's
  // Cleared so that a later manager can take the place. The log is unsubscribed before it is
  // destroyed.
  instance = nullptr;
  LogDebug::Unsubscribe();
  LogDebug::Instance()->Destroy();
}

namespace {

using Info = UtilityManager::ComponentInfo;
const auto kInfo = scenix::Register<Info>()
                       .Field<&Info::component>()
                       .Method<&Info::SetComponent>()
                       .Method<&Info::SetEnabled>();

const auto kSetInfo = scenix::Register<UtilityManager::ComponentSetInfo>()
                          .Field<&UtilityManager::ComponentSetInfo::bEnabled>();

// The calls of the application's life, such as Awake and Update, are not among the methods
// registered here.
const auto kManager = scenix::Register<UtilityManager, scenix::Component>()
                          .Field<&UtilityManager::instance>()
                          .Field<&UtilityManager::fpsUtility>()
                          .Field<&UtilityManager::preFPSCount>()
                          .Field<&UtilityManager::lastTargetFrameRate>()
                          .Property<&UtilityManager::GetCurrentFps>("CurrentFps")
                          .Method<&UtilityManager::GetInstance>()
                          .Method<&UtilityManager::RegisterLowMemory>()
                          .Method<&UtilityManager::UnregisterLowMemory>()
                          .Method<&UtilityManager::RegisterFPSListener>()
                          .Method<&UtilityManager::UnRegisterFPSListener>()
                          .Method<&UtilityManager::AddComponent>()
                          .Method<&UtilityManager::RemoveComponent>()
                          .Method<&UtilityManager::EnableComponentType>()
                          .Method<&UtilityManager::OnEnabledComponent>();

}  // namespace

}  // namespace global
