#pragma once

#include <cstdint>
#include <string>

#include "battle/playback/loading/loading_task.h"
#include "engine/object/ref.h"

namespace scenix {
class SceneObject;
}

namespace Druv::Battle {

class BattlePlayer;

// Borrows one object of a battle's stage from the pool, from Load to Unload.
class StageLoader : public LoadingTask {
 public:
  bool IsLoaded() override;
  std::string GetResourceName() override;

  scenix::Ref<BattlePlayer> player;
  std::string path;  // it stays for further loads
  LoadingState loadingState = LoadingState::Unloaded;

 protected:
  using Object = scenix::Ref<scenix::SceneObject>;

  // Asks for `path`, unless it is loading or loaded.
  void Request();
  // Sets up what has arrived. Throws Error when it is of no use.
  virtual void Take(Object object) = 0;
  void GiveBack(Object& object);

 private:
  bool Arrive(uint32_t request, Object object);

  uint32_t request_ = 0;  // the number of the one whose answer counts
};

}  // namespace Druv::Battle
