/*
 * Answers questions about a hybrid without changing it. Names and their numbers come from the
 * template, linked entities and settings from the store, and transforms and components from the
 * scene object. A lookup that fails gives an empty, null or default result, and only those for a
 * label's style also log why. Two conversions, for packed rotations and for colours, need no
 * entity at all.
 */
#include <cmath>

#include "engine/base/log.h"
#include "engine/physics/colliders.h"
#include "world/batching/sprite_codes.h"
#include "world/ecs/hybrid_world.h"

namespace Scenix::Entities {

using scenix::Log;
using scenix::Ref;
using Utility = EntityHybridUtility;
using namespace GPUAnimationBaker::Engine;

namespace {

// Of the entity's template; none without one.
std::vector<std::string> NamesOf(Entity entity, std::vector<std::string> EntiyRefCount::*names) {
  const Utility::Template source = HybridWorld::Get().TemplateOf(entity);
  return source ? (*source).*names : std::vector<std::string>();
}

// Gives the names consecutive numbers from `first` on. Child names start at 1, while animation
// states start at 0, as the methods that play them expect.
Utility::Indices Numbered(const std::vector<std::string>& names, int first) {
  Utility::Indices indices;
  for (const std::string& name : names) indices.Set(name, first++);
  return indices;
}

// A template without an object part and a missing template are logged with different words.
Ref<Vendar::VTTextComp> StyleOf(const Utility::Template& source, std::string_view caller) {
  if (source && source->goPart.go) return source->goPart.go->GetComponent<Vendar::VTTextComp>();
  Log::Error("{0} failed: the template {1}", caller, source ? "has no labels" : "has no instances");
  return nullptr;
}

}  // namespace

Utility::Indices Utility::GetEntityChildNameIndex(Entity entity) {
  Indices indices;
  int place = 0;
  for (const std::string& name : NamesOf(entity, &EntiyRefCount::entityChildNames)) {
    // The first of several equal names keeps it, and a later one gets its place from 0 appended,
    // while the numbers count from 1. Icon, Bar, Icon become Icon 1, Bar 2 and Icon2 3.
    indices.Set(indices.Contains(name) ? name + std::to_string(place) : name, place + 1);
    ++place;
  }
  return indices;
}

scenix::SharedRef<Utility::Indices> Utility::GetEntityChildNameIndexDict(Entity entity) {
  return std::make_shared<Indices>(GetEntityChildNameIndex(entity));
}

Utility::Indices Utility::GetGOChildNameIndex(Entity entity) {
  return Numbered(NamesOf(entity, &EntiyRefCount::goChildNames), 1);
}

Utility::Indices Utility::GetEntityAnimationStates(Entity entity) {
  return Numbered(NamesOf(entity, &EntiyRefCount::stateNames), 0);
}

Entity Utility::GetChild(Entity entity, int i) {
  const auto* linked = HybridWorld::Get().store.Find<scenix::LinkedEntities>(entity);
  if (linked == nullptr || i < 0 || i >= std::ssize(linked->entities)) return {};
  return linked->entities[i];
}

scenix::RenderFilterSettings Utility::GetRenderFilterSettings(Entity entity) {
  // The entity's own settings win over those of the linked entity at index 1. When neither has
  // any, the caller gets default settings and cannot tell them from real ones.
  for (const Entity holder : {entity, GetChild(entity, 1)}) {
    if (const auto* filter = HybridWorld::Get().store.Find<scenix::RenderFilterSettings>(holder)) {
      return *filter;
    }
  }
  return {};
}

// Encodes the start of the given state, not what the entity is playing at present.
GpuAnimatorState Utility::GetGpuAnimatorState(Entity entity, int stateIdx) {
  const auto play = GpuAnimatorPlayComponent::Begin(HybridWorld::Get().StatesOf(entity), stateIdx);
  return play ? play->GetEncodeState() : GpuAnimatorState();
}

Ref<scenix::Transform> Utility::GetRootTransform(Entity entity) {
  const EntityGameObject* part = HybridWorld::Get().FindObject(entity);
  return part != nullptr ? part->go->GetTransform() : nullptr;
}

Ref<scenix::Transform> Utility::GetChildTransform(Entity entity, int i) {
  const Ref<scenix::Transform> root = GetRootTransform(entity);
  // The cast turns a negative index into a huge one, so this one comparison refuses -1 as well as
  // an index past the end.
  return root && static_cast<size_t>(i) < root->GetChildCount() ? root->GetChild(i) : nullptr;
}

Ref<scenix::Component> Utility::GetChildComponent(Entity entity, int i, const scenix::Class& type) {
  const Ref<scenix::Transform> child = GetChildTransform(entity, i);
  return child ? child->GetSceneObject()->GetComponent(type) : nullptr;
}

void Utility::GetColliderSize(Entity entity, float& x, float& y, float& z) {
  const EntityGameObject* part = HybridWorld::Get().FindObject(entity);
  const auto collider =
      part != nullptr ? part->go->GetComponentInChildren<scenix::Collider>() : nullptr;
  // The outputs are written in every case, with zeros when there is no object or no collider.
  const scenix::Vector3 extents = collider ? collider->GetBounds().extents : scenix::Vector3(0);
  x = extents.x;
  y = extents.y;
  z = extents.z;
}

// Expects the label itself: it goes up to the label's parent, takes the key there and asks the
// object part of that template for the style. The first link that is missing ends the search with
// a message of its own.
Ref<Vendar::VTTextComp> Utility::GetVTTextCompFromEntity(Entity entity) {
  const HybridWorld& hybrid = HybridWorld::Get();
  const auto* parent = hybrid.store.Find<scenix::Parent>(entity);
  const auto* key = parent != nullptr ? hybrid.store.Find<AssetUnique>(parent->Value) : nullptr;
  if (parent == nullptr) {
    Log::Warning("GetVTTextCompFromEntity: Entity {0} does not have Parent component",
                 entity.index);
  } else if (key == nullptr) {
    Log::Warning("GetVTTextCompFromEntity: Parent entity {0} does not have AssetUnique component",
                 parent->Value.index);
  } else if (const Template source = hybrid.FindTemplate(key->Value)) {
    return StyleOf(source, "GetVTTextCompFromEntity");
  } else {
    Log::Warning("GetVTTextCompFromEntity: No EntiyRefCount found for assetUnique {0}", key->Value);
  }
  return nullptr;
}

// Searches by instance ID only, so a template that was made under another key is not found this
// way.
Ref<Vendar::VTTextComp> Utility::GetVTTextCompFromRuntimeObject(Object prefabGameObject) {
  return StyleOf(HybridWorld::Get().FindTemplate(prefabGameObject.GetInstanceId()),
                 "GetVTTextCompFromRuntimeObject");
}

scenix::Vector3 Utility::UnpackRotation(double packed) {
  constexpr double kField = 100'000;
  // Each angle is a field of five decimal digits in hundredths, with z at the top, x in the middle
  // and y at the bottom. 45,000,900,018,000 splits into 4500, 09000 and 18000, which gives x 90, y
  // 180 and z 45. All fifteen digits fit exactly into a double.
  return scenix::Vector3(std::fmod(std::trunc(packed / kField), kField), std::fmod(packed, kField),
                         std::trunc(packed / (kField * kField))) /
         100.f;
}

float Utility::EncodeColorToFloat(const scenix::Color& color) {
  // Channels outside 0 to 1 are held at the nearer end before they are packed. The leading colons
  // are needed to reach the free function, since this method has the same name.
  return ::Entities::EncodeColorToFloat(glm::clamp(ToVector(color), 0.f, 1.f));
}

}  // namespace Scenix::Entities
