/*
 * Runs a dim or light step through a table that maps each operation to a handler, and looks after
 * the canvases that lift a role's HUD to another sorting layer. Play does no more than look up the
 * handler and call it. The canvas methods are separate from that path: they share `hudCanvas`, a
 * table by role id, which Clear empties.
 */
#include "battle/playback/episodes/episode_dim.h"

#include "battle/playback/layout/battle_component_hub.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

namespace {
constexpr const char* kLiftedLayer = "HudLayer1";
}

// The table is a registered field, so its handlers can be replaced from outside; Play goes by what
// it finds there.
EpisodeDim::EpisodeDim() {
  operationHandler = {{Operation::Unknown, own_(&EpisodeDim::UnknonwHandler)},
                      {Operation::Dim, own_(&EpisodeDim::SetTargetsDim)},
                      {Operation::Light, own_(&EpisodeDim::SetTargetsLight)}};
}

void EpisodeDim::Play(bool) {
  const auto* found = operationHandler.Find(operation);
  // An operation that isn't in the table ends in the same warning as Unknown.
  if (found == nullptr) return UnknonwHandler(false);
  const auto handler = *found;  // it may change the table
  handler(false);
}

void EpisodeDim::UnknonwHandler(bool) {
  Log::Warning("未正确设置 operation");
}

void EpisodeDim::SetTargetsDim(bool bImmediately) {
  const auto hub = FindHub();
  // The routine runs on the hub, so the hub must be there and active in the scene. An immediate
  // call returns here and starts nothing.
  if (bImmediately || !hub || !hub->GetSceneObject()->IsActiveInHierarchy()) return;
  hub->StartRoutine(DelaySetTargetsDim());
}

Routine EpisodeDim::DelaySetTargetsDim() {
  // Waits for the end of the frame once and is then done; it touches no target.
  co_await EndOfFrame();
}

void EpisodeDim::SetTargetsLight(bool) {}
void EpisodeDim::ResetCardSortingLayer() {}

void EpisodeDim::Stop() {
  if (operation != Operation::Dim) SetTargetsDim(false);
}

void EpisodeDim::Clear() {
  // Comes before `operation` is reset, since both this test and Stop read it. Neither branch
  // starts a routine: Stop passes over Dim, and an immediate SetTargetsDim returns at once.
  if (operation == Operation::Dim)
    Stop();
  else
    SetTargetsDim(true);
  caster = 0;
  operation = Operation::Unknown;
  // Empties just the table. The canvases stay on their HUD objects, where GetOrCreateHudCanvas
  // finds them again.
  hudCanvas.Clear();
  Episode::Clear();
}

void EpisodeDim::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  taskList.value.push_back(shared_from_this());
}

Ref<UICanvas> EpisodeDim::GetOrCreateHudCanvas(uint32_t roleId, Ref<BattleHud> hud, bool bCreate) {
  // A remembered canvas counts just while its reference still holds; otherwise the HUD is asked.
  // `hud` must then be set, as it is used without a test.
  if (const auto* known = hudCanvas.Find(roleId); known != nullptr && *known) return *known;
  auto canvas = hud->GetSceneObject()->GetComponent<UICanvas>();
  // A canvas that was already on the HUD is returned as it is and isn't entered in the table. With
  // `bCreate` false the result can be null.
  if (canvas || !bCreate) return canvas;
  canvas = hud->GetSceneObject()->AddComponent<UICanvas>();
  canvas->overridePixelPerfect = false;
  canvas->overrideSorting = true;
  // Starts disabled, so creating it has no visible effect until SetHudCanvasActive enables it.
  canvas->SetEnabled(false);
  canvas->sortingLayerName = kLiftedLayer;
  return hudCanvas.Set(roleId, canvas);
}

bool EpisodeDim::SetHudCanvasActive(uint32_t roleId, bool bEnabled, Ref<BattleHud> hud) {
  // `bEnabled` also serves as `bCreate`: turning off a HUD that has no canvas makes none and
  // returns false.
  const auto canvas = GetOrCreateHudCanvas(roleId, hud, bEnabled);
  if (!canvas) return false;
  // The canvas is enabled both ways, and the layer makes the difference. Turning off moves it from
  // "HudLayer1" to "Hud", but one that is on "Default" stays there.
  canvas->SetEnabled(true);
  if (bEnabled)
    canvas->sortingLayerName = kLiftedLayer;
  else if (canvas->sortingLayerName != "Default")
    canvas->sortingLayerName = "Hud";
  return true;
}

namespace {
const bool kOperations =
    RegisterEnum<DimOperation, DimOperation::Unknown, DimOperation::Dim, DimOperation::Light>(
        "Druv.Battle.EpisodeDim.Operation");
const auto kDim = Register<EpisodeDim, Episode>()
                      .Method<&EpisodeDim::Play>()
                      .Method<&EpisodeDim::Stop>()
                      .Method<&EpisodeDim::Clear>()
                      .Method<&EpisodeDim::CollectLoadingTask>()
                      .Method<&EpisodeDim::UnknonwHandler>()
                      .Method<&EpisodeDim::SetTargetsDim>()
                      .Method<&EpisodeDim::SetTargetsLight>()
                      .Method<&EpisodeDim::ResetCardSortingLayer>()
                      .Method<&EpisodeDim::DelaySetTargetsDim>()
                      .Method<&EpisodeDim::GetOrCreateHudCanvas>()
                      .Method<&EpisodeDim::SetHudCanvasActive>()
                      .Field<&EpisodeDim::caster>()
                      .Field<&EpisodeDim::targetIdList>()
                      .Field<&EpisodeDim::operation>()
                      .Field<&EpisodeDim::operationHandler>()
                      .Field<&EpisodeDim::emptyTarget>()
                      .Field<&EpisodeDim::hudCanvas>();
}  // namespace

}  // namespace Druv::Battle
