/*
 * Shows a label and reports a tap when press and release both fall inside it.
 */
#include "engine/ui/immediate_button.h"

#include <utility>

#include "engine/device/device.h"
#include "engine/device/input.h"

namespace scenix {

bool ImmediateButton::Show(const Rect& place, std::string text, const ImmediateStyle& style) {
  Immediate::Label(place, std::move(text), style);
  const Vector2 pointer = Input::GetPointerPosition();
  const bool inside =
      place.Contains({pointer.x, static_cast<float>(Device::Profile().screenHeight) - pointer.y});
  if (Input::WasPointerPressed()) pressed_ = inside;
  // The exchange disarms the button on each release, even one outside its place.
  return Input::WasPointerReleased() && std::exchange(pressed_, false) && inside;
}

}  // namespace scenix
