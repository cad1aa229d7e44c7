#include "tools/diagnostics/u_profile_stats_script.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Script {

using namespace scenix;
using Sample = tools::ProfilerSample;

namespace {

constexpr int64_t kMegabyte = 1 << 20;
constexpr int kWindowFrames = 60;
constexpr Rect kButton{0, 0, 300, 50};

struct Row {
  std::string_view label;
  int64_t Sample::*counter;
  int64_t unit = 1;
};
constexpr Row kMemoryRows[] = {
    {"Total Used Memory", &Sample::m_totalUsedMemoryRecorder, kMegabyte},
    {"Total Reserved Memory", &Sample::m_totalReservedMemoryRecorder, kMegabyte},
    {"GC Used Memory", &Sample::m_gcUsedMemoryRecorder, kMegabyte},
    {"GC Reserved Memory", &Sample::m_gcReservedMemoryRecorder, kMegabyte},
    {"Gfx Used Memory", &Sample::m_gfxUsedMemoryRecorder, kMegabyte},
    {"Gfx Reserved Memory", &Sample::m_gfxReservedMemoryRecorder, kMegabyte},
    {"System Used Memory", &Sample::m_systemUsedMemoryRecorder, kMegabyte},
    {"Texture Count", &Sample::m_textureCountRecorder},
    {"Texture Memory", &Sample::m_textureMemoryRecorder, kMegabyte},
    {"Mesh Count", &Sample::m_meshCountRecorder},
    {"Mesh Memory", &Sample::m_meshMemoryRecorder, kMegabyte},
    {"Material Count", &Sample::m_materialCountRecorder},
    {"Material Memory", &Sample::m_materialMemoryRecorder, kMegabyte},
    {"AnimationClip Count", &Sample::m_animationClipCountRecorder},
    {"AnimationClip Memory", &Sample::m_animationClipMemoryRecorder, kMegabyte},
    {"Asset Count", &Sample::m_assetCountRecorder},
    {"GameObject Count", &Sample::m_gameObjectsInScenesRecorder},
    {"Scene Object Count", &Sample::m_totalObjectsInScenesRecorder},
    {"Object Count", &Sample::m_totalScenixObjectCountRecorder},
    {"GC Allocation In Frame Count", &Sample::m_gcAllocationInFrameCountRecorder},
    {"GC Allocated In Frame", &Sample::m_gcAllocatedInFrameRecorder, kMegabyte}};

}  // namespace

Ref<UProfileStatsScript> UProfileStatsScript::GetInstance() {
  return _instance;
}

void UProfileStatsScript::OpenProfileStats() {
  const auto object = SceneObject::Create("UProfileStatsScript");
  object->AddComponent<UProfileStatsScript>();
  object->KeepAcrossScenes();
  Log::Info("UProfileStatsScript OnEnable");
}

void UProfileStatsScript::RegistgerValue(const std::string& key,
                                         const Delegate<int64_t()>& action) {
  if (action && !dicActions.Contains(key)) dicActions.Set(key, action);
}

void UProfileStatsScript::UnRegisterValue(const std::string& key) {
  dicActions.Erase(key);
}

void UProfileStatsScript::UnAllRegisterValue() {
  dicActions.Clear();
}

UProfileStatsScript::ProfValue UProfileStatsScript::UpdateValue(std::string_view key, int64_t value,
                                                                std::string& sb) {
  ProfValue* row = profValues.Find(key);
  if (row == nullptr) row = &profValues.Set(key, {value, value, value});
  *row = {value, std::max(row->max, value), std::min(row->min, value)};
  sb += Format("{0}:[{1}, {2}, {3}]\n", key, row->current, row->min, row->max);
  return *row;
}

void UProfileStatsScript::Awake() {
  _instance = this;
}

void UProfileStatsScript::OnEnable() {
  recorders_.Restart();
  Immediate::Pass().Add(Bind<&UProfileStatsScript::OnGUI>(Ref(this)));
  StartRoutine(Record());
}

