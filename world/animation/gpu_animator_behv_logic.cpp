/*
 * Ties a baked-animation player to a script connector and settles in Awake who plays: the player's
 * own routine, or an entity in the default world. CreateInstance takes the asset's table, Awake
 * hands over or shows the first frame, and OnEnable then enables the entity or starts the routine.
 * From there entity_ steers the playback setters: empty, the base player acts; set and live, the
 * entity gets the call; set but of a gone world, the call is dropped. Awake has to come before
 * OnEnable, since Attach supplies the host and the renderers.
 */
#include "world/animation/gpu_animator_behv_logic.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "luahost/bridge/script_connector.h"
#include "world/ecs/entity_hybrid_utility.h"
#include "world/ecs/systems/render_systems.h"

namespace GPUAnimationBaker::Engine {

using scenix::Ref;
using Logic = GpuAnimatorBehvLogic;
using Utility = Scenix::Entities::EntityHybridUtility;

// An object that isn't a ScriptConnector gives a bare logic without name or asset, and Awake
// throws on it.
scenix::SharedRef<Logic> Logic::CreateInstance(const scenix::Value& obj) {
  auto logic = std::make_shared<Logic>();
  if (const auto* object = obj.As<Ref<scenix::Object>>()) {
    logic->connector = dynamic_cast<Wexel::ScriptConnector*>(object->Get());
  }
  if (!logic->connector) return logic;
  logic->gameObject = logic->connector->GetSceneObject();
  logic->transform = logic->connector->GetTransform();
  logic->name = logic->connector->GetName();
  logic->TakeAsset();
  return logic;
}

// Assigns just the BakedTable part of the asset to this player's own base. After a mismatch or a
// null, asset_ stays null, which Awake and OnEnable test.
void Logic::TakeAsset() {
  const Ref<scenix::Object> held = GpuAnimatorBehvAsset::HeldBy(*connector);
  asset_ = dynamic_cast<GpuAnimatorBehvAsset*>(held.Get());
  if (asset_) {
    static_cast<BakedTable&>(*this) = *asset_;
  } else if (held) {
    scenix::Log::Error(
        "assetObj type(GpuAnimatorBehvAsset) mismatch for fieldName: gpuAniAsset, gameObject: {0}",
        name);
  } else {
    scenix::Log::Error("assetObj is null for fieldName: gpuAniAsset, gameObject: {0}", name);
  }
}

// Attach goes first because HandOver reads renderers_. A handover skips PrepareTable, so
// control_.attackID isn't looked up for an entity.
void Logic::Awake() {
  if (!asset_) throw scenix::NullReference("there is no baked animation for " + name);
  Attach(connector);
  const auto world = scenix::EntityWorld::GetDefault();
  const auto system = world ? world->Find<Scenix::Entities::SkinMeshSystem>() : nullptr;
  if (system && system->Enabled) return HandOver();
  PrepareTable();
  ShowFirstFrame();
}

// Objects of the same look and animations share one template.
void Logic::HandOver() {
  if (renderers_.empty()) throw scenix::Error("there is no mesh renderer to animate in " + name);
  // Unsigned arithmetic wraps where signed would overflow, for negative ids too. Ids 10 and 7 give
  // 10 * 31 + 7 = 317.
  const uint32_t key =
      static_cast<uint32_t>(renderers_[0]->GetSharedMaterial()->GetInstanceId()) * 31 +
      static_cast<uint32_t>(asset_.GetInstanceId());
  entity_ = Utility::Instantiate(gameObject, static_cast<int32_t>(key), true);
  world_ = scenix::EntityWorld::GetDefault();
  // The entity waits disabled until OnEnable, and the renderers are switched off so that the
  // object isn't drawn twice.
  Utility::SetEnable(entity_, false);
  for (const auto& renderer : renderers_) renderer->SetEnabled(false);
}

// In a later world its entity's number would be somebody else's.
bool Logic::HasLiveEntity() const {
  return entity_ && !world_.expired() && world_.lock() == scenix::EntityWorld::GetDefault();
}

// With an entity of a gone world neither condition holds, and nothing plays. Without an asset
// Awake threw before Attach, so StartUpdate would have no host to run on.
void Logic::OnEnable() {
  if (HasLiveEntity()) Utility::SetEnable(entity_, true);
  if (!entity_ && asset_) StartUpdate();
}

void Logic::OnDisable() {
  StopUpdate();
  if (HasLiveEntity()) Utility::SetEnable(entity_, false);
}

void Logic::OnDestroy() {
  if (HasLiveEntity()) Utility::DestroyEntity(entity_);
  ReleaseMaterials();
}

bool Logic::IsEnabled() {
  return connector && connector->IsEnabled();
}

void Logic::SetEnabled(bool isEnabled) {
  if (connector) connector->SetEnabled(isEnabled);
}

void Logic::SetAnimatorState(int id) {
  if (!entity_) return GpuAnimatorPlayer::SetAnimatorState(id);
  // The id is checked against the player's own table, so an unknown one is ignored, just as
  // SelectState does for the routine.
  if (HasLiveEntity() && FindState(animations, id)) Utility::PlayAnimationState(entity_, id);
}

void Logic::SetAttackLoopInterval(bool useLoopInterval, float attackInterval) {
  if (!entity_) return GpuAnimatorPlayer::SetAttackLoopInterval(useLoopInterval, attackInterval);
  if (HasLiveEntity()) {
    // The attack is looked up here because PrepareTable didn't store it for an entity.
    Utility::PlayStateLoopInterval(entity_, FindAttack(), useLoopInterval, attackInterval);
  }
}

void Logic::SetSpeedFactor(float value) {
  if (!entity_) return GpuAnimatorPlayer::SetSpeedFactor(value);
  // The value isn't kept in control_, so GetSpeedFactor goes on giving the earlier one, 1 from the
  // start.
  if (HasLiveEntity()) Utility::SetSpeedFactor(entity_, value);
}

void Logic::SetDissolve(float dissolve) {
  if (!entity_) GpuAnimatorPlayer::SetDissolve(dissolve);
}

void Logic::SetMaterialFloat(int shaderID, double value) {
  // A live entity is passed any shaderID, while the property block takes just the self light.
  if (HasLiveEntity()) return Utility::SetMaterialFloat(entity_, shaderID, value);
  if (shaderID != ShaderIDs::SelfLightColor) return;
  if (scenix::PropertyBlock* block = EditBlock()) SetSelfLight(*block, value);
}

void Logic::SetLayer(int layer) {
  if (!entity_) {
    for (const auto& renderer : renderers_) renderer->GetSceneObject()->SetLayer(layer);
  } else if (HasLiveEntity() && layer != layer_) {
    Utility::SetLayer(entity_, layer);
    layer_ = layer;
  }
}

namespace {
// The player's setters aren't virtual, so Logic's own versions have to be registered for calls by
// these names to reach the entity. A call through a GpuAnimatorPlayer pointer would change the
// player alone.
const auto kLogic = scenix::Register<Logic, GpuAnimatorPlayer>()
                        .Property<&Logic::GetSpeedFactor, &Logic::SetSpeedFactor>("speedFactor")
                        .Field<&Logic::connector>()
                        .Field<&Logic::name>()
                        .Field<&Logic::gameObject>()
                        .Field<&Logic::transform>()
                        .Property<&Logic::IsEnabled, &Logic::SetEnabled>("enabled")
                        .Method<&Logic::CreateInstance>()
                        .Method<&Logic::Awake>()
                        .Method<&Logic::OnEnable>()
                        .Method<&Logic::OnDisable>()
                        .Method<&Logic::OnDestroy>()
                        .Method<&Logic::SetAnimatorState>()
                        .Method<&Logic::SetAttackLoopInterval>()
                        .Method<&Logic::SetDissolve>()
                        .Method<&Logic::GenRuntimeECSMaterial>()
                        .Method<&Logic::SetMaterialFloat>()
                        .Method<&Logic::SetLayer>();
}

}  // namespace GPUAnimationBaker::Engine
