/*
 * Answers questions about the screen straight from the device's profile and registers them as
 * properties. Nothing is kept here, so a changed profile shows at the next call.
 */
#include "engine/device/screen.h"

#include "engine/device/device.h"
#include "engine/object/register.h"

namespace scenix {

int Screen::GetWidth() noexcept {
  return Device::Profile().screenWidth;
}

int Screen::GetHeight() noexcept {
  return Device::Profile().screenHeight;
}

Vector2 Screen::GetSize() noexcept {
  return {GetWidth(), GetHeight()};
}

ScreenOrientation Screen::GetOrientation() {
  // The profile holds the orientation as a name, which is looked up among the constants that
  // kOrientations registers below. A name that isn't found gives Portrait.
  const Constant* named = ClassOf<ScreenOrientation>().FindConstant(Device::Profile().orientation);
  return named == nullptr ? ScreenOrientation::Portrait
                          : FromValue<ScreenOrientation>(named->value);
}

Rect Screen::GetSafeArea() noexcept {
  const std::vector<float>& area = Device::Profile().safeArea;
  // A list that hasn't exactly four numbers, such as an empty one, means that the whole screen can
  // be used.
  if (area.size() != 4) return Rect::Between({0, 0}, GetSize());
  return {area[0], area[1], area[2], area[3]};
}

int Screen::GetKeyboardHeight() noexcept {
  return Device::Profile().keyboardHeight;
}

namespace {
using enum ScreenOrientation;
const bool kOrientations =
    RegisterEnum<ScreenOrientation, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight>();
const auto kScreen = Register<Screen>()
                         .Property<&Screen::GetWidth>("width")
                         .Property<&Screen::GetHeight>("height")
                         .Property<&Screen::GetOrientation>("orientation")
                         .Property<&Screen::GetSafeArea>("safeArea")
                         .Property<&Screen::GetKeyboardHeight>("keyboardHeight");
}  // namespace

}  // namespace scenix
