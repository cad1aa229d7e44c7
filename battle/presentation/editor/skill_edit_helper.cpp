/*
 * Seats copies of two teams' cards on a layout and plays a skill between a chosen attacker and its
 * defenders. Loading fills the slots, choosing collects slot numbers, and binding turns these into
 * roles, actions and directors. Playing binds the attacker's timeline to its action and starts it;
 * hits come back through a handler that plays reactions on the defenders' directors. The lists of
 * defender nodes, directors and actions share an index, so they must keep the same length and
 * order. Unloading stops the directors before it destroys the cards, and forgets the choice last.
 */
#include "battle/presentation/editor/skill_edit_helper.h"

#include <filesystem>
#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/register_global.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "battle/presentation/stage/time_scale_controller.h"
#include "engine/animation/animator.h"
#include "engine/audio/audio_source.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/math/color.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/dropdown.h"
#include "ui/util/item_at.h"

namespace Druv::Battle {

using scenix::Log;
using scenix::Ref;
using UI::HasItemAt;
using Helper = SkillEditHelper;

namespace {

// Slots 0 to 5 hold the first team and 6 to 11 the second, so 4 is the fifth card of one side and
// 6 the first card of the other.
constexpr int32_t kDefaultAttacker = 4;
constexpr int32_t kDefaultDefender = 6;
constexpr float kHiddenSeconds = 3;
constexpr scenix::Color kAttackerColor{0, 1, 0, 1};
constexpr scenix::Color kDefenderColor{1, 0, 0, 1};

uint32_t IdOf(const Ref<BattleActorNode>& node) {
  return static_cast<uint32_t>(node->order);
}

Ref<scenix::Director> DirectorOf(const Ref<BattleActorNode>& node) {
  return node->GetSceneObject()->GetComponent<scenix::Director>();
}

Ref<BattleOutsideSkillManager> OutsideManagerOf(const Ref<BattlePlayer>& player) {
  return player && player->hub ? player->hub->outsideManager : nullptr;
}

}  // namespace

void Helper::Start() {
  Script::TSControllerManeger::Instance()->SetTimeScaleByGame(1);
  Load();
  // Load has filled the nodes by now, which SetMeshSimplify walks. Noting the flag as applied
  // keeps Update from doing the same work on the first frame.
  isUseRefresh = useMeshSimplify;
  SetMeshSimplify(useMeshSimplify);
}

void Helper::Update() {
  if (useMeshSimplify == isUseRefresh) return;
  Log::Error("{0}", useMeshSimplify);
  isUseRefresh = useMeshSimplify;
  SetMeshSimplify(useMeshSimplify);
}

void Helper::OnDestroy() {
  Unload();
}

// ---- The teams ----

void Helper::Load() {
  Unload();
  team_sum = team_1;
  // Cutting or padding the first team to six fixes where the second begins: with four cards in
  // `team_1`, slots 4 and 5 are empty and `team_2[0]` still gets slot 6.
  team_sum.resize(kTeamSize);
  team_sum.insert(team_sum.end(), team_2.begin(), team_2.end());
  team_sum.resize(kSlots);

  BattleActorManager& actors = *battlePlayer->hub->actorManager;
  for (size_t slot = 0; slot < kSlots && slot < actors.nodeList.size(); ++slot) {
    if (!team_sum[slot] || !actors.nodeList[slot]) continue;
    Seat(*team_sum[slot], *actors.nodeList[slot]);
    node_sum[slot] = actors.nodeList[slot];
  }
  actors.InitializeAfterLoad();
  for (const Node& node : scenix::Walk(actors.nodeList)) {
    if (node && battlePlayer->lensrigController)
      battlePlayer->lensrigController->Add(node->GetTransform(), 1);
  }
}

// Works on an instance, so the card in the team list stays in place and Load can copy it again.
void Helper::Seat(const Card& card, BattleActorNode& node) const {
  const Actor actor = scenix::SceneObject::Instantiate(card.GetSceneObject());
  IniatializeCard(actor);
  node.AttachActor(actor, true, false);
  node.AutoAssignRenderOrder();
  if (!node.Hud) return;
  const auto data = std::make_shared<BattleHudData>();
  data->id = IdOf(&node);
  data->hp = data->hp_max = 1000;
  data->mp = 100;
  data->mp_max = 50;
  data->layerCount = 1;
  data->level = 1;
  data->faction = "duoluo";
  node.Hud->SetData(data);
}

void Helper::Unload() {
  if (director) director->Stop();
  for (const Director& each : scenix::Walk(dest_director)) {
    if (each) each->Stop();
  }
  // The member gets twelve empty slots before the loop starts, so `node_sum` no longer leads to a
  // card that is being destroyed, and a second Unload finds no cards.
  for (const Node& node : std::exchange(node_sum, std::vector<Node>(kSlots))) {
    if (!node || !node->card) continue;
    if (node->Hud) node->Hud->Clear();
    scenix::DestroyImmediate(node->card->GetSceneObject());
    node->DettachActor();
  }
  if (const auto outside = OutsideManagerOf(battlePlayer)) outside->Clear();
  ClearSelection();
}

void Helper::SetMeshSimplify(bool useOMesh) {
  for (const Node& node : scenix::Walk(node_sum)) {
    if (!node || !node->card) continue;
    node->card->SetSimplifyMesh(useOMesh);
    Log::Error("{0}", useMeshSimplify);
  }
}

void Helper::IniatializeCard(Actor actor) const {
  if (!actor->GetComponent<Card>()) actor->AddComponent<Card>()->Initialize();
}

void Helper::ClearCard(Actor actor) const {
  if (const auto card = actor->GetComponent<Card>()) card->Clear();
}

void Helper::ResetHUD(const scenix::SharedRef<Role>& role) const {
  role->node->Hud->ResetHud();
}

// ---- The choice ----

Helper::Node Helper::NodeAt(int32_t slot) const {
  // A slot out of range, without a node or without a card gives the same null, so callers have one
  // case to test.
  const Node node = HasItemAt(node_sum, slot) ? node_sum[static_cast<size_t>(slot)] : nullptr;
  if (node && node->card) return node;
  Log::Error("选择的位置为空");
  return nullptr;
}

void Helper::PaintButton(int32_t slot, const scenix::Color& color) const {
  const auto button = HasItemAt(posButton, slot) ? posButton[static_cast<size_t>(slot)] : nullptr;
  if (button && button->GetImage()) button->GetImage()->SetColor(color);
}

// The attacker is taken without a look at the slot; an empty one shows up in BindingRole, which
// then stops. Defenders are checked here, and ignored once `targetNum` are chosen. A slot chosen
// twice is stored twice and counts twice.
void Helper::SelectRole(int32_t index) {
  if (attackerPos < 0) {
    attackerPos = index;
    return PaintButton(index, kAttackerColor);
  }
  if (std::ssize(defenderPos) >= targetNum || !NodeAt(index)) return;
  defenderPos.push_back(index);
  PaintButton(index, kDefenderColor);
  if (std::ssize(defenderPos) == targetNum) CompleteSelection();
}

void Helper::CompleteSelection() {
  for (const auto& button : posButton) {
    if (button) button->SetInteractable(false);
  }
  BindingRole();
}

// `targetNum` goes back to six because PlayDirector may have lowered it. `attackNode`, `action`
// and `allRole` keep their values until the next binding.
void Helper::ClearSelection() {
  attackerPos = -1;
  director = nullptr;
  targetNum = kTeamSize;
  defenderPos.clear();
  defenderNodes.clear();
  dest_director.clear();
  hitActions.clear();
  for (size_t slot = 0; slot < posButton.size(); ++slot) {
    if (posButton[slot]) posButton[slot]->SetInteractable(true);
    PaintButton(static_cast<int32_t>(slot), scenix::kWhite);
  }
}

void Helper::BindingRole() {
  // The attacker comes first because the defenders' actions take its id as their target.
  attackNode = NodeAt(attackerPos);
  if (!attackNode) return;
  defenderNodes.clear();
  dest_director.clear();
  hitActions.clear();
  for (const int32_t slot : scenix::Walk(defenderPos)) {
    const Node node = NodeAt(slot);
    if (!node) continue;
    // A filled slot adds one entry to each of the three lists, null where the node has no
    // director, so an index means the same defender in them.
    defenderNodes.push_back(node);
    dest_director.push_back(DirectorOf(node));
    hitActions.push_back(
        CreateTempAction(DirectorOf(node), EnterRole(slot, DirectorOf(node)), true));
  }
  director = DirectorOf(attackNode);
  if (!director) return;
  action = CreateTempAction(director, EnterRole(attackerPos, director), false);
  // The option may have been picked before there was a director to give a timeline to, so it is
  // applied again here.
  OnSkillTypeChange(SkilType);

  const Ref<Helper> self = this;
  battlePlayer->internalHandlers.Set("OnHit", scenix::Bind<&Helper::OnHitHandler>(self));
  battlePlayer->internalHandlers.Set("OnLuaCallback",
                                     scenix::Bind<&Helper::OnLuaCallBackHandler>(self));
  if (const auto outside = OutsideManagerOf(battlePlayer))
    outside->skillEditorCaster = IdOf(attackNode);
}

// The slot must hold a card, which the callers have tested through NodeAt. The attacker is entered
// after the defenders, so its role replaces one made for the same slot.
scenix::SharedRef<Role> Helper::EnterRole(int32_t slot, Director nodeDirector) {
  const Node node = NodeAt(slot);
  return allRole.at(static_cast<size_t>(slot)) =
             CreateTempRole(IdOf(node), 0, node->card->GetSceneObject(), node, nodeDirector);
}

// The role is also entered in the player's own table under its id, so this const method does
// change the player.
scenix::SharedRef<Role> Helper::CreateTempRole(uint32_t id, int32_t, Actor go, Node node,
                                               Director director) const {
  if (!director) return nullptr;
  const auto role = std::make_shared<Role>(battlePlayer);
  role->id = id;
  role->audio = node->GetSceneObject()->GetComponent<scenix::AudioSource>();
  role->SetDirector(director, go);
  role->node = node;
  role->roleGO = go;
  return battlePlayer->roles.Set(id, role);
}

// `targets` gets one group. With slot 4 against slots 6 and 7, the attacker's action aims at the
// ids of 6 and 7, and each defender's at the id of 4. `rootSourceIds` names the defenders in both.
// `attackNode` must be set for a defender.
Helper::Action Helper::CreateTempAction(Director director, const scenix::SharedRef<Role>& role,
                                        bool isDefender) const {
  if (!director) return nullptr;
  const auto made = std::make_shared<EpisodeAction>();
  made->skill = director->GetTimeline();
  made->caster = 1;
  made->role = role;
  for (const int32_t slot : defenderPos) {
    if (const Node node = NodeAt(slot)) made->rootSourceIds.push_back(IdOf(node));
  }
  made->targets = {isDefender ? RoleIds{IdOf(attackNode)} : made->rootSourceIds};
  return made;
}

void Helper::OnSkillTypeChange(int32_t index) {
  if (attackerPos < 0) return;
  SkilType = index;
  if (!director || !attackNode || !attackNode->card) return;  // it is looked up with the roles
  // A seated copy named "Hero(Clone)" with the option "attack" gives
  // "content/bundles/animations/characters/Hero/attack.data.json".
  const std::string name = scenix::Replace(attackNode->card->GetName(), "(Clone)", "");
  const std::string& skill = UI::ItemAt(skillDropdown->options, index, *skillDropdown);
  const std::string path =
      scenix::Replace(scenix::Replace(kSkillPath, "[name]", name), "[skill]", skill);
  // With an error code, exists returns false instead of throwing, so an unreadable path falls back
  // to `AttackTimeline` like a missing one. If the file is there, the director keeps its timeline.
  if (std::error_code unreadable; std::filesystem::exists(path, unreadable)) return;
  director->SetTimeline(AttackTimeline);
  Log::Error("没有找到技能配置timeline文件：{0}", path);
}

void Helper::OnDamageChange(float value) {
  if (damageText) damageText->SetText(scenix::ToText(value));
  attackDamage = value;
}

void Helper::OpenModelWin() const {
  if (staticEditorFunc) staticEditorFunc();
}

void Helper::SelectAttackerInScene() const {}

// ---- Playing ----

bool Helper::CheckSelection() const {
  if (attackerPos >= 0 && !defenderPos.empty()) return true;
  Log::Error("请先选择攻击者和受击者");
  return false;
}

void Helper::PlayDirector() {
  if (!CheckSelection()) return;
  // Playing early ends the choice: with two defenders of six, `targetNum` becomes 2 and the roles
  // are bound now. The next play finds 2 of 2 and goes straight on.
  if (std::ssize(defenderPos) < targetNum) {
    targetNum = static_cast<int32_t>(defenderPos.size());
    CompleteSelection();
  }
  if (!director) return;
  BindAttacker();
  director->Stop();
  director->Play();
}

void Helper::OnPlayCustomTimeline() {
  if (director) director->SetTimeline(AttackTimeline);
  PlayDirector();
}

// The defaults give one defender of six, so SelectRole does not bind yet. OnSkillTypeChange then
// just stores the index, and PlayDirector completes the choice, which applies it. An attacker
// without defenders counts as no choice and is replaced.
void Helper::SelectAndPlay(int32_t index) {
  if (attackerPos < 0 || defenderPos.empty()) {
    ClearSelection();
    SelectRole(kDefaultAttacker);
    SelectRole(kDefaultDefender);
  }
  OnSkillTypeChange(index);
  PlayDirector();
}

void Helper::BindAttacker() const {
  BindDefender(director, action);
}

void Helper::BindDefender(Director director, const Action& action) const {
  if (!CheckSelection() || !director || !director->GetTimeline()) return;
  trackBinding->BindAll(director, director->GetTimeline(), action);
}

// The timeline is set before the binding because BindDefender reads it back from the director. The
// defender's director must not be null; OnHitHandler skips those.
void Helper::React(size_t defender, Ref<scenix::Timeline> timeline) const {
  const Director reacting = dest_director[defender];
  reacting->SetTimeline(timeline);
  BindDefender(reacting, hitActions.at(defender));
  reacting->Play();
}

void Helper::OnHitHandler(const std::string&, const scenix::SharedRef<Episode>&,
                          Ref<scenix::Object>) {
  for (size_t i = 0; i < dest_director.size(); ++i) {
    if (!dest_director[i]) continue;
    if (!onebyone) {
      React(i, OnHitTimeline);
      continue;
    }
    BattleHud& bar = *defenderNodes.at(i)->Hud;
    // The bar receives the health that is left and not the loss. With 1000 and a damage of 300 it
    // gets 700, the defender plays `OnHitTimeline`, and the return spares those after it. Exactly
    // 0 counts as dead.
    const double health = bar.data->hp - attackDamage;
    bar.ModifyHp(IdOf(attackNode), health);
    if (health > 0) return React(i, OnHitTimeline);
    React(i, OnDeadTimeline);
    // The entry is emptied and not erased, so the indexes of the other defenders still match.
    // Later hits pass over it until the roles are bound again.
    dest_director.at(i) = nullptr;
  }
}

void Helper::OnLuaCallBackHandler(const std::string& param, const scenix::SharedRef<Episode>&,
                                  Ref<scenix::Object>) {
  Log::Error("{0}", param);
  // Text from the first '#' on is dropped: "change,2#x" becomes "change,2". Without a '#', find
  // yields npos and substr takes the whole string. Other commands are logged and have no effect.
  const std::string command = param.substr(0, param.find('#'));
  if (command == "change,1") Change_avatar_call(1);
  if (command == "change,2") Change_avatar_call(2);
  if (command == "hideBody") SetCardModelActive(false);
}

// The number 2 turns "IsHuman" off and other numbers turn it on. The attacker's role must have
// been bound before.
void Helper::Change_avatar_call(int32_t comInd) const {
  const auto card = UI::ItemAt(allRole, attackerPos, *this)->GetCard();
  if (card && card->animator) card->animator->SetBool("IsHuman", comInd != 2);
}

void Helper::SetCardModelActive(bool isShow) {
  const Node node = defenderNodes.empty() ? nullptr : defenderNodes.front();
  if (!node || !node->card) return;
  node->card->GetSceneObject()->SetActive(isShow);
  if (node->card->standEffectObject) node->card->standEffectObject->SetActive(isShow);
  if (node->Hud && node->Hud->GetTransform()->GetChildCount() > 0) {
    node->Hud->GetTransform()->GetChild(0)->GetSceneObject()->SetActive(isShow);
  }
  // Just hiding starts the timer; the later call with true does not, which ends the chain.
  if (!isShow) StartRoutine(ShowModelLater());
}

// The first defender is looked up anew after the wait, so if the choice was cleared meanwhile
// nothing happens.
scenix::Routine Helper::ShowModelLater() {
  co_await scenix::Seconds(kHiddenSeconds);
  SetCardModelActive(true);
}

// The members are listed by hand: a field or method added to the class is unknown to the registry
// until it has a line here.
static const auto kHelper = RegisterGlobal<Helper, scenix::Component>()
                                .Field<&Helper::staticEditorFunc>()
                                .Field<&Helper::battlePlayer>()
                                .Field<&Helper::team_1>()
                                .Field<&Helper::team_2>()
                                .Field<&Helper::AttackTimeline>()
                                .Field<&Helper::OnHitTimeline>()
                                .Field<&Helper::OnDeadTimeline>()
                                .Field<&Helper::posButton>()
                                .Field<&Helper::skillDropdown>()
                                .Field<&Helper::damageText>()
                                .Field<&Helper::useMeshSimplify>()
                                .Field<&Helper::onebyone>()
                                .Field<&Helper::attackDamage>()
                                .Field<&Helper::team_sum>()
                                .Field<&Helper::node_sum>()
                                .Field<&Helper::allRole>()
                                .Field<&Helper::attackerPos>()
                                .Field<&Helper::attackNode>()
                                .Field<&Helper::director>()
                                .Field<&Helper::action>()
                                .Field<&Helper::SkilType>()
                                .Field<&Helper::targetNum>()
                                .Field<&Helper::defenderPos>()
                                .Field<&Helper::defenderNodes>()
                                .Field<&Helper::dest_director>()
                                .Field<&Helper::hitActions>()
                                .Field<&Helper::trackBinding>()
                                .Field<&Helper::isUseRefresh>()
                                .Method<&Helper::Start>()
                                .Method<&Helper::Update>()
                                .Method<&Helper::OnDestroy>()
                                .Method<&Helper::Load>()
                                .Method<&Helper::Unload>()
                                .Method<&Helper::SetMeshSimplify>()
                                .Method<&Helper::IniatializeCard>()
                                .Method<&Helper::ClearCard>()
                                .Method<&Helper::ResetHUD>()
                                .Method<&Helper::SelectRole>()
                                .Method<&Helper::ClearSelection>()
                                .Method<&Helper::BindingRole>()
                                .Method<&Helper::CreateTempRole>()
                                .Method<&Helper::CreateTempAction>()
                                .Method<&Helper::OnSkillTypeChange>()
                                .Method<&Helper::OnDamageChange>()
                                .Method<&Helper::OpenModelWin>()
                                .Method<&Helper::SelectAttackerInScene>()
                                .Method<&Helper::PlayDirector>()
                                .Method<&Helper::OnPlayCustomTimeline>()
                                .Method<&Helper::SelectAndPlay>()
                                .Method<&Helper::BindAttacker>()
                                .Method<&Helper::BindDefender>()
                                .Method<&Helper::OnHitHandler>()
                                .Method<&Helper::OnLuaCallBackHandler>()
                                .Method<&Helper::Change_avatar_call>()
                                .Method<&Helper::SetCardModelActive>();

}  // namespace Druv::Battle
