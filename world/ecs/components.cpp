/*
 * Collects the animators and renderers found on a scene object and below it, and carries an entity
 * through a double and back for the scripts. The registrations at the end run as initialisers of
 * constants, when the program starts.
 */
#include "world/ecs/components.h"

#include <bit>

#include "engine/object/register.h"

namespace Scenix::Entities {

EntityGameObject EntityGameObject::Of(scenix::Ref<scenix::SceneObject> go) {
  return {go, go->GetComponentsInChildren<scenix::Animator>(scenix::Include::Inactive),
          go->GetComponentsInChildren<scenix::Renderer>(scenix::Include::Inactive)};
}

static_assert(std::endian::native == std::endian::little, "an entity's index is its lower half");

// The bits are copied, not the value: the entity with index 5 does not become 5.0. bit_cast
// compiles only while both types have the same size.
double EnityConversionUtility::EncodeEntityId(Entity entity) {
  return std::bit_cast<double>(entity);
}

Entity EnityConversionUtility::DecodeEntityId(double entityID) {
  return std::bit_cast<Entity>(entityID);
}

namespace {

const auto kMarker = scenix::Register<HybridTransKeep, scenix::Component>();

const auto kPart = scenix::Register<EntityGameObject>()
                       .Field<&EntityGameObject::go>()
                       .Field<&EntityGameObject::animators>()
                       .Field<&EntityGameObject::renderers>();

const auto kConversion = scenix::Register<EnityConversionUtility>()
                             .Method<&EnityConversionUtility::EncodeEntityId>()
                             .Method<&EnityConversionUtility::DecodeEntityId>();

}  // namespace

}  // namespace Scenix::Entities
