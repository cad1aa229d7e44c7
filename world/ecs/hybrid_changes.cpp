/*
 * Applies changes to a hybrid that already exists, both to its entities and to the scene object
 * that it may have. Each public method does nothing when Exists is false; otherwise it changes the
 * animators, renderers or root transform where there are some, and writes the matching component
 * through HybridWorld. A state index is resolved through the entity's template: the state's name
 * goes to the animators as a trigger, and a play component begun from the same index goes to the
 * entities.
 */
#include <algorithm>
#include <bit>

#include "engine/base/log.h"
#include "engine/math/rotation.h"
#include "engine/math/scalar.h"
#include "world/ecs/hybrid_world.h"

namespace Scenix::Entities {

using scenix::LocalTransform;
using scenix::Ref;
using scenix::RenderFilterSettings;
using scenix::Vector3;
using Utility = EntityHybridUtility;
using namespace GPUAnimationBaker::Engine;

namespace {

// Calls `visit` with those of a hybrid's animators or renderers that are still there.
template <class T, class Visit>
void ForEachOfObject(Entity entity, std::vector<Ref<T>> EntityGameObject::*list,
                     const Visit& visit) {
  const EntityGameObject* part = HybridWorld::Get().FindObject(entity);
  if (part == nullptr) return;
  for (const Ref<T>& item : part->*list) {
    if (item) visit(*item);
  }
}

// The index is checked against the template's state names, so a bad one reaches no animator. With
// three names, 0 to 2 pass, while -1 and 3 return without a word.
void TellAnimators(Entity entity, int stateIdx, void (scenix::Animator::*tell)(std::string_view)) {
  const Utility::Template source = HybridWorld::Get().TemplateOf(entity);
  if (!source || stateIdx < 0 || stateIdx >= std::ssize(source->stateNames)) return;
  ForEachOfObject(entity, &EntityGameObject::animators, [&](scenix::Animator& animator) {
    (animator.*tell)(source->stateNames[stateIdx]);
  });
}

std::optional<GpuAnimatorPlayComponent> BeginState(Entity entity, int stateIdx) {
  return GpuAnimatorPlayComponent::Begin(HybridWorld::Get().StatesOf(entity), stateIdx);
}

// False when neither it nor a child is animated.
bool Play(Entity entity, const std::optional<GpuAnimatorPlayComponent>& play) {
  HybridWorld& hybrid = HybridWorld::Get();
  Entity first;
  // The walk only remembers the first holder, and the write follows once it is over.
  HybridWorld::ForHolders<GpuAnimatorState>(hybrid.store, entity, [&](Entity holder) {
    if (!first) first = holder;
  });
  // A state that could not be begun writes nothing, yet the result is still true when a holder was
  // found.
  if (first && play) hybrid.WriteAll(first, play->GetEncodeState());
  return bool(first);
}

}  // namespace

void Utility::PlayAnimationState(Entity entity, int stateIdx) {
  if (!HybridWorld::Get().Exists(entity)) return;
  TellAnimators(entity, stateIdx, &scenix::Animator::SetTrigger);
  Play(entity, BeginState(entity, stateIdx));
}

// Differs from PlayAnimationState only in clearing the trigger. The entities begin the state anew
// in both.
void Utility::ResetAnimationState(Entity entity, int stateIdx) {
  if (!HybridWorld::Get().Exists(entity)) return;
  TellAnimators(entity, stateIdx, &scenix::Animator::ResetTrigger);
  Play(entity, BeginState(entity, stateIdx));
}

void Utility::PlayStateLoopInterval(Entity entity, int attackID, bool useLoopInterval,
                                    float attackInterval) {
  if (!HybridWorld::Get().Exists(entity)) return;
  TellAnimators(entity, attackID, &scenix::Animator::SetTrigger);
  // The animators get the trigger of the attack either way, but without a loop interval the
  // entities begin state 0 instead.
  std::optional<GpuAnimatorPlayComponent> play = BeginState(entity, useLoopInterval ? attackID : 0);
  if (play && useLoopInterval) {
    // The fraction of a frame is cut off: at a sample rate of 30, an interval of 0.55 gives 16.5
    // and so 16 frames. The clamp then turns a negative interval into 0 and holds a long one at
    // kMostFrames.
    const int frames = scenix::TruncateToInt(attackInterval * GlobalConstants::SampleFrameRate);
    play->intervalNbrOfFrames = std::clamp<int>(frames, 0, GpuAnimatorPlayComponent::kMostFrames);
    play->loop = false;
  }
  // Warns only when neither side can show the state, that is with no animated holder and no scene
  // object. A pure scene object has no holder and is still fine.
  if (!Play(entity, play) && HybridWorld::Get().FindObject(entity) == nullptr) {
    scenix::Log::Warning("LinkedEntityGroup not found on PlayerState");
  }
}

void Utility::SetSpeedFactor(Entity entity, float value) {
  if (!HybridWorld::Get().Exists(entity)) return;
  ForEachOfObject(entity, &EntityGameObject::animators,
                  [&](scenix::Animator& animator) { animator.speed = value; });
  HybridWorld::Get().WriteAll(entity, GpuAnimatorSpeedFactor{value});
}

void Utility::SetEnable(Entity entity, bool enable) {
  if (!entity || !HybridWorld::Get().Exists(entity)) return;
  // The lambda captures by value, so it stays valid if Apply runs it after this call has returned.
  HybridWorld::Get().Apply([=](scenix::EntityStore& store) { store.SetEnabled(entity, enable); });
  if (const auto root = GetRootTransform(entity)) root->GetSceneObject()->SetActive(enable);
}

void Utility::SetActive(Entity entity, bool enable) {
  SetEnable(entity, enable);
}

void Utility::SetLayer(Entity entity, int layer) {
  if (!HybridWorld::Get().Exists(entity)) return;
  ForEachOfObject(entity, &EntityGameObject::renderers,
                  [&](scenix::Renderer& renderer) { renderer.GetSceneObject()->SetLayer(layer); });
  // Unlike SetEntitySortingOrder, this reports nothing when no RenderFilterSettings is found.
  HybridWorld::Get().EditAll<RenderFilterSettings>(entity,
                                                   [=](auto& filter) { filter.Layer = layer; });
}

// Only the entities are given the order; the renderers of the scene object keep theirs. For an
// entity that is gone the condition stops before EditAll, so there is no warning either.
void Utility::SetEntitySortingOrder(Entity entity, int sortingOrder) {
  const auto edit = [=](RenderFilterSettings& filter) { filter.SortingOrder = sortingOrder; };
  if (HybridWorld::Get().Exists(entity) &&
      !HybridWorld::Get().EditAll<RenderFilterSettings>(entity, edit)) {
    scenix::Log::Warning("RenderFilterSettings component not found on entity {0}", entity.index);
  }
}

void Utility::SetMaterialFloat(Entity entity, int shaderID, double value) {
  if (!HybridWorld::Get().Exists(entity) || shaderID != ShaderIDs::SelfLightColor) return;
  ForEachOfObject(entity, &EntityGameObject::renderers, [&](scenix::Renderer& renderer) {
    SetSelfLight(renderer.EditPropertyBlock(), value);
  });
  // The packed bits are put into the float as they are. A conversion by value would round them:
  // 16,777,217 would become 16,777,216.
  HybridWorld::Get().WriteAll(entity, MaterialColor32{std::bit_cast<float>(SelfLightBits(value))});
}

// The shader ID picks the property on the renderers only. The entities have one MaterialFloat4 for
// all IDs, so a second call with another ID overwrites the first one there.
void Utility::SetMaterialFloat4(Entity entity, int shaderID, float value1, float value2,
                                float value3, float value4) {
  if (!HybridWorld::Get().Exists(entity)) return;
  const scenix::Vector4 value(value1, value2, value3, value4);
  ForEachOfObject(entity, &EntityGameObject::renderers, [&](scenix::Renderer& renderer) {
    renderer.EditPropertyBlock().SetVector(shaderID, value);
  });
  HybridWorld::Get().WriteAll(entity, scenix::MaterialFloat4{value});
}

void Utility::SetPositon(Entity entity, float x, float y, float z) {
  if (!HybridWorld::Get().Exists(entity)) return;
  const Vector3 position(x, y, z);
  if (const auto root = GetRootTransform(entity)) root->SetLocalPosition(position);
  HybridWorld::Get().EditAll<LocalTransform>(entity,
                                             [=](auto& local) { local.Position = position; });
}

void Utility::SetLocalTransform(Entity entity, float posx, float posy, float posz,
                                double rotatePack, float scale) {
  if (!HybridWorld::Get().Exists(entity)) return;
  // Built once, so that the entities and the scene object get the same values. This replaces the
  // whole transform, where SetPositon keeps rotation and scale.
  const LocalTransform local{
      {posx, posy, posz}, scale, scenix::FromEuler(UnpackRotation(rotatePack))};
  if (const auto root = GetRootTransform(entity)) {
    root->SetLocalPosition(local.Position);
    root->SetLocalRotation(local.Rotation);
    root->SetLocalScale(Vector3(scale));
  }
  HybridWorld::Get().WriteAll(entity, local);
}

void Utility::AttachToTransform(Entity entity, Ref<scenix::Transform> transform) {
  if (!HybridWorld::Get().Exists(entity)) return;
  // Comes before the early return, because an entity without a scene object has to follow the
  // transform as well.
  HybridWorld::Get().Follow(entity, transform);
  const auto root = GetRootTransform(entity);
  if (!root) return;
  // Clears the object's own offset, rotation and scale, so that none of what it had before is
  // carried over to the new parent.
  root->SetLocalPosition(Vector3(0));
  root->SetLocalRotation(scenix::kNoRotation);
  root->SetLocalScale(Vector3(1));
  root->SetParent(transform, false);
}

void Utility::DettachFormTransform(Entity entity) {
  if (!HybridWorld::Get().Exists(entity)) return;
  HybridWorld::Get().Follow(entity, nullptr);
  if (const auto root = GetRootTransform(entity)) root->SetParent(nullptr);
}

}  // namespace Scenix::Entities
