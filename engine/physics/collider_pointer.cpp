/*
 * Turns the state of the pointer into events for the object under it, once a frame in the Start
 * phase. The nearest hit of a ray from the main camera is the object under the pointer, and
 * FollowPointer compares it with the two objects remembered from earlier frames: the one pressed
 * and the one hovered. Each event goes to the receivers on the object, whose Tell passes it
 * through a callback of its own that scripts can replace.
 */
#include "engine/physics/collider_pointer.h"

#include <utility>

#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/physics/physics.h"
#include "engine/scene/receivers.h"

namespace scenix {

namespace {

Ref<SceneObject> pressed;
Ref<SceneObject> hovered;

// A collider of the plane is seen at the z of its object.
Ref<SceneObject> FindUnderPointer() {
  const Ref<Camera> camera = Camera::GetMain();
  if (!camera) return nullptr;
  const Ray ray = camera->ScreenToRay(Input::GetPointerPosition());
  const auto hit = Physics::Raycast(ray, camera->farClip, camera->cullingMask);
  Ref<SceneObject> nearest = hit ? hit->GetSceneObject() : nullptr;
  // A flat collider has to be nearer than this to win, so without a hit the camera's far distance
  // is the limit.
  float least = hit ? hit->distance : camera->farClip;
  for (const auto& [id, collider] : AnyCollider::Running()) {
    if (!collider->IsFlat() || !camera->SeesLayer(collider->GetSceneObject()->GetLayer())) continue;
    const auto distance =
        Plane::Through(collider->GetTransform()->GetPosition(), {0, 0, 1}).Raycast(ray);
    // The cast holds because only Collider2D answers IsFlat with true. The distance is compared
    // first, which spares the costlier test of the form.
    if (distance && *distance < least &&
        static_cast<const Collider2D*>(collider)->Contains(ray.GetPoint(*distance))) {
      nearest = collider->GetSceneObject();
      least = *distance;
    }
  }
  return nearest;
}

void Tell(Ref<SceneObject> object, ColliderPointer event) {
  TellReceivers<ColliderPointerReceiver>(
      object, [event](ColliderPointerReceiver& receiver) { receiver.Tell(event); });
}

void FollowPointer() {
  // The frame of the release still counts as down. Otherwise nothing would be under the pointer
  // then, and UpAsButton could not reach the object that was pressed.
  const bool isDown =
      Input::IsPointerHeld() || Input::WasPointerPressed() || Input::WasPointerReleased();
  const Ref<SceneObject> under = isDown ? FindUnderPointer() : nullptr;

  // The press is tested first, so its frame tells Down and no Drag. Drag goes to the pressed
  // object even when the pointer has left it.
  if (Input::WasPointerPressed())
    Tell(pressed = under, ColliderPointer::Down);
  else if (Input::IsPointerHeld())
    Tell(pressed, ColliderPointer::Drag);
  if (Input::WasPointerReleased()) {
    if (pressed == under) Tell(pressed, ColliderPointer::UpAsButton);
    // The exchange empties `pressed` before the receivers run, so the press is over by the time
    // they hear of it.
    Tell(std::exchange(pressed, nullptr), ColliderPointer::Up);
  }

  // After a release `under` is null from the next frame on, so Exit comes one frame after Up.
  if (under != hovered) {
    Tell(std::exchange(hovered, under), ColliderPointer::Exit);
    Tell(under, ColliderPointer::Enter);
  }
  Tell(under, ColliderPointer::Over);
}

// After the input of the frame is read, whichever of the two was entered first.
const bool kPointerEntered = (FrameLoop::AddStep(FrameLoop::Phase::Start, &FollowPointer), true);

}  // namespace

std::string_view GetCallbackName(ColliderPointer event) noexcept {
  // Indexed by the event's value, so the names must stand in the order of the enum: Drag is 1 and
  // gives "OnMouseDrag".
  static constexpr std::string_view kNames[] = {"OnMouseDown", "OnMouseDrag", "OnMouseUpAsButton",
                                                "OnMouseUp",   "OnMouseExit", "OnMouseEnter",
                                                "OnMouseOver"};
  return kNames[static_cast<size_t>(event)];
}

void ColliderPointerReceiver::Tell(ColliderPointer event) {
  using enum ColliderPointer;
  // The event is known only at run time, while each callback is a separate instance of On, so
  // every value needs its own case.
  switch (event) {
    case Down:
      return On<Down>();
    case Drag:
      return On<Drag>();
    case UpAsButton:
      return On<UpAsButton>();
    case Up:
      return On<Up>();
    case Exit:
      return On<Exit>();
    case Enter:
      return On<Enter>();
    case Over:
      return On<Over>();
  }
}

// These names must match those of GetCallbackName, and a new event needs a step here as well as a
// name and a case above.
const bool ColliderPointerReceiver::kSteps = [] {
  using enum ColliderPointer;
  using Self = ColliderPointerReceiver;
  return static_cast<bool>(Extend<Self>()
                               .Step<&Self::On<Down>>("OnMouseDown")
                               .Step<&Self::On<Drag>>("OnMouseDrag")
                               .Step<&Self::On<UpAsButton>>("OnMouseUpAsButton")
                               .Step<&Self::On<Up>>("OnMouseUp")
                               .Step<&Self::On<Exit>>("OnMouseExit")
                               .Step<&Self::On<Enter>>("OnMouseEnter")
                               .Step<&Self::On<Over>>("OnMouseOver"));
}();

}  // namespace scenix
