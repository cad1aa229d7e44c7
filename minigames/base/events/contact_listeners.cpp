/*
 * Implements a script's single trigger-entry callback and a raycast component, and registers them
 * by name together with the contact listener instantiations and the contact kinds. A contact comes
 * in through OnContact, which passes on a 3D trigger entry while a callback is live and hands the
 * script the other collider. The callback is one slot: registering overwrites it, while
 * unregistering, RemoveAll and OnDestroy empty it. The registrations at the end are initialisers
 * of namespace-scope constants, so they run without a call from elsewhere.
 */
#include "minigames/base/events/contact_listeners.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "minigames/base/script_table.h"

namespace zerk::MiniGameBase {

using namespace scenix;

Ref<CollisionTriggerListener> CollisionTriggerListener::Get(Ref<SceneObject> object) {
  // Repeated calls for one object give the same component, so a second caller's callback replaces
  // the first one's instead of running beside it.
  const auto present = object->GetComponent<CollisionTriggerListener>();
  return present ? present : object->AddComponent<CollisionTriggerListener>();
}

void CollisionTriggerListener::RegisterTriggerEnter(LuaFunction luaCallback) {
  _onTriggerEnter = std::move(luaCallback);
}

void CollisionTriggerListener::UnRegisterTriggerEnter() {
  _onTriggerEnter = {};
}

void CollisionTriggerListener::RemoveAll() {
  UnRegisterTriggerEnter();
}

void CollisionTriggerListener::OnContact(const Contact& contact) {
  // The 2D trigger entry is a kind of its own and is turned away here too. An emptied slot ends
  // the call before the function is touched.
  if (contact.kind != ContactKind::TriggerEnter || !IsLive(_onTriggerEnter)) return;
  try {
    // The call goes through a copy, because the script may unregister or replace the callback
    // while it runs, and that would release the function being executed.
    LuaFunction(_onTriggerEnter).Call(contact.other);
  } catch (const Error& error) {
    Log::Error("CollisionTriggerListener OnTriggerEnter Lua callback error: {0}\nStackTrace: {1}",
               error.what(), error.Trace());
  }
}

void CollisionTriggerListener::OnDestroy() {
  RemoveAll();
}

bool PhysicsRaycast::Raycast(const Vector3& origin, const Vector3& direction, RayHit& hitInfo,
                             float maxDistance, int32_t layerMask,
                             Triggers queryTriggerInteraction) const {
  const auto hit =
      Physics::Raycast({origin, direction}, maxDistance, layerMask, queryTriggerInteraction);
  // A miss overwrites hitInfo with a default RayHit, so a caller that reuses the variable does not
  // read the previous hit.
  hitInfo = hit.value_or(RayHit());
  return hit.has_value();
}

namespace {

template <class Listener>
bool RegisterListener(std::string_view fullName) {
  // The s_ names are second names for the same two member functions, so a handler added under one
  // name can be removed under the other.
  Register<Listener, Component>(fullName)
      .template MethodNamed<&Listener::Get>("Get")
      .template MethodNamed<&Listener::Register>("Register")
      .template MethodNamed<&Listener::UnRegister>("UnRegister")
      .template MethodNamed<&Listener::Dispatch>("Dispatch")
      .template MethodNamed<&Listener::Register>("s_Register")
      .template MethodNamed<&Listener::UnRegister>("s_UnRegister");
  return true;
}

const bool kListeners[] = {
    RegisterListener<CollisionEnterListener>("zerk.MiniGameBase.CollisionEnterListener"),
    RegisterListener<CollisionStayListener>("zerk.MiniGameBase.CollisionStayListener"),
    RegisterListener<CollisionExitListener>("zerk.MiniGameBase.CollisionExitListener"),
    RegisterListener<CollisionEnter2DListener>("zerk.MiniGameBase.CollisionEnter2DListener"),
    RegisterListener<CollisionStay2DListener>("zerk.MiniGameBase.CollisionStay2DListener"),
    RegisterListener<CollisionExit2DListener>("zerk.MiniGameBase.CollisionExit2DListener"),
    RegisterListener<TriggerEnterListener>("zerk.MiniGameBase.TriggerEnterListener"),
    RegisterListener<TriggerStayListener>("zerk.MiniGameBase.TriggerStayListener"),
    RegisterListener<TriggerExitListener>("zerk.MiniGameBase.TriggerExitListener"),
    RegisterListener<TriggerEnter2DListener>("zerk.MiniGameBase.TriggerEnter2DListener"),
    RegisterListener<TriggerStay2DListener>("zerk.MiniGameBase.TriggerStay2DListener"),
    RegisterListener<TriggerExit2DListener>("zerk.MiniGameBase.TriggerExit2DListener")};

using enum ContactKind;
// PhysicsEventName is an alias of ContactKind, so the enumerators come from there while scripts
// find them under the name given here.
const bool kNames =
    RegisterEnum<PhysicsEventName, CollisionEnter, CollisionExit, CollisionStay, CollisionEnter2D,
                 CollisionExit2D, CollisionStay2D, TriggerEnter, TriggerExit, TriggerStay,
                 TriggerEnter2D, TriggerExit2D, TriggerStay2D>(
        "zerk.MiniGameBase.PhysicsEventName");
const auto kBase = Register<PhysicsBase>();

const auto kTrigger = Register<CollisionTriggerListener, Component>()
                          .Method<&CollisionTriggerListener::Get>()
                          .Method<&CollisionTriggerListener::RegisterTriggerEnter>()
                          .Method<&CollisionTriggerListener::UnRegisterTriggerEnter>()
                          .Method<&CollisionTriggerListener::RemoveAll>();

const auto kRaycast = Register<PhysicsRaycast, Component>().Method<&PhysicsRaycast::Raycast>();

}  // namespace

}  // namespace zerk::MiniGameBase
