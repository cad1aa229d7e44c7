// How a role gets its model and its node, and gives them up again.
#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_weapon_manager.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/audio/audio_source.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"
#include "pools/game_object_pool.h"
#include "pools/prefab_object_pool.h"

namespace Druv::Battle {

using namespace scenix;
using Base::GameObjectPool;

namespace {
const std::string& kCharacters = Base::CachedGameObjectPool::Cached_Type_Character;
}

// The shared pointer in the list keeps the role alive for as long as the list does.
void Role::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  taskList.value.push_back(shared_from_this());
}

bool Role::IsLoaded() {
  return loadingState == LoadingState::Loaded;
}

std::string Role::GetResourceName() {
  return res;
}

// Only a loaded role is skipped. A role without a resource name finishes within this call; any
// other asks the cache and finishes in TakeModel, whenever the answer comes.
void Role::Load() {
  if (IsLoaded()) return;
  if (res.empty()) {
    InternalLoad();
    loadingState = LoadingState::Loaded;
    return;
  }
  // TakeModel turns answers away while this is set, so a new request has to clear it first.
  isDefaultRes = false;
  loadingState = LoadingState::Loading;  // the cache may answer inside the request
  // The answer holds the role, so the role outlives the request. It also holds a copy of the name,
  // because `res` may be another one by then.
  const auto answer = [self = Shared(this), requested = res](const GameObjectPool::Object& object,
                                                             bool) {
    const bool isTaken = self->TakeModel(requested, dynamic_cast<SceneObject*>(object.Get()));
    // An object the role didn't take goes straight back to the cache, also when it is something
    // other than a SceneObject.
    if (!isTaken && object) GameObjectPool::ReleaseWithCache(kCharacters, object);
  };
  GameObjectPool::GetAsyncWithCache(kCharacters, res, "", answer, false);
}

// Returns true only if the role now keeps the model; otherwise the caller still has to give it
// back. The state is tested besides the name because Unload leaves `res` as it is when the loading
// hasn't ended. A late empty answer changes nothing for a role that is already loaded.
bool Role::TakeModel(const std::string& requested, Ref<SceneObject> model) {
  if (isDefaultRes || requested != res || loadingState == LoadingState::Unloaded) return false;
  if (model) {
    Attach(model);
  } else if (!IsLoaded()) {
    Log::Error("role {0} can't have its model {1}", id, res);
    if (roleProto)
      LoadDefault();
    else
      Attach(nullptr);  // its skills still have to play, and their hits to count
  }
  return static_cast<bool>(model);
}

void Role::LoadDefault() {
  if (!roleProto || isDefaultRes) return;
  const auto model = Base::PrefabObjectPool::Get(roleProto);
  // The flag is set after this call, not before: giving back the old model reads the flag to
  // choose its pool, then clears it. The detaching inside Attach finds neither model nor node and
  // returns early, so the flag survives.
  DetachKeepingPlace();
  isDefaultRes = true;
  Attach(model);
}

// The role counts as loaded before the scripts hear of it: they may clear the battle.
void Role::Attach(Ref<SceneObject> model) {
  DetachKeepingPlace();
  loadingState = LoadingState::Loaded;
  if (model) {
    model->SetActive(true);
    if (const auto card = model->GetComponent<Card>()) card->Renew();
  }
  Guard([&] { InternalLoad(model); });
}

// InternalUnload clears the name, the position and the master, but FindNode needs the last two for
// the next model. They are copied first and put back afterwards.
void Role::DetachKeepingPlace() {
  if (!roleGO && !node) return;
  const auto place = std::tuple(res, position, master);
  InternalUnload();
  std::tie(res, position, master) = place;
}

// With a master the position counts among the summoned nodes, without one among the actors' nodes.
// A link missing on the way gives null.
Ref<BattleActorNode> Role::FindNode() const {
  const auto hub = player ? player->hub : nullptr;
  if (!hub) return nullptr;
  if (master) return hub->weaponManager ? hub->weaponManager->GetSummonedNode(position) : nullptr;
  return hub->actorManager ? hub->actorManager->GetBattleActionNode(position) : nullptr;
}

