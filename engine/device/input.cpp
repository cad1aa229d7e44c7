/*
 * Gathers touches, keys and wheel turns as they are reported and lets them take effect once a
 * frame. The press, move and release calls only queue; the steps of the Input phase carry the
 * queues over into the state that the getters read, so these answers hold still between two
 * samplings. Touch changes that would hide a press or a release wait for a later frame. The
 * gyroscope bypasses the queues and changes at once. Nothing here is locked, so the calls must not
 * overlap across threads.
 */
#include "engine/device/input.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

struct TouchEvent {
  int finger;
  TouchPhase phase;
  Vector2 position;
};
struct Key {
  std::string name;
  bool pressed;  // in this frame
  bool held;
};

std::vector<TouchEvent> waitingTouches;
std::vector<std::pair<std::string, bool>> waitingKeys;

std::vector<Touch> touches;
std::vector<Key> keys;
std::optional<int> pointer;  // the finger that it follows
// A copy that stays when the pointer is gone, so GetPointerPosition still tells where it last was.
Touch pointerTouch;

Vector2 waitingWheel{0};
Vector2 wheel{0};
Vector3 rotationRate{0};
bool isGyroscopeEnabled = false;

Touch* FindTouch(int finger) {
  const auto found = std::ranges::find(touches, finger, &Touch::finger);
  return found == touches.end() ? nullptr : &*found;
}

// False when the touch has had its change for this frame.
bool Apply(const TouchEvent& event) {
  Touch* touch = FindTouch(event.finger);
  if (event.phase == TouchPhase::Began) {
    // A finger pressed again waits until its old touch has ended and left the list.
    if (touch != nullptr) return false;
    touches.push_back({event.finger, event.position, {}, TouchPhase::Began});
    return true;
  }
  // A move or release of a finger that isn't down has nothing to change, so it is dropped from the
  // queue.
  if (touch == nullptr) return true;
  // Began and Ended each keep a sampling to themselves. A press at 10, a move to 15 and a release
  // queued together show as Began in the first frame and as Ended with a delta of 5 in the next.
  if (touch->phase == TouchPhase::Began || touch->phase == TouchPhase::Ended) return false;
  touch->phase = event.phase;
  if (event.phase == TouchPhase::Moved) {
    // Moves within one frame add up: from 10 to 15 and on to 18 gives a delta of 8.
    touch->delta += event.position - touch->position;
    touch->position = event.position;
  }
  return true;
}

void SampleTouches() {
  // Ended touches must go before the loop below, which would turn them into stationary ones that
  // nothing removes.
  std::erase_if(touches, [](const Touch& touch) { return touch.phase == TouchPhase::Ended; });
  for (Touch& touch : touches) {
    touch.phase = TouchPhase::Stationary;
    touch.delta = {};
  }
  // What Apply has used leaves the queue. The rest keeps its order for the next frame.
  std::erase_if(waitingTouches, Apply);

  if (pointer && FindTouch(*pointer) == nullptr) pointer.reset();
  // Only a fresh touch at the head of the list becomes the pointer. If fingers 1 and 2 are down
  // and 1 is lifted, 2 doesn't take over, and neither does a new finger while 2 stays down.
  if (!pointer && !touches.empty() && touches.front().phase == TouchPhase::Began) {
    pointer = touches.front().finger;
  }
  if (pointer) pointerTouch = *FindTouch(*pointer);
}

void SampleKeys() {
  // Runs before the queue is read, so a key pressed and released within one frame stays until the
  // next sampling and WasKeyPressed can still see it.
  std::erase_if(keys, [](const Key& key) { return !key.held; });
  for (Key& key : keys) key.pressed = false;
  for (const auto& [name, down] : std::exchange(waitingKeys, {})) {
    const auto known = std::ranges::find(keys, name, &Key::name);
    // A press of a key already listed doesn't set pressed again, so repeats while it is held
    // aren't new presses.
    if (known != keys.end())
      known->held = down;
    else if (down)
      keys.push_back({name, true, true});
  }
}

void SampleWheel() {
  // Turns queued since the last frame count for one frame only.
  wheel = std::exchange(waitingWheel, Vector2(0));
}

// Clears the queues along with the state, so input reported before the reset can't show up after
// it.
void Reset() {
  waitingWheel = wheel = Vector2(0);
  rotationRate = Vector3(0);
  isGyroscopeEnabled = false;
  waitingTouches.clear();
  waitingKeys.clear();
  touches.clear();
  keys.clear();
  pointer.reset();
}

