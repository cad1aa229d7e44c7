#pragma once

#include <string>

#include "engine/base/ordered_map.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {
class Sprite;
class UIImage;
class UIRectangle;
class UIText;
}  // namespace scenix

namespace Druv::Battle {

class BattleTalkingBubbleManager;

// A panel about a hero's skill. It slides in from below, stays a while, and destroys itself.
class BattleSkillDetailBubble : public scenix::Component {
 public:
  // Shows "name", "skill" and "desc". With fewer than three entries, or without the picture, it
  // reports that and ends.
  void Show(const scenix::OrderedMap<std::string, std::string>& strArr,
            scenix::Ref<scenix::Sprite> sp2);
  void UnloadObject();
  scenix::Routine Play();

  scenix::Ref<scenix::UIImage> CharImg;
  scenix::Ref<scenix::UIText> Name;
  scenix::Ref<scenix::UIText> SkillName;
  scenix::Ref<scenix::UIText> SkillDescription;
  scenix::Vector2 OriginPos{0, -500};  // of its lower left corner

  scenix::Ref<BattleTalkingBubbleManager> manager;
  scenix::Ref<scenix::UIRectangle> ThisRect;
  std::string char_name;
  std::string char_skill;
  std::string char_desc;
};

}  // namespace Druv::Battle
