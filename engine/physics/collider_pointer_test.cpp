/*
 * Plays touches through whole frames and compares the events that two objects hear, as one string
 * in the order of their arrival. A flat coin stands before a solid wall, so both kinds of collider
 * compete for the same ray.
 */
#include "engine/physics/collider_pointer.h"

#include <string>
#include <utility>

#include <gtest/gtest.h>

#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/physics/colliders.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

std::string heard;

class Touched : public Component, public ColliderPointerReceiver {
 public:
  void OnColliderPointer(ColliderPointer event) override {
    // Cuts off the seven letters of "OnMouse", so "OnMouseDown" on the coin is heard as "coin:Down
    // ".
    heard += GetName() + ":" + std::string(GetCallbackName(event).substr(7)) + " ";
  }
};
const auto kTouched = Register<Touched, Component>();

std::string Frame() {
  FrameLoop::Step(0.02);
  // Hands over what was heard and empties it, so each expectation covers a single frame.
  return std::exchange(heard, {});
}

TEST(ColliderPointerTest, TheNearestColliderOfEitherWorldHearsOfTheFinger) {
  const auto camera = SceneObject::Create("Camera")->AddComponent<Camera>();
  camera->GetSceneObject()->SetTag("MainCamera");
  const auto place = [](const char* name, float z) {
    const auto object = SceneObject::Create(name);
    object->GetTransform()->SetPosition({0, 0, z});
    object->AddComponent<Touched>();
    return object;
  };
  // One unit thick around z 10, its near face is at 9.5, behind the coin at 5.
  place("wall", 10)->AddComponent<BoxCollider>()->SetSize({50, 50, 1});
  place("coin", 5)->AddComponent<CircleCollider2D>();
  const Vector2 middle = camera->GetPixelRect().Center();

  EXPECT_EQ(Frame(), "");
  Input::PressTouch(0, middle);
  EXPECT_EQ(Frame(), "coin:Down coin:Enter coin:Over ");
  Input::ReleaseTouch(0);
  EXPECT_EQ(Frame(), "coin:UpAsButton coin:Up coin:Over ");
  EXPECT_EQ(Frame(), "coin:Exit ");

  Input::PressTouch(0, middle);
  Frame();
  // Far enough from the middle to miss the coin but not the wide wall. The coin still gets Drag,
  // as it was pressed.
  Input::MoveTouch(0, {10, 10});
  EXPECT_EQ(Frame(), "coin:Drag coin:Exit wall:Enter wall:Over ");
  Input::ReleaseTouch(0);
  // No UpAsButton, because the release is over the wall and the press was on the coin.
  EXPECT_EQ(Frame(), "coin:Up wall:Over ");
  FrameLoop::Reset();
}

}  // namespace
}  // namespace scenix
