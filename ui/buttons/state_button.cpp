/*
 * Lets scripts choose the look through SetState, while a press and a release change the size.
 * Blank and Selected store what they replace in oldOpacity or oldSprite, and the next SetState
 * puts it back before it applies its own look. isHeld_ carries the press over to OnDisable, which
 * then undoes the size.
 */
#include "ui/buttons/state_button.h"

#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

using namespace scenix;

void StateButton::SetState(double state) {
  const Ref<UIImage> image = GetImage();
  // Undoing comes first. From Blank to Blank, with an alpha of 0.8 and a blankOpacity of 0.3, the
  // alpha returns to 0.8 and 0.8 is stored again; otherwise 0.3 would be stored and the first
  // alpha lost.
  if (oldOpacity >= 0) image->SetAlpha(std::exchange(oldOpacity, -1));
  if (oldSprite) image->SetSprite(std::exchange(oldSprite, nullptr));

  curState = static_cast<State>(TruncateToInt(state));
  // Without a selectedSprite curState still becomes Selected, but the look stays normal.
  if (curState == State::Selected && selectedSprite) {
    oldSprite = image->GetSprite();
    image->SetSprite(selectedSprite);
  } else if (curState == State::Blank) {
    oldOpacity = image->GetColor().a;
    image->SetAlpha(blankOpacity);
  }
}

void StateButton::OnPointerDown(const PointerData& eventData) {
  UISelectable::OnPointerDown(eventData);
  isHeld_ = true;
  GetTransform()->SetLocalScale(Vector3(pressedSize));
}

void StateButton::OnPointerUp(const PointerData& eventData) {
  isHeld_ = false;
  // The size goes to 1, not to what it was before the press, so the button should be laid out at
  // scale 1.
  GetTransform()->SetLocalScale(Vector3(1));
  UISelectable::OnPointerUp(eventData);
  if (!eventData->dragging) Raise(onClick);
}

void StateButton::OnDisable() {
  UISelectable::OnDisable();
  if (std::exchange(isHeld_, false)) GetTransform()->SetLocalScale(Vector3(1));
}

namespace {
using State = StateButton::State;
const bool kStates = RegisterEnum<State, State::Blank, State::Normal, State::Selected>();
const auto kStateButton = Register<StateButton, UISelectable>()
                              .Field<&StateButton::onClick>()
                              .Stored()
                              .Field<&StateButton::curState>()
                              .Field<&StateButton::blankOpacity>()
                              .Field<&StateButton::pressedSize>()
                              .Field<&StateButton::selectedSprite>()
                              .Field<&StateButton::oldOpacity>()
                              .Field<&StateButton::oldSprite>()
                              .Method<&StateButton::SetState>()
                              .Method<&StateButton::OnPointerDown>()
                              .Method<&StateButton::OnPointerUp>();
}  // namespace

}  // namespace Druv::UI
