#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/math/curve.h"
#include "engine/scene/component.h"

namespace scenix {
class Sprite;
class UICanvasGroup;
class UIImage;
class UIOutline;
class UIText;
}  // namespace scenix
namespace GenericObjectPool {
class GameObjectInfo;
}
namespace Druv::UI {
class Gradient;
}

namespace Druv::Battle {

class BattleSkillName;

// What the banner of a caster's skill shows.
struct SkillNameInfo {
  // Outline, top and bottom. Throws Error for fewer than three.
  void SetColor(const std::vector<scenix::Color>& colors);

  uint32_t casterID = 0;
  std::string name;
  std::optional<std::string> imageStr;  // the name of `background`
  scenix::Ref<scenix::Sprite> background;
  scenix::Color upColor;
  scenix::Color downColor;
  scenix::Color outlineColor;
  scenix::Ref<BattleSkillName> ui;
  scenix::SharedRef<GenericObjectPool::GameObjectInfo> objectInfo;  // while the banner is shown
};

// On a banner: the skill's resource, which is handed back at its end.
class SkillOutsideRes : public scenix::Component {
 public:
  std::string res;
};

// A banner with a skill's name. It moves and fades along two curves, then tells its owner, who may
// give it back to its pool from inside the callback.
class BattleSkillName : public scenix::Component {
 public:
  using OnFinishedCallback = scenix::Delegate<void(uint32_t casterID)>;
  using OnFinishedNormalCallback =
      scenix::Delegate<void(uint32_t casterID, const std::string& res)>;

  void Init(const scenix::SharedRef<SkillNameInfo>& info, const OnFinishedCallback& callback,
            const OnFinishedNormalCallback& normalCallback);
  void Reset();  // empty, unseen and at rest; no callback follows
  scenix::Routine Play();

  scenix::Ref<scenix::UIText> text_Name;
  scenix::Ref<scenix::UIImage> img_Background;
  scenix::Ref<scenix::UIOutline> outline_Name;
  scenix::Ref<UI::Gradient> gradient_Name;
  scenix::Ref<scenix::UICanvasGroup> bg_Alpha;
  scenix::Vector3 StartRote{0};
  scenix::Vector3 startPos{0};
  scenix::Vector3 endPos{0};
  float showDuring = 0;
  scenix::Curve moveCurve;  // both over its time, from 0 to 1
  scenix::Curve alphaCurve;

  OnFinishedCallback onFinished;
  OnFinishedNormalCallback onNormalFinished;
  uint32_t casterID = 0;
};

}  // namespace Druv::Battle
