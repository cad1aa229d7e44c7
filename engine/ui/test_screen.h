#pragma once

#include <string_view>

#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/device/input.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/math/test_near.h"
#include "engine/ui/canvas.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/events/raycaster.h"
#include "engine/ui/graphics/image.h"

namespace scenix {

// A screen of 400 by 400 pixels with an overlay canvas that takes touches. Its texts are set
// in FontFace::Frames.
class TestScreen {
 public:
  static constexpr double kFrame = 0.02;

  TestScreen() {
    DeviceProfile profile = before_;
    profile.screenWidth = profile.screenHeight = 400;
    profile.font = "";
    Device::SetProfile(profile);
    Time::SetManual(true);
    canvas = SceneObject::Create("Canvas");
    canvas->AddComponent<UICanvas>();
    canvas->AddComponent<UIGraphicRaycaster>();
    canvas->AddComponent<UIEventSystem>();
  }
  ~TestScreen() {
    FrameLoop::Reset();
    Device::SetProfile(before_);
    Time::SetManual(false);
  }

  // An object that covers `area`, counted from the lower left corner of its parent.
  Ref<SceneObject> Add(std::string_view name, const Rect& area, Ref<SceneObject> parent = {}) {
    const auto object = SceneObject::Create(name);
    object->GetTransform()->SetParent((parent ? parent : canvas)->GetTransform(), false);
    const auto rectangle = object->AddComponent<UIRectangle>();
    rectangle->SetAnchors({0, 0}, {0, 0});
    rectangle->SetSizeDelta(area.Size());
    rectangle->SetAnchoredPosition(area.Center());
    return object;
  }
  // The same with an image, so that it can be hit from the next frame on.
  Ref<SceneObject> AddImage(std::string_view name, const Rect& area, Ref<SceneObject> parent = {}) {
    const auto object = Add(name, area, parent);
    object->AddComponent<UIImage>();
    return object;
  }

  static void Step(int frames = 1) {
    while (frames-- > 0) FrameLoop::Step(kFrame);
  }
  // Each takes a frame.
  static void Press(const Vector2& point, int finger = 0) {
    Input::PressTouch(finger, point);
    Step();
  }
  static void MoveTo(const Vector2& point, int finger = 0) {
    Input::MoveTouch(finger, point);
    Step();
  }
  static void Release(int finger = 0) {
    Input::ReleaseTouch(finger);
    Step();
  }

  static void Tap(const Vector2& point) {
    Press(point);
    Release();
  }
  static void Swipe(const Vector2& from, const Vector2& to) {
    Press(from);
    MoveTo(to);
    Release();
  }

  Ref<SceneObject> canvas;

 private:
  const DeviceProfile before_ = Device::Profile();
};

// Tests that begin with such a screen and end without an error in the log, but for those they took.
class ScreenTest : public testing::Test, public TestScreen {
 protected:
  ~ScreenTest() override {
    FrameLoop::Reset();
    EXPECT_EQ(log.Take(), std::vector<std::string>());
  }

  LogRecorder log;
};

}  // namespace scenix
