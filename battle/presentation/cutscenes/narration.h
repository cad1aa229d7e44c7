#pragma once

#include <vector>

#include "battle/presentation/cutscenes/battle_cutscene.h"
#include "engine/math/curve.h"

namespace Druv::Battle {

// Lines that appear one after the other and stay.
class BattleCutsceneNarration : public TextCutscene {
 public:
  // Bits; the lowest that is set counts. Without any a line is there at once.
  enum class AnimationStyle { FadeIn = 1, Flow = 2, Type = 4 };

  struct Script {
    AnimationStyle style{};
    scenix::Ref<scenix::UIText> txt;
    bool needClick = false;  // it then waits for a tap, up to `autoNext`
  };
  struct Shot {
    std::vector<Script> scripts;
  };

  void Skip();  // Stop does nothing

  scenix::Routine PlayWork() override;
  scenix::Routine PlayShot(Shot shot);
  scenix::Routine ShowTextOneByOne(Script script);

  // Over seconds. A line that fades or flows takes as long as the longer one, and ends at once
  // when one has no keys.
  scenix::Curve posy;
  scenix::Curve alpha;
  float waitTime = 0;  // after the last shot
  std::vector<Shot> shotList;
  float timeElapsed = 0;  // of the current step

 private:
  scenix::Routine Fade(scenix::Ref<scenix::UIText> line, bool flows);
  scenix::Routine TypeOut(scenix::Ref<scenix::UIText> line);
};

}  // namespace Druv::Battle
