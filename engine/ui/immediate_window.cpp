/*
 * Lays out developer windows anew in each frame, with no widget objects kept. The constructor
 * finds out whether the pointer is over this window, applies a drag or a scroll to the caller's
 * State and writes the title. Each widget call then takes the next row and reads the pointer at
 * once. The destructor stores the size that the rows came to, which the next frame's scrolling
 * needs. Windows and shapes gather in one shared Passes.
 */
#include "engine/ui/immediate_window.h"

#include <algorithm>
#include <utility>

#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"

namespace scenix {

namespace {

constexpr float kLineHeight = 1.4f;  // of the font's size
constexpr float kDragPixels = 10;    // a touch that goes further is no tap
constexpr std::string_view kTypedKeys = "abcdefghijklmnopqrstuvwxyz0123456789_";

struct Shown {
  const ImmediateWindow::State* state;
  Rect place;
};

struct Passes {
  int frame = -1;
  std::vector<Shown> windows;
  std::vector<Shown> formerWindows;  // of the pass before, the topmost last
  std::vector<ImmediateShape> shapes;
};

// The first call in a new frame turns the windows so far into the former ones and drops the old
// shapes; later calls in that frame change nothing.
Passes& Current() {
  static Passes passes;
  if (std::exchange(passes.frame, Time::FrameCount()) != Time::FrameCount()) {
    passes.formerWindows = std::exchange(passes.windows, {});
    passes.shapes.clear();
  }
  return passes;
}

// Asks the former pass, since windows made later in this one aren't known yet. The last match
// wins, as later windows lie on top. A window shown for the first time isn't found and takes no
// press.
const ImmediateWindow::State* TopmostAt(const Vector2& point) {
  const ImmediateWindow::State* topmost = nullptr;
  for (const Shown& window : Current().formerWindows) {
    if (window.place.Contains(point)) topmost = window.state;
  }
  return topmost;
}

}  // namespace

ImmediateWindow::ImmediateWindow(std::string title, State& state, const Look& look)
    : state_(state), look_(look), pointer_(Input::GetPointerPosition()) {
  pointer_.y = static_cast<float>(Screen::GetHeight()) - pointer_.y;
  isUnderPointer_ = TopmostAt(pointer_) == &state_;
  FollowPointer();
  const Rect& place = state_.place;
  Current().windows.push_back({&state_, place});
  Immediate::Label({place.x, place.y, place.width, look_.buttonHeight}, std::move(title),
                   {look_.fontSize});
}

// Only now is the content's full size known. The press is dropped here, so that the widgets still
// see it in the frame of the release.
ImmediateWindow::~ImmediateWindow() {
  state_.contentSize = used_;
  if (!Input::IsPointerHeld()) state_.isPressed = false;
}

void ImmediateWindow::FollowPointer() {
  if (Input::WasPointerPressed()) {
    state_.pressedAt = pointer_;
    state_.isPressed = isUnderPointer_;
    state_.isDragged = false;
    state_.active = nullptr;
  } else if (state_.isPressed && state_.active == nullptr) {
    // Once past 10 pixels the touch stays a drag, even if the finger comes back.
    state_.isDragged |= glm::distance(pointer_, state_.pressedAt) > kDragPixels;
    const Vector2 way = state_.isDragged ? Input::GetPointerDelta() * Vector2(1, -1) : Vector2(0);
    if (state_.pressedAt.y < GetBody().y) {
      state_.place.x += way.x;
      state_.place.y += way.y;
      // The starting point travels with the title; otherwise the body of a window dragged upwards
      // would slide under it and turn the move into a scroll.
      state_.pressedAt += way;
    } else {
      state_.scroll -= way;
    }
  }
  // Content 500 high in a body of 300 can scroll from 0 to 200; content that fits stays at 0.
  const Vector2 hidden = glm::max(state_.contentSize - GetBody().Size(), 0.0f);
  state_.scroll = glm::clamp(state_.scroll, Vector2(0), hidden);
}

Rect ImmediateWindow::GetBody() const noexcept {
  return Rect::Between(state_.place.Min() + Vector2(0, look_.buttonHeight), state_.place.Max());
}

Rect ImmediateWindow::Reserve(const Vector2& size) {
  // The second of two rows 30 high, scrolled by 10, starts 20 below the top of the body.
  const Vector2 corner = GetBody().Min() + Vector2(0, used_.y) - state_.scroll;
  used_ = {std::max(used_.x, size.x), used_.y + size.y};
  return Rect::Between(corner, corner + size);
}

Rect ImmediateWindow::NextRow(float height) {
  Rect row = Reserve({state_.place.width, height});
  row.x = state_.place.x;  // rows don't scroll sideways
  return row;
}

bool ImmediateWindow::WasTapped(const Rect& place) const {
  return state_.isPressed && !state_.isDragged && Input::WasPointerReleased() &&
         place.Contains(pointer_) && GetBody().Contains(pointer_);
}

void ImmediateWindow::LabelAt(const Rect& place, std::string text) const {
  if (place.Overlaps(GetBody())) Immediate::Label(place, std::move(text), {look_.fontSize});
}

void ImmediateWindow::Shape(const ImmediateShape& shape) const {
  if (shape.place.Overlaps(GetBody())) Current().shapes.push_back(shape);
}

void ImmediateWindow::Label(std::string text) {
  LabelAt(NextRow(static_cast<float>(look_.fontSize) * kLineHeight), std::move(text));
}

bool ImmediateWindow::Button(std::string text) {
  const Rect place = NextRow(look_.buttonHeight);
  LabelAt(place, std::move(text));
  return WasTapped(place);
}

void ImmediateWindow::Toggle(std::string text, bool& value) {
  if (Button((value ? "[x] " : "[ ] ") + std::move(text))) value = !value;
}

void ImmediateWindow::Choice(std::span<const std::string> options, int& chosen) {
  Rect place = NextRow(look_.buttonHeight);
  // The 1 keeps an empty list of options from dividing by zero.
  place.width /= static_cast<float>(std::max<size_t>(options.size(), 1));
  for (size_t i = 0; i < options.size(); ++i, place.x += place.width) {
    if (WasTapped(place)) chosen = static_cast<int>(i);
    LabelAt(place, options[i]);
    if (std::cmp_equal(chosen, i)) Shape({place, kWhite, 1});
  }
}

void ImmediateWindow::Slider(std::string text, float& value, float min, float max) {
  const Rect place = NextRow(look_.buttonHeight);
  if (state_.isPressed && Input::WasPointerPressed() && place.Contains(pointer_) &&
      GetBody().Contains(pointer_)) {
    // While active is set, FollowPointer doesn't scroll with the drag. The value is known by its
    // address, which must stay the same between frames.
    state_.active = &value;
  }
  if (state_.isPressed && state_.active == &value) {
    value = Lerp(min, max, InverseLerp(place.x, place.Max().x, pointer_.x));
  }
  LabelAt(place, std::move(text));
  Shape({{place.x, place.y, place.width * InverseLerp(min, max, value), place.height}, kWhite, 1});
}

void ImmediateWindow::TextField(const std::string& title, std::string& text) {
  // Keys are read before the tap is, so typing starts in the frame after it. The next press
  // anywhere ends it.
  if (state_.active == &text) {
    for (size_t i = 0; i < kTypedKeys.size(); ++i) {
      if (Input::WasKeyPressed(kTypedKeys.substr(i, 1))) text += kTypedKeys[i];
    }
    if (Input::WasKeyPressed("backspace") && !text.empty()) text.pop_back();
  }
  if (Button(title + " " + text)) state_.active = &text;
}

std::span<const ImmediateShape> ImmediateWindow::GetShapes() {
  return Current().shapes;
}

}  // namespace scenix
