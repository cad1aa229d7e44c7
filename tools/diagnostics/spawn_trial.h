#pragma once

#include <vector>

#include "engine/entity/entity.h"
#include "engine/scene/scene_object.h"

namespace global {

// Tries a template out as entities. Each command works a frame later.
class SpawnTest : public scenix::Component {
 public:
  void ClonePrefab();  // somewhere within 5 units of this object on each axis
  void DestroyAllClonedObjects();
  void DestroyLastClonedObject();

  void Start() override;  // makes the default world when there is none

  scenix::Ref<scenix::SceneObject> prefab;

 private:
  static const bool kSteps;

  scenix::Routine ClonePrefabCoroutine();
  scenix::Routine DestroyAllClonedObjectsCoroutine();
  scenix::Routine DestroyLastClonedObjectCoroutine();
  bool HasClones() const;  // warns when not

  std::vector<scenix::Entity> clonedObjects;
};

}  // namespace global
