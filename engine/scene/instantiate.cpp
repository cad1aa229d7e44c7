// Copies of object trees.
#include <array>
#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/base/limits.h"
#include "engine/scene/copy_fields.h"
#include "engine/scene/scene.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/stored_fields.h"

namespace scenix {

namespace {

int64_t CountTree(const Transform& root) {
  int64_t count = 1;
  for (size_t i = 0; i < root.GetChildCount(); ++i) count += CountTree(*root.GetChild(i));
  return count;
}

// A tree doubles with each copy that is put into it: a list or pool that does so by mistake would
// take all memory within some twenty.
void RefuseRunawayCopy(const Transform& original, const Transform* parent) {
  while (parent != nullptr && parent != &original) parent = parent->GetParent().Get();
  if (parent == nullptr) return;
  CheckedCount(CountTree(original), "objects of a tree that is copied into itself", 256);
}

}  // namespace

// Copies a tree: first all objects and components, so that their ages follow the hierarchy, then
// the stored fields, in which references inside the tree lead to the copies.
class TreeCopy {
 public:
  ~TreeCopy() { DestroyImmediate(root_); }  // of a copy that failed half-way

  // The copy, in no scene yet.
  SceneObject& Make(const SceneObject& original) {
    root_ = Create<SceneObject>(original.GetName() + "(Clone)");
    CopyObject(original, *root_);
    for (const auto& [from, to] : components_) CopyFields(*from, *to);
    for (const auto& [from, to] : components_) Guard([&, to = to] { to->OnLoaded(); }, to);
    return *std::exchange(root_, nullptr);
  }

  static void CopyAlone(Object& from, Object& to) { TreeCopy().CopyFields(from, to); }

 private:
  void CopyObject(const SceneObject& from, SceneObject& to) {
    to.active_ = from.active_;
    to.layer_ = from.layer_;
    to.tag_ = from.tag_;
    const Transform& place = *from.transform_;
    Transform& copy = *to.transform_;
    copy.position_ = place.position_;
    copy.rotation_ = place.rotation_;
    copy.scale_ = place.scale_;
    copies_[from.GetInstanceId()] = &to;
    copies_[place.GetInstanceId()] = &copy;
    for (Component* component : from.components_) {
      Component* made = to.AddComponent(*component->GetClass()).Get();
      made->SetEnabled(component->IsEnabled());
      copies_[component->GetInstanceId()] = made;
      components_.emplace_back(component, made);
    }
    for (const Transform* child : place.children_) {
      auto* object = Create<SceneObject>(child->GetName());
      object->transform_->Attach(&copy, nullptr);
      CopyObject(*child->GetSceneObject(), *object);
    }
  }

  void CopyFields(Object& from, Object& to) const {
    for (const Class* type = from.GetClass(); type != nullptr; type = type->GetBase()) {
      for (const FieldInfo& field : type->GetFields()) {
        if (!field.isStored) continue;
        const Value value = field.Get(static_cast<Object*>(&from));
        field.Set(static_cast<Object*>(&to), Redirected(*field.type, value));
      }
    }
  }

  Value Redirected(const TypeInfo& type, const Value& value) const {
    return ConvertItems(type, value, [this](const TypeInfo& type, const Value& item) {
      if (const auto* record = item.As<SharedObject>()) {
        // One that was read from a record field is a copy already.
        if (type.form == TypeInfo::Form::Record) return CopyRecord(*record, *record);
        if (type.form == TypeInfo::Form::Shared) {
          return CopyRecord(*record, record->type->CreateShared());
        }
      }
      const auto* object = item.As<Ref<Object>>();
      const auto copy = copies_.find(object == nullptr ? 0 : object->GetInstanceId());
      return copy == copies_.end() ? item : Value(Ref<Object>(copy->second));
    });
  }

  Value CopyRecord(const SharedObject& from, const SharedObject& to) const {
    for (const Class* type = from.type; type != nullptr; type = type->GetBase()) {
      void* source = from.type->Upcast(from.object.get(), *type);
      void* target = to.type->Upcast(to.object.get(), *type);
      for (const FieldInfo& field : type->GetFields()) {
        if (field.isStored) field.Set(target, Redirected(*field.type, field.Get(source)));
      }
    }
    return to;
  }

  SceneObject* root_ = nullptr;
  std::unordered_map<int32_t, Object*> copies_;  // by the original's id
  std::vector<std::pair<Component*, Component*>> components_;
};

Ref<SceneObject> SceneObject::Instantiate(Ref<SceneObject> original, Ref<Transform> parent,
                                          bool keepWorldPlacement) {
  RefuseRunawayCopy(*original->GetTransform(), parent.Get());
  SceneObject& copy = TreeCopy().Make(*original);
  copy.transform_->Move(parent.Get(), &Scene::Active(), keepWorldPlacement);
  FollowActivity(std::array{copy.transform_.Get()});
  return &copy;
}

void CopyStoredFields(Object& from, Object& to) {
  TreeCopy::CopyAlone(from, to);
}

}  // namespace scenix
