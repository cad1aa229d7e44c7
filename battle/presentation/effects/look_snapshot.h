#pragma once

#include <vector>

#include "battle/presentation/effects/transform_snapshot.h"
#include "engine/draw/material.h"
#include "engine/draw/renderer.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

// Where an object stands and what its renderers show, to put both back later. Of their materials it
// keeps which they are, not their values.
class LookSnapshot {
 public:
  explicit LookSnapshot(scenix::Ref<scenix::SceneObject> root);
  void Restore() const;  // passes over what has ended

 private:
  struct Part {
    scenix::Ref<scenix::Renderer> renderer;
    std::vector<scenix::Ref<scenix::Material>> materials;
    scenix::Color tint;  // of a sprite
  };

  scenix::Ref<scenix::SceneObject> root_;
  TransformSnapshot place_;
  std::vector<Part> parts_;
};

}  // namespace Druv::Battle
