#pragma once

#include "battle/playback/layout/battle_component.h"
#include "battle/presentation/bubbles/bubble_collection.h"
#include "engine/base/ordered_map.h"

namespace scenix {
class UIRectangle;
}

namespace GenericObjectPool {
class GameObjectInfo;
}

namespace Druv::Battle {

class BattleActorNode;
class BattleSkillDetailBubble;
class BattleStaticBubble;
struct BattleBubbleData;

// All speech bubbles of a layout, on their canvas: lines that actors say, the layout's own static
// ones, the one introduction of a tapped hero, and a skill's details. What has no template or no
// text shows nothing.
class BattleTalkingBubbleManager : public BattleComponent {
 public:
  using Text = const std::string&;
  using Node = scenix::Ref<BattleActorNode>;
  using Template = scenix::Ref<scenix::SceneObject>;
  using Details = scenix::OrderedMap<std::string, std::string>;
  using StaticBubbles = std::vector<scenix::Ref<BattleStaticBubble>>;

  void Awake() override;
  void Start() override;
  void LayoutLoaded() override;  // asks the scripts for the static bubbles' texts
  void InitializeAfterLoad() override;
  void NotifyBattleBegin() override;
  void NotifyDead(uint32_t id) override;
  void NotifyBattleEnd() override;
  void Reset() override;
  void Clear() override;

  // A line, in a bubble that the battle's random chooses, or in this one at a point of the world.
  void Show(Node node, Text text);
  void Show(Template bubble, Text text, const scenix::Vector3& pos);

  // Opens the introduction of the node's hero in a BubbleState, or advances the open one.
  void Show(Node node, int32_t state, Text tipStr);
  void ShowInLocalization(Node node, int32_t state, Text tipStr);
  void Show(Template bubble, const scenix::SharedRef<BattleBubbleData>& data,
            const scenix::Vector3& pos, int32_t state, Text tipStr);
  void DestroyBattleIntroductionBubble();
  bool OnClick(scenix::Vector2 pos);  // true when it hit an actor

  // A skill's "name", "skill" and "desc", with the picture named by "image".
  void Show(const Details& strArr);

  scenix::Ref<scenix::UIRectangle> InstantiateUI(Template obj);
  void SetStaticBubbleActive(Node node, bool active);

  scenix::Ref<BattleTalkingBubbleStyle> style;
  scenix::Ref<BattleTalkingBubbleCollection> collection;
  StaticBubbles staticBubbles;  // one named "any_3" belongs to entry 3 of the actors' nodes
  scenix::OrderedMap<Node, StaticBubbles> staticBubbleIndex;
  Template introductionBubble;  // only kept

  std::vector<scenix::Ref<BattleTalkingBubble>> dynamicBubbles;
  scenix::SharedRef<GenericObjectPool::GameObjectInfo> bubbleGo;  // the open introduction
  Node actorNode;                                                 // and whose it is
  bool ignoreClick = false;  // from a battle's end until the next begins
  scenix::Ref<BattleSkillDetailBubble> skillDetailBubble;

 private:
  void IndexStaticBubbles();
  void PlaceAt(Template bubble, const scenix::Vector3& pos);
  scenix::Ref<BattleIntroductionBubble> GetOpenIntroduction() const;
};

}  // namespace Druv::Battle
