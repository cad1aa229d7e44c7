/*
 * Makes a named object for a singleton component and hangs it below one shared holder, which is
 * created when the search by path finds none.
 */
#include "world/shell/behv_singleton.h"

namespace Druv::Script {

using scenix::SceneObject;

scenix::Ref<SceneObject> CreateSingletonObject(std::string_view name) {
  constexpr std::string_view kHolderPath = "/UIRoot/ZefContainer/BehvSingleton";
  const auto object = SceneObject::Create(name);
  auto holder = SceneObject::Find(kHolderPath);
  if (!holder) holder = SceneObject::Create(kHolderPath);
  object->GetTransform()->SetParent(holder->GetTransform());
  return object;
}

}  // namespace Druv::Script
