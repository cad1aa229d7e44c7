/*
 * Binds children of a scene object to the fields of a script object, following the marks its
 * classes have left. Mark stores the field names and paths of a class; MakeEmbbedUI later goes
 * from the object's own class up through its bases and handles the marks of each. For each mark it
 * searches the transforms below the parent, and the first child found goes into the field as the
 * object or as a component, whichever the field's type asks for.
 */
#include "core/util/embbed_ui.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include <fmt/core.h>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

using scenix::Class;
using scenix::FieldInfo;
using scenix::Ref;
using scenix::SceneObject;
using scenix::Transform;
using scenix::Value;

namespace global {

namespace {

// Mark runs while globals of other files are being set up, in no fixed order between files. A
// static inside the function is built at the first call, so the map exists by then.
std::unordered_map<const Class*, std::vector<EmbbedUI::Field>>& Marks() {
  static std::unordered_map<const Class*, std::vector<EmbbedUI::Field>> marks;
  return marks;
}

// An object of any class, as its registered fields want it.
struct Target {
  const Class* type = nullptr;
  void* object = nullptr;

  // A base's fields need a pointer to that base's part of the object, which may lie at another
  // address. Objects of the scene library are passed on as they are.
  void* SeenAs(const Class& base) const {
    return type->IsObject() ? object : type->Upcast(object, base);
  }
};

// A null reference, or a value of neither kind, gives a Target without a type, which MakeEmbbedUI
// takes as nothing to do.
Target TargetOf(const Value& value) {
  if (const auto* object = value.As<Ref<scenix::Object>>()) {
    return *object ? Target{(*object)->GetClass(), object->Get()} : Target();
  }
  const auto* shared = value.As<scenix::SharedObject>();
  return shared == nullptr ? Target() : Target{shared->type, shared->object.get()};
}

// Parent first, then each child with its whole subtree before the next one. TrackTransform takes
// the first hit, so this order decides between children with the same path.
void Collect(const Ref<Transform>& transform, std::vector<Ref<Transform>>& all) {
  all.push_back(transform);
  for (size_t i = 0; i < transform->GetChildCount(); ++i) Collect(transform->GetChild(i), all);
}

Value WhatFits(const Class& type, const SceneObject& found) {
  if (type.IsA(scenix::ClassOf<SceneObject>())) return Ref<SceneObject>(&found);
  return found.GetComponent(type);
}

}  // namespace

// The first marks of a class stay: a second call for it changes nothing and returns false.
bool EmbbedUI::Mark(const Class& type, std::vector<Field> fields) {
  return Marks().emplace(&type, std::move(fields)).second;
}

void EmbbedUI::MakeEmbbedUI(const Value& c, const Ref<SceneObject>& parent) {
  const Target target = TargetOf(c);
  if (!parent || target.type == nullptr) return;
  std::vector<Ref<Transform>> all;
  for (const Class* type = target.type; type != nullptr; type = type->GetBase()) {
    const auto marked = Marks().find(type);
    if (marked == Marks().end()) continue;
    // Done once, at the first class with marks. The list then holds at least the parent itself, so
    // it isn't collected again.
    if (all.empty()) Collect(parent->GetTransform(), all);
    for (const Field& mark : marked->second) {
      const auto field = std::ranges::find(type->GetFields(), mark.name, &FieldInfo::name);
      // A mark that names no fitting field is a mistake in the class and throws, while a missing
      // child is only logged. Fields bound before the throw keep their new values.
      if (field == type->GetFields().end() || field->type->type == nullptr) {
        throw scenix::Error(fmt::format("{} has no field {} that could hold a child",
                                        type->GetFullName(), mark.name));
      }
      const std::string path = mark.key.empty() ? EscapePath(mark.name) : std::string(mark.key);
      // The path is tried from each transform in turn, so "Top/Close" is also found when "Top"
      // lies deeper than directly below `parent`.
      const Ref<Transform> child = TrackTransform(
          all, path, [](const std::string& at, const Ref<Transform>& t) { return t->Find(at); });
      if (child) {
        field->Set(target.SeenAs(*type), WhatFits(*field->type->type, *child->GetSceneObject()));
      } else {
        scenix::Log::Warning("object not found,from:{0} typeName:{1}, goName:{2},fielinfo:{3}",
                             parent->GetName(), field->type->type->GetShortName(), path, mark.name);
      }
    }
  }
}

std::string EmbbedUI::EscapePath(std::string_view name) {
  // Without a "_" rfind gives npos and the whole name stays: "close" is the child "close".
  return scenix::Replace(name.substr(0, name.rfind('_')), "_", "/");
}

static const auto kEmbbedUI =
    scenix::Register<EmbbedUI>().Method<&EmbbedUI::MakeEmbbedUI>().Method<&EmbbedUI::EscapePath>();

}  // namespace global
