/*
 * Static helpers that scripts call on engine objects, registered at the end as extensions. The
 * interval listeners share the map `wrappers`: adding stores, under the script's action, the
 * delegate that the event really holds, and removing needs that entry to find it again. The gray
 * material and the corner buffer are also kept between calls. Lookups by type name go through
 * UIUtil.
 */
#include "ui/util/object_extention.h"

#include <functional>
#include <unordered_map>

#include "core/logging/trace_log.h"
#include "core/util/shader_collection_warm_up.h"
#include "engine/draw/material.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/graphics/shadow.h"
#include "engine/ui/rectangle.h"
#include "ui/util/ui_util.h"

namespace Druv::Script {

using Base::TraceLog;
using scenix::Class;
using scenix::Component;
using scenix::Object;
using scenix::Ref;
using scenix::SceneObject;
using Extention = ScenixEngineObjectExtention;

namespace {

// Low enough for a first click at time 0 to count: 0 - (-4) is 4, which passes an interval of 0.5.
constexpr double kBeforeAnyClick = -4;  // seconds since start

struct ActionHash {
  // Actions on one target share a bucket, and the map's equality tells them apart.
  size_t operator()(const Extention::Action& action) const {
    return std::hash<void*>()(action.Target());
  }
};

// For each action, the listener that calls it.
std::unordered_map<Extention::Action, Extention::Action, ActionHash> wrappers;

// Made by SetGray once the shader is found, then shared by the graphics that it turns gray.
Ref<scenix::Material> grayMaterial;

Ref<Component> Refuse(std::string_view why) {
  TraceLog::PrintError(why);
  return nullptr;
}

Ref<Component> FindByTypeName(const SceneObject& object, const std::string& name) {
  return Common_Util::UIUtil::GetComponent(Ref<Component>(object.GetTransform()), name, "");
}

}  // namespace

bool Extention::IsNull(Ref<Object> o) {
  return !o || o->IsMarkedDestroyed();
}

void Extention::AddIntervalListener(const Clicks& self, const Action& action, float interval) {
  scenix::UIEvent<>& clicks = *self;
  if (!action) throw scenix::NullReference("an interval listener needs an action");
  // The time of the last counted click lives in the lambda, so listeners don't hold up one
  // another.
  const Action wrapper = [action, interval, lastInvoke = kBeforeAnyClick]() mutable {
    const double now = scenix::Time::SinceStartup();
    // A refused click leaves `lastInvoke` alone: with 0.5 and clicks at 0, 0.3 and 0.6, the first
    // and the third count.
    if (now - lastInvoke < interval) return;
    // Set before the call, so the click has counted even if the action throws.
    lastInvoke = now;
    action();
  };
  // The entry comes first: when the action is known already, this throws before the event gets
  // another listener.
  if (!wrappers.emplace(action, wrapper).second)
    throw scenix::Error("the action is an interval listener already");
  clicks.AddListener(wrapper);
}

// `self` must be the event that the action was added to, since the map keeps the wrapper but not
// its event.
void Extention::RemoveIntervalListener(const Clicks& self, const Action& action) {
  const auto found = wrappers.find(action);
  if (found == wrappers.end()) {
    TraceLog::PrintError("Remove listener that hasn't added");
    return;
  }
  self->RemoveListener(found->second);
  wrappers.erase(found);
}

// Events differ by their arguments, and have only this method's name in common.
void Extention::RemoveAllListeners(const scenix::Value& self) {
  const auto* event = self.As<scenix::SharedObject>();
  // A plain value such as 5 gives no event and so no method, and the call ends quietly.
  const scenix::MethodInfo* method =
      event == nullptr ? nullptr : event->type->FindMethod("RemoveAllListeners");
  // The method may belong to a base class, so the pointer is first turned into one to its `owner`.
  if (method != nullptr) method->Call(event->type->Upcast(event->object.get(), *method->owner), {});
}

// An action from AddIntervalListener needs RemoveIntervalListener instead, as the event holds its
// wrapper and not the action.
void Extention::RemoveListenersEx(const Clicks& go, const Action& action) {
  if (go && action) return go->RemoveListener(action);
  TraceLog::PrintError(scenix::Format("RemoveListenersEx ERROR  go{0},action:{1}",
                                      scenix::ToValue(go), scenix::ToValue(action)));
}

void Extention::SetActive(Ref<Object> self, bool active) {
  if (const auto* component = dynamic_cast<Component*>(self.Get()))
    SetActiveEx(component->GetSceneObject(), active);
}

void Extention::SetActive(Ref<Object> self, int32_t) {
  SetActive(self, true);
}

void Extention::SetActive(Ref<Object> self) {
  SetActive(self, false);
}

void Extention::SetActiveEx(Ref<SceneObject> go, bool b) {
  // Skips the engine call when the object's own switch is as wanted already; the state of its
  // parents plays no part.
  if (go && go->IsActiveSelf() != b) go->SetActive(b);
}

Ref<scenix::Transform> Extention::FindEx(Ref<scenix::Transform> go, const std::string& path) {
  if (!go) return nullptr;
  TraceLog::PrintLog("Find:" + go->GetName() + "->" + path);
  return go->Find(path);
}

Ref<Component> Extention::GetComponentEx(Ref<Component> component, const Class& type) {
  if (!component) return Refuse("GetComponentEx  type component  is null");
  return component->GetSceneObject()->GetComponent(type);
}

Ref<Component> Extention::GetComponentEx(Ref<Component> component, const std::string& comp) {
  if (!component) return Refuse("GetComponentEx component  is null");
  if (comp.empty()) return Refuse("GetComponentEx component  comp null or empty");
  return FindByTypeName(*component->GetSceneObject(), comp);
}

Ref<Component> Extention::GetComponentEx(Ref<SceneObject> go, const Class& type) {
  if (!go) return Refuse("GetComponentEx  type go  is null");
  return go->GetComponent(type);
}

Ref<Component> Extention::GetComponentEx(Ref<SceneObject> go, const std::string& comp) {
  if (!go) return Refuse("GetComponentEx go  is null");
  if (comp.empty()) return Refuse("GetComponentEx go  comp null or empty");
  return FindByTypeName(*go, comp);
}

Extention::Corners Extention::GetWorldCornersEx(Ref<scenix::UIRectangle> self, bool newbuff) {
  const auto found = self->GetWorldCorners();
  const Corners corners =
      newbuff ? Corners(std::make_shared<Corners::element_type>()) : cache4Vector3Array;
  // Refills the vector in place, so with the shared buffer whoever kept the last result sees the
  // new corners.
  corners->assign(found.begin(), found.end());
  return corners;
}

void Extention::SetGray(Ref<scenix::UIGraphic> self, bool val) {
  if (!grayMaterial) {
    const Ref<scenix::Shader> shader = Render::ShaderCollectionWarmUp::Find("Unlit/Gray");
    if (!shader) return;
    grayMaterial = scenix::Create<scenix::Material>(shader);
  }
  // Null takes the material away; it doesn't bring back one that the graphic had before it turned
  // gray.
  self->SetMaterial(val ? grayMaterial : nullptr);
}

void Extention::SetOutlineShadowColor(Ref<scenix::UIGraphic> self,
                                      const scenix::Color& outlineColor,
                                      const scenix::Color& shadowColor) {
  const Ref<SceneObject> object = self->GetSceneObject();
  if (const auto outline = object->GetComponent<scenix::UIOutline>())
    outline->SetEffectColor(outlineColor);
  // With an outline alone on the object this finds it again, and the later color stays.
  if (const auto shadow = object->GetComponent<scenix::UIShadow>())
    shadow->SetEffectColor(shadowColor);
}

namespace {

using scenix::Overload;
using Found = Ref<Component>;
// Overload names the signature, as the address of an overloaded function is ambiguous without it.
const auto kExtention =
    scenix::Register<Extention>()
        .Method<Overload<void(Ref<Object>, bool)>(&Extention::SetActive)>()
        .Method<Overload<void(Ref<Object>, int32_t)>(&Extention::SetActive)>()
        .Method<Overload<void(Ref<Object>)>(&Extention::SetActive)>()
        .Method<Overload<Found(Ref<Component>, const Class&)>(&Extention::GetComponentEx)>()
        .Method<Overload<Found(Ref<Component>, const std::string&)>(&Extention::GetComponentEx)>()
        .Method<Overload<Found(Ref<SceneObject>, const Class&)>(&Extention::GetComponentEx)>()
        .Method<Overload<Found(Ref<SceneObject>, const std::string&)>(&Extention::GetComponentEx)>()
        .Field<&Extention::cache4Vector3Array>()
        .Method<&Extention::IsNull>()
        .Method<&Extention::AddIntervalListener>()
        .Method<&Extention::RemoveIntervalListener>()
        .Method<&Extention::RemoveAllListeners>()
        .Method<&Extention::RemoveListenersEx>()
        .Method<&Extention::SetActiveEx>()
        .Method<&Extention::FindEx>()
        .Method<&Extention::GetWorldCornersEx>()
        .Method<&Extention::SetGray>()
        .Method<&Extention::SetOutlineShadowColor>()
        .Extensions();

}  // namespace

}  // namespace Druv::Script
