/*
 * Turns the physics contacts of a scene object into calls of registered handlers, and offers
 * raycasts as a component. The template is instantiated for twelve contact kinds, each a component
 * type of its own. Get finds or adds the component, Register and UnRegister edit its event, Hears
 * answers whether a contact is wanted, and OnContact runs the event with the part of the contact
 * that suits the kind. The separate trigger listener holds one script function instead of a list
 * and filters contacts itself.
 */
#pragma once

#include <memory>
#include <type_traits>

#include "engine/base/event.h"
#include "engine/lua/lua_env.h"
#include "engine/object/replaceable.h"
#include "engine/physics/contact.h"
#include "engine/physics/physics.h"
#include "engine/scene/scene_object.h"

namespace zerk::MiniGameBase {

using PhysicsEventName = scenix::ContactKind;
template <class T>
using PhysicsEvent = scenix::Event<const T&>;
struct PhysicsBase {};

// Hands one kind of contact of its object to whoever registers: the other collider for a trigger,
// else the collision. A handler that is registered twice runs twice.
template <PhysicsEventName Kind>
class ContactListener : public scenix::Component, public scenix::ContactReceiver {
 public:
  using Argument = std::conditional_t<IsTrigger(Kind), scenix::Ref<scenix::AnyCollider>,
                                      scenix::SharedRef<scenix::Collision>>;
  using Handler = typename PhysicsEvent<Argument>::Listener;

  // The object's own; added when it has none.
  SCENIX_REPLACEABLE static scenix::Ref<ContactListener> Get(
      scenix::Ref<scenix::SceneObject> object) {
    // Inside the template the bare class name means this Kind's instantiation, so an object that
    // has only a TriggerExitListener still gets a new component from TriggerEnterListener::Get.
    const auto present = object->GetComponent<ContactListener>();
    return present ? present : object->AddComponent<ContactListener>();
  }

  SCENIX_REPLACEABLE void Register(Handler handler) { mEvents.Add(std::move(handler)); }
  // The handler must compare equal to the registered one, so a caller has to keep what it passed
  // to Register.
  SCENIX_REPLACEABLE void UnRegister(Handler handler) { mEvents.Remove(handler); }
  SCENIX_REPLACEABLE void Dispatch(const scenix::LuaReference&) {}  // only the physics step reports

  // False once the last handler is gone, although the component itself stays on the object.
  bool Hears(PhysicsEventName kind) const override { return kind == Kind && !mEvents.Empty(); }
  // The argument is chosen by the template's Kind at compile time and contact.kind is not looked
  // at. The caller must therefore pass only contacts that Hears accepts; another kind would be
  // reported as if it were this one.
  void OnContact(const scenix::Contact& contact) override {
    if constexpr (IsTrigger(Kind))
      mEvents(contact.other);
    else
      mEvents(contact.collision);
  }
  // Drops the handlers, and with them whatever they keep alive.
  SCENIX_REPLACEABLE void OnDestroy() override { mEvents.Clear(); }

 private:
  PhysicsEvent<Argument> mEvents;
};

using CollisionEnterListener = ContactListener<PhysicsEventName::CollisionEnter>;
using CollisionStayListener = ContactListener<PhysicsEventName::CollisionStay>;
using CollisionExitListener = ContactListener<PhysicsEventName::CollisionExit>;
using CollisionEnter2DListener = ContactListener<PhysicsEventName::CollisionEnter2D>;
using CollisionStay2DListener = ContactListener<PhysicsEventName::CollisionStay2D>;
using CollisionExit2DListener = ContactListener<PhysicsEventName::CollisionExit2D>;
using TriggerEnterListener = ContactListener<PhysicsEventName::TriggerEnter>;
using TriggerStayListener = ContactListener<PhysicsEventName::TriggerStay>;
using TriggerExitListener = ContactListener<PhysicsEventName::TriggerExit>;
using TriggerEnter2DListener = ContactListener<PhysicsEventName::TriggerEnter2D>;
using TriggerStay2DListener = ContactListener<PhysicsEventName::TriggerStay2D>;
using TriggerExit2DListener = ContactListener<PhysicsEventName::TriggerExit2D>;

// Tells one function of a script when a trigger in space is entered. Its errors are logged.
class CollisionTriggerListener : public scenix::Component, public scenix::ContactReceiver {
 public:
  static scenix::Ref<CollisionTriggerListener> Get(scenix::Ref<scenix::SceneObject> object);

  void RegisterTriggerEnter(scenix::LuaFunction luaCallback);  // in place of an earlier one
  void UnRegisterTriggerEnter();
  void RemoveAll();

  // This class does not override Hears, so the test for the kind and for a live callback is made
  // in here.
  void OnContact(const scenix::Contact& contact) override;
  void OnDestroy() override;

 private:
  // Empty while nothing is registered.
  scenix::LuaFunction _onTriggerEnter;
};

class PhysicsRaycast : public scenix::Component {
 public:
  // Returns whether something was hit. hitInfo is written in both cases, so its earlier content is
  // lost on a miss as well.
  bool Raycast(const scenix::Vector3& origin, const scenix::Vector3& direction,
               scenix::RayHit& hitInfo, float maxDistance, int32_t layerMask,
               scenix::Triggers queryTriggerInteraction) const;
};

}  // namespace zerk::MiniGameBase
