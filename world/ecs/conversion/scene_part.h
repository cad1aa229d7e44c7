#pragma once

#include <string>
#include <vector>

#include "engine/scene/scene_object.h"

namespace Scenix::Entities {

// What of a template stays a scene object when the rest becomes entities. It is made at the first
// need, and waits below an inactive object "HybridPrefab" that survives scene changes; so none of
// its components wakes before it is copied.
class ScenePart {
 public:
  explicit ScenePart(scenix::Ref<scenix::SceneObject> source) : source_(source) {}

  // Of the two kinds of templates whose whole tree of transforms the scripts rely on.
  bool KeepsTransformTree() const;

  scenix::Ref<scenix::SceneObject> GetOrCreate();
  void KeepText(scenix::Ref<scenix::SceneObject> text);
  // Adds the first active collider and the objects marked with HybridTransKeep; or becomes the
  // whole tree, with texts as its only renderers. Absent when there was nothing to keep.
  scenix::Ref<scenix::SceneObject> Finish();

  const std::vector<std::string>& GetChildNames() const noexcept { return childNames_; }

 private:
  void CopyTree();
  void CopyColliderAndMarked();

  scenix::Ref<scenix::SceneObject> source_;
  scenix::Ref<scenix::SceneObject> part_;
  std::vector<std::string> childNames_;
};

}  // namespace Scenix::Entities
