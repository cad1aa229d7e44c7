#pragma once

#include <memory>
#include <string>
#include <vector>

#include "battle/presentation/binding/battle_tracks_binding.h"

namespace scenix {
class UIButton;
class UIDropdown;
class UIText;
}  // namespace scenix

namespace Druv::Battle {

class BattleActorNode;
class BattlePlayer;
class Card;
class Episode;
class Role;

// Runs the scene in which artists try a skill without a server: two teams stand on the layout of a
// battle player, buttons choose an attacker and then its defenders, and the skill plays among them.
// It takes the player's "OnHit" and "OnLuaCallback" over for good. Main thread.
class SkillEditHelper : public scenix::Component {
 public:
  using Actor = scenix::Ref<scenix::SceneObject>;
  using Director = scenix::Ref<scenix::Director>;
  using Node = scenix::Ref<BattleActorNode>;
  using Action = scenix::SharedRef<EpisodeAction>;

  static constexpr int32_t kTeamSize = 6;
  static constexpr int32_t kSlots = 2 * kTeamSize;
  static constexpr char kSkillPath[] =
      "content/bundles/animations/characters/[name]/[skill].data.json";

  void Start() override;
  void Update() override;
  void OnDestroy() override;

  // ---- The teams ----
  void Load();  // puts copies of the cards on the nodes
  void Unload();
  void SetMeshSimplify(bool useOMesh);
  void IniatializeCard(Actor actor) const;
  void ClearCard(Actor actor) const;
  void ResetHUD(const scenix::SharedRef<Role>& role) const;

  // ---- The choice ----
  void SelectRole(int32_t index);  // the attacker, then each defender; not an empty slot as that
  void ClearSelection();
  void BindingRole();
  // Both are null without a director.
  scenix::SharedRef<Role> CreateTempRole(uint32_t id, int32_t pos, Actor go, Node node,
                                         Director director) const;
  Action CreateTempAction(Director director, const scenix::SharedRef<Role>& role,
                          bool isDefender) const;
  // The attacker gets `AttackTimeline` when the skill of this option has no file.
  void OnSkillTypeChange(int32_t index);
  void OnDamageChange(float value);
  void OpenModelWin() const;
  void SelectAttackerInScene() const;  // for scripts to patch

  // ---- Playing ----
  void PlayDirector();
  void OnPlayCustomTimeline();
  void SelectAndPlay(int32_t index);  // without a choice, slot 4 attacks slot 6
  void BindAttacker() const;
  void BindDefender(Director director, const Action& action) const;
  void OnHitHandler(const std::string& param, const scenix::SharedRef<Episode>& ep,
                    scenix::Ref<scenix::Object> bindObject);
  void OnLuaCallBackHandler(const std::string& param, const scenix::SharedRef<Episode>& ep,
                            scenix::Ref<scenix::Object> bindObject);
  void Change_avatar_call(int32_t comInd) const;
  void SetCardModelActive(bool isShow);  // the first defender; hidden, it is back after a while

  static inline scenix::Delegate<void()> staticEditorFunc;

  // Set in the scene.
  scenix::Ref<BattlePlayer> battlePlayer;
  std::vector<scenix::Ref<Card>> team_1 = std::vector<scenix::Ref<Card>>(kTeamSize);
  std::vector<scenix::Ref<Card>> team_2 = std::vector<scenix::Ref<Card>>(kTeamSize);
  scenix::Ref<scenix::Timeline> AttackTimeline;
  scenix::Ref<scenix::Timeline> OnHitTimeline;
  scenix::Ref<scenix::Timeline> OnDeadTimeline;
  std::vector<scenix::Ref<scenix::UIButton>> posButton;  // by slot
  scenix::Ref<scenix::UIDropdown> skillDropdown;
  scenix::Ref<scenix::UIText> damageText;
  bool useMeshSimplify = false;
  bool onebyone = false;  // a hit costs the first living defender health, instead of shaking all
  float attackDamage = 0;

  // By slot.
  std::vector<scenix::Ref<Card>> team_sum;
  std::vector<Node> node_sum = std::vector<Node>(kSlots);
  std::vector<scenix::SharedRef<Role>> allRole = std::vector<scenix::SharedRef<Role>>(kSlots);

  int32_t attackerPos = -1;
  Node attackNode;
  Director director;
  Action action;
  int32_t SkilType = 0;

  // By defender, in the order of choice.
  int32_t targetNum = kTeamSize;
  std::vector<int32_t> defenderPos;
  std::vector<Node> defenderNodes;
  std::vector<Director> dest_director;  // absent for a dead one
  std::vector<Action> hitActions;

  const scenix::SharedRef<BattleTracksBinding> trackBinding =
      std::make_shared<BattleTracksBinding>();
  bool isUseRefresh = false;  // `useMeshSimplify` as last applied

 private:
  Node NodeAt(int32_t slot) const;
  void Seat(const Card& card, BattleActorNode& node) const;
  void PaintButton(int32_t slot, const scenix::Color& color) const;
  void CompleteSelection();
  scenix::SharedRef<Role> EnterRole(int32_t slot, Director nodeDirector);
  bool CheckSelection() const;
  void React(size_t defender, scenix::Ref<scenix::Timeline> timeline) const;
  scenix::Routine ShowModelLater();
};

}  // namespace Druv::Battle
