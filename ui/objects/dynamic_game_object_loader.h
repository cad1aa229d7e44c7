#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pools/load_game_object_loader.h"

namespace Druv::UI {

// Puts a copy of the main object of each of its bundles below its own object, from Load to Unload.
// It does neither by itself, not even at its end.
class DynamicGameObjectLoader : public scenix::Component {
 public:
  using Loaded =
      scenix::Delegate<void(const std::string& abName, const scenix::Ref<scenix::SceneObject>& go)>;

  void Load();  // once, until Unload
  void LoadAssets();
  void LoadAbAsset(int index, const Loaded& loadedCallback);
  void OnAbGoLoaded(const std::string& abName,
                    const scenix::Ref<scenix::SceneObject>& targetObject);
  void Unload();
  void UnloadAbAndClearGos();

  static void SetLayer(const scenix::Ref<scenix::SceneObject>& go, int layer);  // and below

  std::vector<std::string> abnames;
  float delayLoadTime = 0;  // screens store these two; nothing reads them
  float delayTickerId = -1;
  bool isInit = false;           // the objects are wanted
  bool flowParentLayer = false;  // they get its object's layer

 private:
  std::vector<scenix::SharedRef<Base::BaseLoadGameObject_Loader>> LoadGameObject_Loaders;
};

}  // namespace Druv::UI
