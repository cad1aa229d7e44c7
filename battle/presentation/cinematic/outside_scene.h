#pragma once

#include <memory>
#include <string>

#include "engine/base/delegate.h"
#include "engine/scene/scene_object.h"

namespace scenix {
class Camera;
class Director;
}  // namespace scenix
namespace GenericObjectPool {
class GameObjectInfo;
}
namespace Druv::Base {
class AssetLoader_Loader;
}

namespace Druv::Battle {

// The place, away from the battle, where the cinematic of an ultimate skill stands while its camera
// films it. It holds one at a time. Main thread.
class BattleOutsideScene : public scenix::Component {
 public:
  // The director is disabled. Either may be absent.
  using LoadedCallback =
      scenix::Delegate<void(scenix::Ref<scenix::Director> dir, scenix::Ref<scenix::Camera> cam)>;

  void Awake() override;
  void OnDestroy() override;

  // No answer comes for a template that can't be had, nor after UnloadSkill.
  void LoadSkill(const std::string& res, const LoadedCallback& callback);
  void SetInfo(scenix::Ref<scenix::SceneObject> obj, const LoadedCallback& callback);  // at once
  void UnloadSkill();

  static inline scenix::Ref<BattleOutsideScene> instance;

  scenix::Ref<scenix::Camera> m_camera;
  double loadStartTime = 0;  // real time; 0: no load is wanted
  scenix::Ref<scenix::SceneObject> targetObject;
  scenix::SharedRef<Base::AssetLoader_Loader> _Loader;
  std::string resPath;
  scenix::SharedRef<GenericObjectPool::GameObjectInfo> objectInfo;

 private:
  void TakeLoaded(const Base::AssetLoader_Loader& loader, const LoadedCallback& callback);
  void GiveBackCinematic();
  void DropLoader();
};

}  // namespace Druv::Battle
