/*
 * Sorts left clicks by their count: the first starts a timer that ends in SingleClick, the second
 * kills the timer and runs DoubleClick at once. A submit goes another way, through ShowState and a
 * routine, and raises neither event. Both handlers ask IsUsable before they act, so a button that
 * is not usable stays still.
 */
#include "ui/buttons/double_click_button.h"

#include "engine/object/register.h"
#include "engine/tween/tween.h"

namespace Druv::UI {

using namespace scenix;

namespace {
constexpr float kSingleClickDelay = 0.25f;
}  // namespace

void DoubleClickButton::SingleClick() {
  RaiseToCaller(m_OnClick);
}

void DoubleClickButton::DoubleClick() {
  RaiseToCaller(m_OnDoubleClick);
}

void DoubleClickButton::OnPointerClick(const PointerData& eventData) {
  if (eventData->button != PointerButton::Left || !IsUsable()) return;
  const Ref<DoubleClickButton> self = this;
  // With clicks at 0 and 0.1 s, the call due at 0.25 s is killed at 0.1 s and just DoubleClick
  // runs. A count of 3 or more matches neither branch.
  if (eventData->clickCount == 1) {
    Tween::CallAfter(self, kSingleClickDelay, Bind<&DoubleClickButton::SingleClick>(self));
  } else if (eventData->clickCount == 2) {
    // The delayed call was made on self, which is how it is found here; other tweens made on this
    // button go with it.
    Tween::KillAll(self);
    DoubleClick();
  }
}

void DoubleClickButton::OnSubmit(const PointerData&) {
  if (!IsUsable()) return;
  ShowState(SelectionState::Pressed, false);
  StartRoutine(OnFinishSubmit());
}

Routine DoubleClickButton::OnFinishSubmit() {
  return ShowOwnStateAfterFade();
}

namespace {
const auto kDoubleClickButton = Register<DoubleClickButton, UISelectable>()
                                    .Field<&DoubleClickButton::m_OnClick>()
                                    .Stored()
                                    .Field<&DoubleClickButton::m_OnClick>("onClick")
                                    .Stored()
                                    .Field<&DoubleClickButton::m_OnDoubleClick>()
                                    .Stored()
                                    .Field<&DoubleClickButton::m_OnDoubleClick>("onDoubleClick")
                                    .Stored()
                                    .Method<&DoubleClickButton::SingleClick>()
                                    .Method<&DoubleClickButton::DoubleClick>()
                                    .Method<&DoubleClickButton::OnPointerClick>()
                                    .Method<&DoubleClickButton::OnSubmit>()
                                    .Method<&DoubleClickButton::OnFinishSubmit>();
}  // namespace

}  // namespace Druv::UI
