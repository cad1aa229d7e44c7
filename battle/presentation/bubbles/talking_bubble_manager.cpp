/*
 * Creates, places and ends the bubbles of a battle. Those of the layout are indexed by node in
 * Awake and then only filled, shown and hidden. Spoken lines and skill panels are copies that
 * destroy themselves, while the introduction is borrowed from a pool, one at a time. `bubbleGo`
 * and `actorNode` tell which card is open and for whom, and DestroyBattleIntroductionBubble gives
 * up both. The overloads of Show that take a node choose a template and a place and pass them to
 * those that take a template.
 */
#include "battle/presentation/bubbles/talking_bubble_manager.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/bubbles/introduction_bubble.h"
#include "battle/presentation/bubbles/skill_detail_bubble.h"
#include "battle/presentation/bubbles/static_bubble.h"
#include "battle/presentation/bubbles/talking_bubble.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "battle/presentation/hud/canvas_point.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/draw/camera.h"
#include "engine/draw/sprite.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using namespace scenix;
using Base::GameObjectPool;
using Base::PoolType;
using BubbleState = BattleIntroductionBubble::BubbleState;
using Manager = BattleTalkingBubbleManager;

void Manager::Awake() {
  BattleComponent::Awake();
  JoinScalers();
  IndexStaticBubbles();
}

void Manager::Start() {
  if (hub && hub->input) hub->input->RegisterOnClickHandler(Bind<&Manager::OnClick>(Ref(this)));
}

void Manager::NotifyBattleBegin() {
  ignoreClick = false;
}

// From here on OnClick returns false at once. An introduction that is open stays until something
// else closes it.
void Manager::NotifyBattleEnd() {
  ignoreClick = true;
}

void Manager::Clear() {
  // The list is emptied before the walk and each routine is stopped, so no Play is left to take
  // its bubble off the list or to destroy the object again.
  for (const auto& bubble : std::exchange(dynamicBubbles, {})) {
    if (!bubble) continue;
    bubble->StopAllRoutines();
    Destroy(bubble->GetSceneObject());
  }
  DestroyBattleIntroductionBubble();
}

Ref<UIRectangle> Manager::InstantiateUI(Template obj) {
  const auto copy = SceneObject::Instantiate(obj, GetTransform());
  // The template's own scale is dropped here.
  copy->GetTransform()->SetLocalScale(Vector3(1));
  return UIRectangle::GetOrAdd(copy);
}

void Manager::PlaceAt(Template bubble, const Vector3& pos) {
  if (hub) PinToWorld(UIRectangle::GetOrAdd(bubble), pos, hub->battleCamera);
}

// ---- Static bubbles ----

void Manager::IndexStaticBubbles() {
  if (!hub || !hub->actorManager) return;
  const ActorNodes& nodes = hub->actorManager->nodeList;
  for (const auto& bubble : staticBubbles) {
    // The name ties a bubble to a node. With eight nodes, "Bubble_3" belongs to nodeList[3], while
    // "Bubble_8", "Bubble_x" and "My_Bubble_3" belong to none.
    const auto words = Split(bubble ? bubble->GetName() : "", '_');
    const int32_t index = words.size() == 2 ? ParseInt32(words[1]).value_or(-1) : -1;
    const Node node =
        index < 0 || index >= std::ssize(nodes) ? nullptr : nodes[static_cast<size_t>(index)];
    // Several bubbles may share a node: "A_3" and "B_3" end up in the same list.
    if (node) staticBubbleIndex[node].push_back(bubble);
  }
}

void Manager::LayoutLoaded() {
  for (const auto& bubble : Walk(staticBubbles)) {
    // When there is no text for the id, Show hides the bubble.
    if (bubble) bubble->Show(BattleEvent::OnRequireBubbleText.Ask(bubble->bubbleId));
  }
}

void Manager::InitializeAfterLoad() {
  // Hides what LayoutLoaded may have shown for a node without a card. In the opposite order, Show
  // would switch such a bubble on again.
  for (const auto& [node, bubbles] : Walk(staticBubbleIndex)) {
    if (node && !node->card) SetStaticBubbleActive(node, false);
  }
}

