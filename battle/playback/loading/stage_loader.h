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

// Holds one object of a battle's stage, from Load to Unload. It comes from the pool, and is always
// a new copy of its template: a battle may be cut short at any moment, and what it did to its stage
// ends with that.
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