void UProfileStatsScript::OnDisable() {
  StopAllRoutines();
  Immediate::Pass().Remove(Bind<&UProfileStatsScript::OnGUI>(Ref(this)));
}

void UProfileStatsScript::OnDestroy() {
  UnAllRegisterValue();
}

// At the end of each frame, when all of it is drawn.
Routine UProfileStatsScript::Record() {
  for (;;) {
    co_await EndOfFrame();
    recorders_.Step();
  }
}

void UProfileStatsScript::Update() {
  UpdateFrameRate();
  const Sample& sample = recorders_.GetSample();
  std::string text;
  text.reserve(500);
  text += "-------------FPS---------------\n";
  UpdateValue("targetFrameRate", FrameLoop::GetTargetRate(), text);
  UpdateValue("FPS", fps, text);
  text += "-------------Profiler------------\n";
  UpdateValue("BehvHeapReserved", sample.m_gcReservedMemoryRecorder / kMegabyte, text);
  UpdateValue("BehvHeapUsed", sample.m_gcUsedMemoryRecorder / kMegabyte, text);
  UpdateValue("TempAllocator", sample.tempAllocator / kMegabyte, text);
  UpdateValue("NativeReserved", sample.nativeReserved / kMegabyte, text);
  UpdateValue("NativeUnused", (sample.nativeReserved - sample.nativeAllocated) / kMegabyte, text);
  UpdateValue("NativeAllocated", sample.nativeAllocated / kMegabyte, text);
  text += "-------------Render------------\n";
  UpdateValue("SetPass Calls", sample.m_setPassCallsRecorder, text);
  UpdateValue("Draw Calls", sample.m_drawCallsRecorder, text);
  UpdateValue("Vertices", sample.m_verticesRecorder, text);
  text += "-------------WebAssembly----------\n";
  text += "-------------MemoryRecorder-----\n";
  for (const Row& row : kMemoryRows) UpdateValue(row.label, sample.*row.counter / row.unit, text);
  // A copy, for a function may unregister itself.
  for (const auto& [key, action] : Walk(dicActions)) UpdateValue(key, action(), text);
  statsText = std::move(text);
}

void UProfileStatsScript::UpdateFrameRate() {
  m_fpsDeltaTime += Time::Delta();
  if (++m_fpsCount % kWindowFrames != 0) return;
  // While the game's time stands still there is no rate to tell.
  fps = m_fpsDeltaTime > 0
            ? static_cast<int>(std::min(std::ceil(kWindowFrames / m_fpsDeltaTime), 1e9f))
            : 0;
  m_fpsCount = 1;
  m_fpsDeltaTime = 0;
}

void UProfileStatsScript::OnGUI() {
  if (button_.Show(kButton, "Performence Stats", m_bgStyle)) m_isShow = !m_isShow;
  if (!m_isShow) return;
  const Vector2 screen(Device::Profile().screenWidth, Device::Profile().screenHeight);
  Immediate::Label({0, kButton.height, screen.x, screen.y - kButton.height}, statsText, m_bgStyle);
}

using Overlay = UProfileStatsScript;
namespace {
const auto kProfValue = Register<Overlay::ProfValue>()
                            .Field<&Overlay::ProfValue::current>()
                            .Field<&Overlay::ProfValue::max>()
                            .Field<&Overlay::ProfValue::min>();
const auto kOverlay = Register<Overlay, Component>()
                          .Property<&Overlay::GetInstance>("Instance")
                          .Method<&Overlay::OpenProfileStats>()
                          .Method<&Overlay::RegistgerValue>()
                          .Method<&Overlay::UnRegisterValue>()
                          .Method<&Overlay::UnAllRegisterValue>()
                          .Method<&Overlay::UpdateValue>();
}  // namespace

}  // namespace Druv::Script
