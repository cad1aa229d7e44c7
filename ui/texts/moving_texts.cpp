/*
 * Moves texts that don't fit into their parent. FlowText does it in a routine that runs while the
 * component is enabled and the text is too wide; SetText starts it again after it has ended.
 * TextScroll is driven by Update through waiting, scrolling and waiting to jump back, but only
 * once InitRunText has found an overflow. Both move only the x of the anchored position, by the
 * time of the frame.
 */
#include "ui/texts/moving_texts.h"

#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

namespace {

constexpr float kPauseSeconds = 0.8f;

void SetX(UIRectangle& rectangle, float x) {
  rectangle.SetAnchoredPosition({x, rectangle.GetAnchoredPosition().y});
}

}  // namespace

void FlowText::Awake() {
  _tr = UIRectangle::GetOrAdd(GetSceneObject());
  _parent = _tr->GetParent();
  _text = GetSceneObject()->GetComponent<scenix::UIText>();
}

void FlowText::OnEnable() {
  _flowAni = StartRoutine(Flow());
}

void FlowText::OnDisable() {
  _flowAni.Stop();
}

std::string FlowText::GetText() const {
  return _text->GetText();
}

void FlowText::SetText(const std::string& text) {
  _text->SetText(text);
  UpdateStatus();
  // Flow ends by itself once a text fits, so a longer one needs a new routine; one still running
  // simply goes on with the new text.
  if (!_flowAni.IsRunning() && IsActiveAndEnabled()) _flowAni = StartRoutine(Flow());
}

void FlowText::UpdateStatus() {
  if (!IsTooWide()) return;
  _status = EmoveStatus::left;
  SetX(*_tr, GetStartX());
}

Routine FlowText::Flow() {
  co_await Seconds(kPauseSeconds);
  // Checked after the pause, so the width counts that the text has by then.
  UpdateStatus();
  while (IsEnabled() && IsTooWide()) {
    // Whatever sets this time holds the text still until it has run down.
    if (_delaytTime > 0) {
      _delaytTime -= Time::Delta();
    } else {
      _delaytTime = 0;
      if (!Slide()) {
        // The direction turns only after the pause, so the text rests at the end it has reached.
        const auto back = _status == EmoveStatus::left ? EmoveStatus::right : EmoveStatus::left;
        co_await Seconds(kPauseSeconds);
        _status = back;
      }
    }
    co_await NextFrame();
  }
}

bool FlowText::IsTooWide() const {
  // Also false without a parent, which keeps the methods that read the parent's size from running
  // then.
  return _parent && _parent->GetSizeDelta().x < _tr->GetSizeDelta().x;
}

// Where the text's left edge lies on the parent's.
float FlowText::GetStartX() const {
  // A text 300 wide with pivot 0.5, anchored at the middle of a parent 200 wide, starts at 150 -
  // 100 = 50.
  return _tr->GetSizeDelta().x * _tr->GetPivot().x -
         _parent->GetSizeDelta().x * _tr->GetAnchorMax().x;
}

// False when the end that it slides toward is in sight.
bool FlowText::Slide() {
  const float x = _tr->GetAnchoredPosition().x;
  const float leftEdge = x - GetStartX();
  const bool isLeftward = _status == EmoveStatus::left;
  // Tested before the move, so the text may pass an end by part of a frame's step. In the example
  // of 300 in 200 it slides left until its left edge is at -100, and back until that is at 0.
  if (isLeftward ? leftEdge + _tr->GetSizeDelta().x <= _parent->GetSizeDelta().x : leftEdge >= 0) {
    return false;
  }
  SetX(*_tr, x + Time::Delta() * (isLeftward ? -c_moveSpeed : c_moveSpeed));
  return true;
}

void TextScroll::Awake() {
  text = GetSceneObject()->GetComponent<scenix::UIText>();
  textRect = text->GetRectangle();
  parentRect = textRect->GetParent();
  isRunning = false;
  // The place that later jumps return to, so the text must stand at its beginning when this runs.
  startPosition = textRect->GetAnchoredPosition().x;
}

// Needs the rectangles from Awake. To begin at the start position, call StopRunText first, while
// the old run is still on.
void TextScroll::InitRunText() {
  currTime = 0;
  isWaitingToReset = false;
  isWaitingToScroll = true;
  const float overflow = text->GetPreferredWidth() - parentRect->GetSize().x;
  // The start position counts as a margin: a text that is 5 narrower than its parent but starts at
  // 10 still runs.
  isRunning = overflow + startPosition > 0;
  // For a text of 300 in a parent of 200 that starts at 10, the end is -5 - 100 = -105. If it is
  // placed by its left edge, its right edge then stops 5 inside the parent's.
  if (isRunning) endPosition = -0.5f * startPosition - overflow;
}

void TextScroll::StopRunText() {
  // Moves the text back only if it was running, so a second call changes nothing.
  if (std::exchange(isRunning, false)) SetX(*textRect, startPosition);
}

void TextScroll::Update() {
  if (!isRunning) return;
  if (isWaitingToScroll) {
    isWaitingToScroll = !HasWaited();
  } else if (isWaitingToReset) {
    if (!HasWaited()) return;
    SetX(*textRect, startPosition);
    isWaitingToReset = false;
    isWaitingToScroll = true;
  } else {
    const float x = textRect->GetAnchoredPosition().x - scrollSpeed * Time::Delta();
    SetX(*textRect, x);
    // The end may be passed by part of a step; the text then waits where it is.
    isWaitingToReset = x <= endPosition;
  }
}

// Adds up frame times for both waits, which never overlap and so can share one clock. With a wait
// of 2 seconds and frames of 0.5 it is true on the fourth call, and starts from 0 again.
bool TextScroll::HasWaited() {
  currTime += Time::Delta();
  if (currTime < waitTime) return false;
  currTime = 0;
  return true;
}

namespace {
using Status = FlowText::EmoveStatus;
const bool kStatuses = RegisterEnum<Status, Status::left, Status::right>();
const auto kFlowText = Register<FlowText, Component>()
                           .Constant<&FlowText::c_moveSpeed>()
                           .Field<&FlowText::_text>()
                           .Field<&FlowText::_parent>()
                           .Field<&FlowText::_tr>()
                           .Field<&FlowText::_status>()
                           .Field<&FlowText::_delaytTime>()
                           .Property<&FlowText::GetText, &FlowText::SetText>("text")
                           .Method<&FlowText::UpdateStatus>()
                           .Method<&FlowText::Flow>();
const auto kTextScroll = Register<TextScroll, Component>()
                             .Field<&TextScroll::scrollSpeed>()
                             .Field<&TextScroll::waitTime>()
                             .Field<&TextScroll::text>()
                             .Field<&TextScroll::textRect>()
                             .Field<&TextScroll::parentRect>()
                             .Field<&TextScroll::startPosition>()
                             .Field<&TextScroll::endPosition>()
                             .Field<&TextScroll::currTime>()
                             .Field<&TextScroll::isWaitingToReset>()
                             .Field<&TextScroll::isWaitingToScroll>()
                             .Field<&TextScroll::isRunning>()
                             .Method<&TextScroll::InitRunText>()
                             .Method<&TextScroll::StopRunText>();
}  // namespace

}  // namespace Druv::UI
