/*
 * Fetches one stage object from the pool asynchronously and makes sure that only the answer to the
 * newest request is used. Request numbers each request; the answer goes through Arrive, which
 * hands the object to the derived class's Take and settles on Loaded, or on Unloaded with failed_
 * set. GiveBack returns the object and makes the loader ready for another Request.
 */
#include "battle/playback/loading/stage_loader.h"

#include "battle/playback/player/battle_player.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using namespace scenix;
using Base::GameObjectPool;

bool StageLoader::IsLoaded() {
  return loadingState == LoadingState::Loaded;
}

std::string StageLoader::GetResourceName() {
  return path;
}

namespace {
// At the end of the frame: the rest of the battle still takes back what it has put into it.
void GiveBackForGood(const GameObjectPool::Object& object) {
  GameObjectPool::Release(object);
  Destroy(object);
}
}  // namespace

void StageLoader::Request() {
  if (loadingState != LoadingState::Unloaded) return;
  // An empty path fails at once without asking the pool, and the state stays Unloaded.
  failed_ = path.empty();
  if (failed_) return;
  loadingState = LoadingState::Loading;
  // The answer carries its own number. If request 1 is given back and request 2 made before the
  // first answer comes, 1 no longer matches request_ and is refused.
  const auto answer = [self = Shared(this), request = ++request_](
                          const GameObjectPool::Object& object, bool) {
    const bool isTaken = self->Arrive(request, dynamic_cast<SceneObject*>(object.Get()));
    // A refused object has no other owner here, so it has to go back at once.
    if (!isTaken && object) GiveBackForGood(object);
  };
  GameObjectPool::GetAsync(path, "", answer, false);
}

bool StageLoader::Arrive(uint32_t request, Object object) {
  // The state is checked as well because GiveBack leaves request_ alone: without a newer request a
  // late answer would still match by number.
  if (request != request_ || loadingState != LoadingState::Loading) return false;
  failed_ = !object || !player || !Guard([&] { Take(object); });
  loadingState = failed_ ? LoadingState::Unloaded : LoadingState::Loaded;
  return !failed_;
}

void StageLoader::GiveBack(Object& object) {
  if (object) GiveBackForGood(object);
  // This clears the caller's own reference, so giving back twice releases the object once.
  object = nullptr;
  loadingState = LoadingState::Unloaded;
  failed_ = false;
}

namespace {
const auto kStageLoader = Register<StageLoader, LoadingTask>()
                              .Method<&StageLoader::IsLoaded>()
                              .Method<&StageLoader::GetResourceName>()
                              .Field<&StageLoader::player>()
                              .Field<&StageLoader::path>()
                              .Field<&StageLoader::loadingState>();
}  // namespace

}  // namespace Druv::Battle
