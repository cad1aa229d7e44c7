#pragma once

#include <vector>

#include "battle/presentation/cutscenes/battle_cutscene.h"

namespace scenix {
class AnimationClip;
class UIImage;
}  // namespace scenix

namespace Druv::Battle {

// Lines that are typed out one after the other. A tap completes the line, a further one closes it.
class BattleCutsceneDialog : public TextCutscene {
 public:
  struct Shot {
    // They run beside the lines. A shot without lines plays the first that it has, to its end.
    scenix::Ref<scenix::AnimationClip> fadeIn;
    scenix::Ref<scenix::AnimationClip> fadeOut;
    std::vector<scenix::Ref<scenix::UIText>> scripts;
    // By line: shown after it until any tap, however long that takes.
    std::vector<scenix::Ref<scenix::SceneObject>> selection;
  };

  void Stop() override;
  void OnDestroy() override;
  void OnSelect();

  scenix::Routine PlayWork() override;
  scenix::Routine PlayShot(Shot shot);
  scenix::Routine PlayAnimation(scenix::Ref<scenix::AnimationClip> clip);
  scenix::Routine ShowTextOneByOne(scenix::Ref<scenix::UIText> text);
  scenix::Routine WaitForAutoNext();
  scenix::Routine WaitForSelection(scenix::Ref<scenix::SceneObject> selection);

  scenix::Ref<scenix::UIImage> nextButton;  // seen while a line is complete
  std::vector<Shot> shotList;

 private:
  void StopListening();
  void ShowNextButton(bool isShown) const;

  scenix::Ref<BattleInput> listenedTo_;  // by the routine, beside what the episode has captured
};

}  // namespace Druv::Battle