void Manager::NotifyDead(uint32_t id) {
  const auto role = player ? player->GetRole(id, true) : nullptr;
  if (role && role->node) SetStaticBubbleActive(role->node, false);
}

void Manager::Reset() {
  for (const auto& bubble : Walk(staticBubbles)) {
    // This also brings back bubbles that were hidden for a dead hero, a missing card or a missing
    // text; hiding them again is left to the methods above.
    if (bubble) bubble->GetSceneObject()->SetActive(true);
  }
}

void Manager::SetStaticBubbleActive(Node node, bool active) {
  const StaticBubbles* bubbles = staticBubbleIndex.Find(node);
  if (bubbles == nullptr) return;
  // Walks a copy, so that the loop stays valid should switching an object change the index.
  for (const auto& bubble : std::vector(*bubbles)) {
    if (bubble) bubble->GetSceneObject()->SetActive(active);
  }
}

// ---- Lines ----

void Manager::Show(Node node, Text text) {
  // The card is needed for its anchor point, which is where the line appears.
  if (!collection || !node || !node->card) return;
  Show(collection->SelectTalkingBubble(node->bubbleStyle, player->random), text,
       node->card->GetAnchorPoint());
}

void Manager::Show(Template bubble, Text text, const Vector3& pos) {
  // Tested before the copy is made, so an empty line leaves no object behind.
  if (!bubble || text.empty()) return;
  const auto copy = InstantiateUI(bubble)->GetSceneObject();
  const auto line = copy->GetComponent<BattleTalkingBubble>();
  // Has to be set before Show, because Play uses the manager from its first statement on.
  line->manager = this;
  PlaceAt(copy, pos);
  line->Show(text);
}

// ---- The introduction ----

bool Manager::OnClick(Vector2 pos) {
  if (ignoreClick || !hub || !hub->battleCamera || !hub->actorManager) return false;
  const Camera& camera = *hub->battleCamera;
  // A tap has no depth of its own, so the near clip distance of the camera serves as the third
  // coordinate.
  const Node node =
      hub->actorManager->GetNodeAtPosition(camera.ScreenToWorld({pos, camera.nearClip}));
  // A tap beside the nodes closes the open card. A tap on the node whose card is open leads that
  // card on, which Show decides by `actorNode`.
  if (node)
    Show(node, static_cast<int32_t>(BubbleState::STATE_INTRADUCTION), "");
  else
    DestroyBattleIntroductionBubble();
  // True for any node that was hit, even if Show opens nothing for it, for instance because its
  // hero is dead.
  return static_cast<bool>(node);
}

void Manager::Show(Node node, int32_t state, Text tipStr) {
  const auto role = node ? node->role : nullptr;
  // Closes whichever card is open, even that of another hero.
  if (!role || role->IsDead()) return DestroyBattleIntroductionBubble();
  // For the same node `state` and `tipStr` don't count, and the open card takes its next step. The
  // step after the hero's words closes it and clears `actorNode`, so one more tap opens the card
  // anew.
  if (node == actorNode) {
    if (const auto open = GetOpenIntroduction()) open->SwitchState();
    return;
  }
  // Leaves an open card of another hero as it is, since nothing has been closed up to here.
  if (!collection || !node->card || !role->bubbleData->valid) return;
  Show(collection->SelectIntroductionBubble(node->bubbleStyle), role->bubbleData,
       node->card->GetAnchorPoint(), state, tipStr);
  // Has to come after the call, which begins by closing the old card and thereby clears
  // `actorNode`.
  actorNode = node;
}

void Manager::ShowInLocalization(Node node, int32_t state, Text tipStr) {
  Show(node, state, tipStr);
}

void Manager::Show(Template bubble, const SharedRef<BattleBubbleData>& data, const Vector3& pos,
                   int32_t state, Text tipStr) {
  // `bubbleGo` has room for one card, so the old one is given back before the field is
  // overwritten.
  DestroyBattleIntroductionBubble();
  bubbleGo = TakeAsNew(bubble, PoolType::IntroductionBubble, GetTransform());
  const auto open = GetOpenIntroduction();
  // What was taken stays in `bubbleGo` even then, and the next DestroyBattleIntroductionBubble
  // gives it back.
  if (!open) return;
  open->manager = this;
  // The pool has kept its place in the world.
  Transform& place = *open->GetTransform();
  place.SetLocalPosition(bubble->GetTransform()->GetLocalPosition());
  place.SetLocalRotation(bubble->GetTransform()->GetLocalRotation());
  place.SetLocalScale(Vector3(1));
  // Follows the resetting above, which it would otherwise lose to. Without a hub it does nothing,
  // and the template's place stands.
  PlaceAt(open->GetSceneObject(), pos);
  open->SetData(data, static_cast<BubbleState>(state), tipStr);
}

