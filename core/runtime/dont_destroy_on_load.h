#pragma once

#include <string>
#include <unordered_map>

#include "core/runtime/static_cleanup.h"
#include "engine/scene/component.h"

namespace Druv::Base {

// Keeps its object when the scene changes. With a tag there is one such object for the tag: a
// second one, of a scene that was loaded again, ends at once.
class DontDestroyOnLoad : public scenix::Component, public IStaticCleanup {
 public:
  std::string SingeTag;  // set in the scene

  void Awake() override;
  void OnDestroy() override;

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  static inline std::unordered_map<std::string, scenix::Ref<scenix::SceneObject>> dic;
};

}  // namespace Druv::Base
