/*
 * Lends out objects for cards to hang on and gives the box of each side in the world. Awake fills
 * the pool with the manager's own children, AllocJumpoutNode takes from its end, and
 * ReleaseJumpoutNode puts a node back for reuse.
 */
#include "battle/playback/layout/battle_jumpout_manager.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/layout/layout_positions.h"
#include "core/config/config.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

void BattleJumpoutManager::Awake() {
  BattleComponent::Awake();
  // With the option off the pool merely starts empty, and AllocJumpoutNode still works by making
  // nodes.
  if (!Base::Config::EnableJumpOut) return;
  for (size_t i = 0; i < GetTransform()->GetChildCount(); ++i) {
    jumpoutNodeCache.push_back(GetTransform()->GetChild(i)->GetSceneObject());
  }
}

// A negative Position counts as the lower side. `node` must not be null.
Bounds BattleJumpoutManager::GetJumpBounds(Ref<BattleActorNode> node) const {
  return CornersInWorld(node->Position >= kSidePositions ? upper : lower, *GetTransform());
}

Ref<Transform> BattleJumpoutManager::AllocJumpoutNode() {
  // Empty references go first, so that the entry taken below holds an object.
  std::erase(jumpoutNodeCache, nullptr);
  if (jumpoutNodeCache.empty()) {
    const auto made = SceneObject::Create("JumpNode")->GetTransform();
    made->SetParent(GetTransform(), false);
    return made;
  }
  const auto cached = jumpoutNodeCache.back();
  jumpoutNodeCache.pop_back();
  return cached->GetTransform();
}

// Release a node once per loan: a second release would list it twice and lend it to two users.
void BattleJumpoutManager::ReleaseJumpoutNode(Ref<Transform> jumpoutNode) {
  if (jumpoutNode) jumpoutNodeCache.push_back(jumpoutNode->GetSceneObject());
}

namespace {
const auto kBattleJumpoutManager = Register<BattleJumpoutManager, BattleComponent>()
                                       .Method<&BattleJumpoutManager::Awake>()
                                       .Method<&BattleJumpoutManager::GetJumpBounds>()
                                       .Method<&BattleJumpoutManager::AllocJumpoutNode>()
                                       .Method<&BattleJumpoutManager::ReleaseJumpoutNode>()
                                       .Field<&BattleJumpoutManager::upper>()
                                       .Field<&BattleJumpoutManager::lower>()
                                       .Field<&BattleJumpoutManager::jumpoutNodeCache>();
}  // namespace

}  // namespace Druv::Battle
