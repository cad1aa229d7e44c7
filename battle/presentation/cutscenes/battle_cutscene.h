#pragma once

#include <string_view>

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {
class UIText;
}

namespace Druv::Battle {

class BattleInput;
class BattlePlayer;

// A scene told in the middle of a battle. Its episode makes it, lets it capture the input, plays
// it, asks it in each frame, and at its end releases the input and destroys it. All waits go by
// scaled time. As it stands here, it is over at once and keeps all taps from the battle.
class BattleCutscene : public scenix::Component {
 public:
  void Awake() override;
  void LocalizeText() const;

  virtual void Play();  // it is playing on return, unless it has nothing to show
  virtual bool IsPlaying() const;
  virtual void Stop();
  virtual void CaptureInput(scenix::Ref<BattleInput> input);
  virtual void ReleaseInput(scenix::Ref<BattleInput> input);

  scenix::Ref<BattlePlayer> player;
};

// One that is told by a routine, which the player can hurry on. An error in it is logged and ends
// the scene, as does hiding its object.
class SteppedCutscene : public BattleCutscene {
 public:
  void Play() override;  // nothing while it plays
  bool IsPlaying() const override;
  void OnDisable() override;
  virtual scenix::Routine PlayWork() = 0;

  bool CheckInput(bool reset);  // whether the player has asked to go on

  bool signaled = false;
  bool isPlaying = false;

 protected:
  void Abort();
  // Until the player asks to go on, which is used up, or the seconds have passed. It doesn't look
  // at the input in the frame in which they have.
  scenix::Routine AwaitInput(float seconds);

  bool wasAsked_ = false;  // whether it was the player who ended the last such wait

 private:
  scenix::Routine PlayToAnEnd();
};

// One that consists of lines of text and takes the battle's taps.
class TextCutscene : public SteppedCutscene {
 public:
  void CaptureInput(scenix::Ref<BattleInput> input) override;
  void ReleaseInput(scenix::Ref<BattleInput> input) override;
  bool OnClick(scenix::Vector2 pos);
  void Signal();

  bool report = true;   // tells the scripts the key of each line as it begins
  float textSpeed = 0;  // seconds for each character that is typed
  float autoNext = 0;   // seconds after which a line goes on without a tap

 protected:
  void Report(const scenix::UIText& line) const;
  // The length of `text` up to the end of the character that begins at `start`.
  static size_t EndOfCharacter(std::string_view text, size_t start);
};

}  // namespace Druv::Battle