// For a role without a resource name: its own id, not its position, selects the summoned node.
// `player` must be set.
void Role::InternalLoad() {
  const auto hub = player->hub;
  if (!hub || !hub->weaponManager) return;
  node = hub->weaponManager->GetSummonedNode(static_cast<int32_t>(id));
  if (node) TakeNode();
}

// `go` may be null: the role then still takes its node and fills its bar, but the player isn't
// told of a loaded role. Without a node the model is still kept in `roleGO`, so that it can be
// given back later.
void Role::InternalLoad(Ref<SceneObject> go) {
  roleGO = go;
  node = FindNode();
  if (!node) {
    Log::Error("Node is null!，position={0},player.hub = {1}\nid={2}，pos={3}，res={4}", position,
               player && player->hub ? player->hub->GetName() : "", id, position, res);
  } else if (go) {
    node->EnableSimpleShadow(isSimpleShadow);
    node->AttachActor(go, true, player->GetUseMeshSimplify());
    node->AutoAssignRenderOrder();
  }
  if (go) go->SetActive(true);
  if (node) TakeNode();
  if (const auto hud = GetHud()) hud->SetData(hudData);
  SavePlayState();  // it may arrive after the loading's end
  if (player && go) player->RoleLoaded(Shared(this));
}

// The director and the audio source sit on the node's object, not on the model, so a role without
// a model has them too.
void Role::TakeNode() {
  node->role = Shared(this);
  director = node->GetSceneObject()->GetComponent<Director>();
  audio = node->GetSceneObject()->GetComponent<AudioSource>();
}

// The state changes first, so an answer still on its way is refused. Only a role that was loaded
// has anything to take apart, and a second call does nothing.
void Role::Unload() {
  if (std::exchange(loadingState, LoadingState::Unloaded) == LoadingState::Loaded) InternalUnload();
}

void Role::InternalUnload() {
  if (const auto hud = GetHud()) hud->SetData(nullptr);
  // While the card is still there: the clips of a running skill put its looks back as they end.
  if (const auto used = std::exchange(director, nullptr)) used->SetTimeline(nullptr);
  if (const auto card = GetCard(); card && roleGO) {
    card->MarkResetting(CardResetting::CardColor);
    card->MarkResetting(CardResetting::SortingLayer);
    node->Reset();
    node->ResetRenderOrder();
    node->DettachActor();
  }
  GiveBackModel();
  start_.place.reset();
  start_.model = nullptr;
  // The node points back at the role, so this link is cut while the node is still known.
  if (node) node->role = nullptr;
  res.clear();
  audio = nullptr;
  node = nullptr;
  position = 0;
  master = nullptr;
}

// The model must return to the pool it came from, and only `isDefaultRes` tells which. Both fields
// are emptied before the release, so a second call gives nothing back twice.
void Role::GiveBackModel() {
  const auto model = std::exchange(roleGO, nullptr);
  const bool isDefault = std::exchange(isDefaultRes, false);
  if (!model) return;
  if (isDefault)
    Base::PrefabObjectPool::Release(model, false);
  else
    GameObjectPool::ReleaseWithCache(kCharacters, model);
}

namespace {
// InternalLoad has two forms, so each is picked by its signature.
const auto kLoading = Extend<Role>()
                          .Method<&Role::Load>()
                          .Method<&Role::Unload>()
                          .Method<&Role::IsLoaded>()
                          .Method<&Role::CollectLoadingTask>()
                          .Method<&Role::GetResourceName>()
                          .Method<&Role::LoadDefault>()
                          .Method<Overload<void()>(&Role::InternalLoad)>()
                          .Method<Overload<void(Ref<SceneObject>)>(&Role::InternalLoad)>()
                          .Method<&Role::InternalUnload>();
}  // namespace

}  // namespace Druv::Battle
