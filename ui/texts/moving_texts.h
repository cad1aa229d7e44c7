#pragma once

#include "engine/ui/text/text.h"

// Components that move a text which is wider than its parent, so that all of it can be read.
namespace Druv::UI {

// Slides it to and fro, with a pause at each end. Widths are the rectangles' size deltas.
class FlowText : public scenix::Component {
 public:
  enum class EmoveStatus { left, right };
  static constexpr float c_moveSpeed = 30;  // units a second

  std::string GetText() const;
  void SetText(const std::string& text);
  // Takes a text that is too wide back to its beginning.
  void UpdateStatus();
  scenix::Routine Flow();

  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;

  scenix::Ref<scenix::UIText> _text;
  scenix::Ref<scenix::UIRectangle> _parent;
  scenix::Ref<scenix::UIRectangle> _tr;
  EmoveStatus _status = EmoveStatus::left;
  float _delaytTime = 0;  // seconds for which it stands still

 private:
  bool IsTooWide() const;
  float GetStartX() const;
  bool Slide();

  scenix::RoutineHandle _flowAni;
};

// Scrolls it to the left, waits, jumps back, waits, and so on.
class TextScroll : public scenix::Component {
 public:
  void InitRunText();  // starts, if the text is too wide, from where it is
  void StopRunText();

  void Awake() override;
  void Update() override;

  float scrollSpeed = 50;
  float waitTime = 2;
  scenix::Ref<scenix::UIText> text;
  scenix::Ref<scenix::UIRectangle> textRect;
  scenix::Ref<scenix::UIRectangle> parentRect;
  float startPosition = 0;
  float endPosition = 0;
  float currTime = 0;
  bool isWaitingToReset = false;
  bool isWaitingToScroll = false;
  bool isRunning = false;

 private:
  bool HasWaited();
};

}  // namespace Druv::UI
