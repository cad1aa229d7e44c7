#pragma once

#include <cstdint>
#include <vector>

#include "engine/animation/animator.h"
#include "engine/draw/renderer.h"
#include "engine/entity/components.h"
#include "engine/entity/entity.h"
#include "engine/scene/scene_object.h"
#include "world/labels/held_text.h"

// The game's components of the engine's entities.
namespace Scenix::Entities {

using scenix::Entity;
using scenix::ShaderValue;

// The key of the template that an entity was made of.
struct AssetUnique {
  int32_t Value = 0;
};

// What of an entity is a scene object.
struct EntityGameObject {
  static EntityGameObject Of(scenix::Ref<scenix::SceneObject> go);

  scenix::Ref<scenix::SceneObject> go;
  std::vector<scenix::Ref<scenix::Animator>> animators;  // on it and below, also inactive ones
  std::vector<scenix::Ref<scenix::Renderer>> renderers;
};

// Names the transform that an entity follows to SyncTransformSystem. The default one is none.
struct TransformAccessEntity {
  int32_t Index = 0;
  int32_t Version = 0;
};

// The texture whose material of MaterialGcSystem an entity uses, by its instance id.
struct MaterialRef {
  int32_t Key = 0;
};

// The text of the atlas that a label holds.
struct VTFontCleanup {
  static constexpr bool kOutlivesEntity = true;
  Vendar::HeldText Text;
};

// Colours are packed into the bits of a float.
using SpriteColor = ShaderValue<"_SpriteColor", float>;
using SpriteFlipX = ShaderValue<"_SpriteFlipX", float>;
using SpriteFlipY = ShaderValue<"_SpriteFlipY", float>;
using SpriteEntityDrawMode = ShaderValue<"_SpriteDrawMode", float>;  // 1: tiled, 2: inside a mask
using SpriteRectParam = ShaderValue<"_SpriteRectParam", scenix::Vector4>;  // of its texture
using SpriteTileSize = ShaderValue<"_SpriteTileSize", float>;
using SpriteAnimationSpeed = ShaderValue<"_SpriteAnimationSpeed", float>;
using SpritePivotScale = ShaderValue<"_SpritePivotScale", scenix::Vector4>;  // pivot, then size
using SpriteFadeStartTime = ShaderValue<"_SpriteFadeStartTime", float>;
using SpriteBillBord = ShaderValue<"_SpriteBillBord", scenix::Vector2>;
using SpriteFitDynamicScaleX = ShaderValue<"_SpriteFitDynamicScaleX", float>;
using VTOutlineColor = ShaderValue<"_VTOutlineColor", float>;
using VTOutlineWidth = ShaderValue<"_VTOutlineWidth", float>;
using MaterialColor32 = ShaderValue<"_Color32", float>;
using GpuAnimatorSpeedFactor = ShaderValue<"_SpeedFactor", float>;

// Keeps its object, without the children, as a scene object when its template becomes entities.
class HybridTransKeep : public scenix::Component {};

// An entity as the 64 bits of a number, its index in the lower half, for the scripts' arrays. They
// only keep such a number; computing with it destroys it.
class EnityConversionUtility {
 public:
  static double EncodeEntityId(Entity entity);
  static Entity DecodeEntityId(double entityID);
};

}  // namespace Scenix::Entities