Ref<BattleIntroductionBubble> Manager::GetOpenIntroduction() const {
  if (!bubbleGo || !bubbleGo->gameObject) return nullptr;
  return bubbleGo->gameObject->GetComponent<BattleIntroductionBubble>();
}

void Manager::DestroyBattleIntroductionBubble() {
  // Before the release, so that the card enters the pool with its frames restored and no routine
  // running.
  if (const auto open = GetOpenIntroduction()) open->Reset();
  // Also reached when no card is open, and then passes null. The exchange empties `bubbleGo`
  // before the pool gets the object.
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::IntroductionBubble,
                                              std::exchange(bubbleGo, nullptr));
  actorNode = nullptr;
}

// ---- A skill's details ----

void Manager::Show(const Details& strArr) {
  // The picture's name comes in the same map as the texts and so counts towards the three entries
  // that the panel asks for.
  const std::string* image = strArr.Find("image");
  if (image == nullptr || !collection || !collection->GetSkillDetailBubble()) return;
  const auto picture = collection->GetCharImageByName(*image);
  // Checked before the copy is made, since a panel without a picture would end at once anyway.
  if (!picture) return Log::Error("获取图片失败，name={0}", *image);
  Log::Info(picture->GetName());
  const auto copy = InstantiateUI(collection->GetSkillDetailBubble())->GetSceneObject();
  // An older panel isn't closed, only replaced here. It ends by its own routine, and its
  // UnloadObject then leaves the newer one in place.
  skillDetailBubble = copy->GetComponent<BattleSkillDetailBubble>();
  skillDetailBubble->manager = this;
  // With fewer than three entries this call already clears `skillDetailBubble` through
  // UnloadObject, so code added after it must not rely on the field.
  skillDetailBubble->Show(strArr, picture);
}

namespace {
using Text = Manager::Text;
using Template = Manager::Template;
using Hero = const SharedRef<BattleBubbleData>&;
const auto kManager =
    Register<Manager, BattleComponent>()
        .Method<&Manager::Awake>()
        .Method<&Manager::Start>()
        .Method<&Manager::LayoutLoaded>()
        .Method<&Manager::InitializeAfterLoad>()
        .Method<&Manager::NotifyBattleBegin>()
        .Method<&Manager::NotifyDead>()
        .Method<&Manager::NotifyBattleEnd>()
        .Method<&Manager::Reset>()
        .Method<&Manager::Clear>()
        .Method<Overload<void(Manager::Node, Text)>(&Manager::Show)>()
        .Method<Overload<void(Template, Text, const Vector3&)>(&Manager::Show)>()
        .Method<Overload<void(Manager::Node, int32_t, Text)>(&Manager::Show)>()
        .Method<Overload<void(Template, Hero, const Vector3&, int32_t, Text)>(&Manager::Show)>()
        .Method<Overload<void(const Manager::Details&)>(&Manager::Show)>()
        .Method<&Manager::ShowInLocalization>()
        .Method<&Manager::DestroyBattleIntroductionBubble>()
        .Method<&Manager::OnClick>()
        .Method<&Manager::InstantiateUI>()
        .Method<&Manager::SetStaticBubbleActive>()
        .Field<&Manager::style>()
        .Field<&Manager::collection>()
        .Field<&Manager::staticBubbles>()
        .Field<&Manager::staticBubbleIndex>()
        .NotStored()
        .Field<&Manager::introductionBubble>()
        .Field<&Manager::dynamicBubbles>()
        .NotStored()
        .Field<&Manager::bubbleGo>()
        .Field<&Manager::actorNode>()
        .NotStored()
        .Field<&Manager::ignoreClick>()
        .Field<&Manager::skillDetailBubble>()
        .NotStored();
}  // namespace

}  // namespace Druv::Battle
