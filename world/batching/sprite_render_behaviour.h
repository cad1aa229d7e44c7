#pragma once

#include <string>

#include "engine/draw/material.h"
#include "engine/draw/sprite.h"
#include "engine/scene/component.h"
#include "world/batching/store/entity_indexer.h"
#include "world/batching/store/gpu_sprite_render_data.h"
#include "world/batching/world.h"

namespace global {

// Shows its object as a sprite of the batching world: while it is enabled it has an entity there,
// which gets its settings in each frame.
class SpriteRenderBehaviour : public scenix::Component {
 public:
  enum class DrawModeType { Simple, Tiled };

  Entities::Entity entity;
  scenix::Ref<scenix::Sprite> sprite;
  scenix::Color color;
  bool flipX = false;
  bool flipY = false;
  DrawModeType drawMode = DrawModeType::Simple;
  scenix::Ref<scenix::Material> material;
  std::string sortingLayer = "Default";
  int orderInLayer = 0;
  float tiledWidth = 0;  // when it is tiled, these two are its object's scale; 0 counts as 1
  float tiledHeight = 0;
  scenix::Vector4 animationSpeed{0};

  void OnEnable() override;
  void Update() override;
  void OnDisable() override;

 private:
  Entities::GpuSpriteRenderData Describe() const;
  void DropEntity();

  scenix::Ref<Entities::World> world_;    // that the entity is of
  scenix::Ref<scenix::Texture> texture_;  // it can't change
};

}  // namespace global
