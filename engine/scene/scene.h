#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/object/ref.h"
#include "engine/scene/sibling_list.h"

namespace scenix {

class SceneObject;
class Transform;

// The objects of one loaded scene, or of the special one that holds what survives scene changes.
// There is always an active scene; before the first load it is an empty one without a name.
class Scene {
 public:
  static Scene& Active();
  static Scene& Kept();
  // All scenes whose objects run, the kept one last.
  static std::vector<Scene*> All();

  // Puts objects that are in no scene at the root; their callbacks run.
  void Enter(std::span<const Ref<SceneObject>> objects);
  // Ends every object.
  void End();

  std::string name;
  SiblingList roots;
};

}  // namespace scenix