// The constant exists to run this during static initialization, which hooks the steps into the
// frame loop.
const bool kSteps = [] {
  FrameLoop::AddStep(FrameLoop::Phase::Input, &SampleTouches);
  FrameLoop::AddStep(FrameLoop::Phase::Input, &SampleKeys);
  FrameLoop::AddStep(FrameLoop::Phase::Input, &SampleWheel);
  FrameLoop::AddStep(FrameLoop::Phase::Reset, &Reset);
  return true;
}();

const auto kInput = Register<Input>()
                        .Method<&Input::GetPointerPosition>()
                        .Method<&Input::WasPointerPressed>()
                        .Method<&Input::IsPointerHeld>()
                        .Method<&Input::WasPointerReleased>()
                        .Method<&Input::WasKeyPressed>()
                        .Method<&Input::IsKeyHeld>()
                        .Method<&Input::WasAnythingPressed>()
                        .Method<&Input::GetWheelDelta>()
                        .Method<&Input::PressTouch>()
                        .Method<&Input::MoveTouch>()
                        .Method<&Input::ReleaseTouch>()
                        .Method<&Input::PressKey>()
                        .Method<&Input::ReleaseKey>();

}  // namespace

const std::vector<Touch>& Input::GetTouches() noexcept {
  return touches;
}

Vector2 Input::GetPointerPosition() noexcept {
  return pointerTouch.position;
}

Vector2 Input::GetPointerDelta() noexcept {
  return pointer ? pointerTouch.delta : Vector2(0);
}

int Input::GetPointerFinger() noexcept {
  return pointer.value_or(-1);
}

bool Input::WasPointerPressed() noexcept {
  return pointer && pointerTouch.phase == TouchPhase::Began;
}

// True from the frame of the press on, but already false in the frame of the release.
bool Input::IsPointerHeld() noexcept {
  return pointer && pointerTouch.phase != TouchPhase::Ended;
}

bool Input::WasPointerReleased() noexcept {
  return pointer && pointerTouch.phase == TouchPhase::Ended;
}

bool Input::WasKeyPressed(std::string_view key) noexcept {
  const auto known = std::ranges::find(keys, key, &Key::name);
  return known != keys.end() && known->pressed;
}

bool Input::IsKeyHeld(std::string_view key) noexcept {
  const auto known = std::ranges::find(keys, key, &Key::name);
  return known != keys.end() && known->held;
}

// Counts a touch of any finger, not just the pointer's, but not the wheel.
bool Input::WasAnythingPressed() noexcept {
  return std::ranges::any_of(keys, &Key::pressed) ||
         std::ranges::find(touches, TouchPhase::Began, &Touch::phase) != touches.end();
}

Vector2 Input::GetWheelDelta() noexcept {
  return wheel;
}

Vector3 Input::GetRotationRate() noexcept {
  // The last rate is kept while the gyroscope is off and shows again once it is on.
  return isGyroscopeEnabled ? rotationRate : Vector3(0);
}

bool Input::IsGyroscopeEnabled() noexcept {
  return isGyroscopeEnabled;
}

void Input::SetGyroscopeEnabled(bool enabled) noexcept {
  isGyroscopeEnabled = enabled;
}

void Input::TurnWheel(Vector2 notches) {
  waitingWheel += notches;
}

void Input::TurnPhone(Vector3 radiansPerSecond) {
  // Replaces the old value, since it is a speed and not a distance to add up, and holds until the
  // next call or a reset.
  rotationRate = radiansPerSecond;
}

void Input::PressTouch(int finger, Vector2 position) {
  waitingTouches.push_back({finger, TouchPhase::Began, position});
}

void Input::MoveTouch(int finger, Vector2 position) {
  waitingTouches.push_back({finger, TouchPhase::Moved, position});
}

void Input::ReleaseTouch(int finger) {
  // The position stays empty because Apply doesn't read it for a release: the touch ends where it
  // last was.
  waitingTouches.push_back({finger, TouchPhase::Ended, {}});
}

void Input::PressKey(std::string_view key) {
  waitingKeys.emplace_back(key, true);
}

void Input::ReleaseKey(std::string_view key) {
  waitingKeys.emplace_back(key, false);
}

}  // namespace scenix
