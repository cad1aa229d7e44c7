/*
 * Turns JSON text into templates, scenes and data assets. StoredReader goes over a text twice: it
 * first makes the objects and components and puts their fields aside in fields_, then reads those
 * fields, so a reference may point to something further down. Assets written in place are the
 * exception and are read whole where they stand. If anything throws, Run ends all that was made
 * and throws an Error that names the source and the place. Scenes and data assets are told
 * OnLoaded once their fields are set; templates aren't.
 */
#include "engine/scene/stored.h"

#include <algorithm>
#include <exception>
#include <unordered_map>
#include <utility>

#include "engine/base/guard.h"
#include "engine/object/json.h"
#include "engine/object/value_cast.h"
#include "engine/scene/stored_fields.h"

namespace scenix {

namespace {

// Scripts may know a property of the same name, whose setter does more than loading should.
const FieldInfo* FindStoredField(const Class& of, std::string_view name) {
  // Climbs from the class itself to its bases, so the field of the nearest class wins. A field
  // also answers to its aliases, which lets a text use another name for it.
  for (const Class* type = &of; type != nullptr; type = type->GetBase()) {
    for (const FieldInfo& field : type->GetFields()) {
      if (field.isStored && (field.name == name || std::ranges::count(field.aliases, name) > 0))
        return &field;
    }
  }
  return nullptr;
}

const ValueMap& MapOf(const Value& value) {
  const ValueMap* map = value.AsMap();
  if (map == nullptr) ThrowWrongValue("map", value);
  return *map;
}

const ValueList& ListOf(const Value& value) {
  const ValueList* list = value.AsList();
  if (list == nullptr) ThrowWrongValue("list", value);
  return *list;
}

const Class& ClassNamed(const Value& value) {
  const auto name = FromValue<std::string>(value);
  const Class* type = Class::Find(name);
  if (type == nullptr) throw Error("no class \"" + name + "\"");
  return *type;
}

// Reads one text: first all its objects, then their fields, which may refer to any of them.
class StoredReader {
 public:
  // Both arguments are kept by reference and must outlive the reader. What is read piles up in the
  // members, so a reader serves one text.
  StoredReader(const std::string& source, const AssetResolver& assets)
      : source_(source), assets_(assets) {}

  // Calls `read` with the parsed text. A failure ends all that was made.
  template <class Read>
  void Run(std::string_view text, const Read& read) try {
    read(ParseJson(text));
    // Nothing called in this loop may add to fields_, as that could move the entries under it.
    // ReadPart therefore reads the fields of its part at once and doesn't put them aside.
    for (const auto& [object, fields] : fields_) {
      at_ = object;
      if (!fields.IsNone()) ReadFields(object, *object->GetClass(), fields);
    }
  } catch (const std::exception& error) {
    // The message is made first, because Place walks through the objects that the next line ends.
    const std::string message = source_ + ": " + Place() + error.what();
    for (const Ref<Object>& object : made_) DestroyImmediate(object);
    throw Error(message);
  }

  // The object goes into made_ before it is read, so a failure halfway through still ends it. Its
  // children end with it and aren't entered.
  Ref<SceneObject> ReadRoot(const Value& stored) {
    auto* object = Create<SceneObject>("");
    made_.emplace_back(object);
    ReadObject(stored, *object);
    return object;
  }

  Ref<Object> ReadAsset(const Value& stored) {
    Object* asset = CreateAsset(stored);
    fields_.emplace_back(asset, stored["fields"]);
    // Null when the asset can't own parts; an asset written in place within it is then an error.
    // Scenes and templates never set an owner, so the same holds for them.
    owner_ = dynamic_cast<PartOwner*>(asset);
    at_ = asset;
    for (const auto& [key, value] : MapOf(stored)) {
      if (key != "class" && key != "fields") ThrowUnknown(key);
    }
    return asset;
  }

  // Follows the order of the text. All fields are set by now, so OnLoaded may look at other
  // objects as well.
  void TellLoaded() const {
    for (const auto& [object, fields] : fields_)
      Guard([&, object = object] { object->OnLoaded(); }, object);
  }

 private:
  Object* CreateAsset(const Value& stored) {
    const Class& type = ClassNamed(stored["class"]);
    // Scene objects and components are made by ReadObject and ReadComponent, which give them their
    // place in a tree.
    if (type.IsA(ClassOf<SceneObject>()) || type.IsA(ClassOf<Component>())) {
      throw Error(type.GetFullName() + " is no data asset");
    }
    Object* asset = type.CreateObject();
    made_.emplace_back(asset);
    return asset;
  }

  // Makes an asset that is written in place as the value of a field. owner_ stays the outermost
  // asset, so parts within parts belong to that one too. An inner part is told OnLoaded before the
  // part around it, since its fields are read within the outer one's.
  Ref<Object> ReadPart(const Value& stored) {
    if (owner_ == nullptr) throw Error("an asset can't be written in place here");
    Object* part = CreateAsset(stored);
    owner_->Adopt(part);
    for (const auto& [key, value] : MapOf(stored)) {
      if (key == "name")
        part->SetName(FromValue<std::string>(value));
      else if (key == "fields")
        ReadFields(part, *part->GetClass(), value);
      else if (key != "class")
        ThrowUnknown(key);
    }
    Guard([&] { part->OnLoaded(); }, part);
    return part;
  }

  void ReadObject(const Value& stored, SceneObject& object) {
    at_ = &object;
    // The name is read before the other entries, wherever it stands, so messages about those can
    // show it. The loop then passes over "name".
    object.SetName(FromValue<std::string>(stored["name"]));
    Transform& place = *object.GetTransform();
    for (const auto& [key, value] : MapOf(stored)) {
      if (key == "id")
        EnterId(value, object);
      else if (key == "active")
        object.SetActive(FromValue<bool>(value));
      else if (key == "layer")
        object.SetLayer(FromValue<int>(value));
      else if (key == "tag")
        object.SetTag(FromValue<std::string>(value));
      else if (key == "position")
        place.SetLocalPosition(FromValue<Vector3>(value));
      else if (key == "rotation")
        place.SetLocalEulerAngles(FromValue<Vector3>(value));
      else if (key == "scale")
        place.SetLocalScale(FromValue<Vector3>(value));
      else if (key == "components")
        for (const Value& component : ListOf(value)) ReadComponent(component, object);
      else if (key == "children")
        for (const Value& child : ListOf(value)) ReadChild(child, place);
      else if (key != "name")
        ThrowUnknown(key);
      // Reading a child leaves at_ on that child; errors in later entries belong to this object
      // again.
      at_ = &object;
    }
  }

  void ReadChild(const Value& stored, Transform& parent) {
    auto* child = Create<SceneObject>("");
    // Attached before it is read, so that Place can give the full path. With false the local
    // values aren't adjusted to the parent; those in the text count from the parent anyway.
    child->GetTransform()->SetParent(&parent, false);
    ReadObject(stored, *child);
  }

  void ReadComponent(const Value& stored, SceneObject& object) {
    Component& component = *object.AddComponent(ClassNamed(stored["class"]));
    // The component exists from now on, but its fields wait for the second pass, when all ids are
    // known.
    fields_.emplace_back(&component, stored["fields"]);
    at_ = &component;
    for (const auto& [key, value] : MapOf(stored)) {
      if (key == "id")
        EnterId(value, component);
      else if (key == "enabled")
        component.SetEnabled(FromValue<bool>(value));
      else if (key != "class" && key != "fields")
        ThrowUnknown(key);
    }
    at_ = &object;
  }

  // Objects and components share one set of ids, and each id may stand just once in a text.
  void EnterId(const Value& value, Object& object) {
    const auto id = FromValue<std::string>(value);
    if (!ids_.emplace(id, &object).second) throw Error("a second \"id\": \"" + id + "\"");
  }

  // `object` as FieldInfo wants it.
  void ReadFields(void* object, const Class& type, const Value& fields) {
    for (const auto& [name, value] : MapOf(fields)) {
      const FieldInfo* field = FindStoredField(type, name);
      if (field == nullptr) {
        throw Error(type.GetFullName() + " has no stored field \"" + name + "\"");
      }
      // Records bring ReadFields back in here, so the outer name is put back afterwards. When
      // something throws it isn't, and the message names the innermost field.
      const std::string_view outer = std::exchange(field_, name);
      // An Object is passed as it is. For other classes the pointer is moved to the base that
      // declares the field, as that base may begin at another address.
      field->Set(type.IsObject() ? object : type.Upcast(object, *field->owner),
                 ConvertItems(*field->type, value, [this](const TypeInfo& type, const Value& item) {
                   return ReadItem(type, item);
                 }));
      field_ = outer;
    }
  }

  // Turns one item of the text into what its field's type needs. Forms not handled here are passed
  // on unchanged.
  Value ReadItem(const TypeInfo& type, const Value& value) {
    if (type.form == TypeInfo::Form::Object) {
      // A map is an asset written in place; anything else is the text of a reference.
      return value.AsMap() != nullptr ? ReadPart(value) : Find(value, *type.type);
    }
    if (type.form == TypeInfo::Form::Record || type.form == TypeInfo::Form::Shared) {
      const SharedObject record = type.type->CreateShared();
      // A record's fields are read at once, so records can hold records. References in them still
      // find all ids, as this is the second pass.
      ReadFields(record.object.get(), *type.type, value);
      return record;
    }
    if (type.form == TypeInfo::Form::Bytes && value.AsList() != nullptr) {
      Bytes bytes;
      for (const Value& byte : *value.AsList()) bytes.push_back(FromValue<uint8_t>(byte));
      return bytes;
    }
    // A number type with a class of its own has named constants, and the text may give the name in
    // place of the number.
    if (type.IsNumber() && type.type != nullptr && value.AsText() != nullptr) {
      const Constant* named = type.type->FindConstant(*value.AsText());
      if (named == nullptr) throw Error("no " + type.GetName() + " " + *value.AsText());
      return named->value;
    }
    return value;
  }

  // What a reference of a field of class `type` stands for.
  Ref<Object> Find(const Value& value, const Class& type) const {
    const auto name = FromValue<std::string>(value);
    // Empty text means no object and gives no warning.
    if (name.empty()) return nullptr;
    Ref<Object> found;
    // "#gun" is looked up as "gun" among the ids of this text, and a missing one fails the whole
    // text. A missing asset is only logged, and the field becomes null.
    if (name.front() == '#') {
      const auto entry = ids_.find(name.substr(1));
      if (entry == ids_.end()) throw Error("no object has the id of " + name);
      found = entry->second;
    } else {
      if (assets_) found = assets_(name);
      if (!found) Log::Warning("{0}: {1}there is no asset {2}", source_, Place(), name);
    }
    const auto* object = dynamic_cast<const SceneObject*>(found.Get());
    // A field may want a component while the reference names a scene object. Then the first
    // fitting component on it is taken: "#gun" in a field of class Shape gives the Shape on that
    // object.
    if (!found || found->GetClass()->IsA(type)) return found;
    if (object == nullptr) ThrowWrongValue(type.GetFullName().c_str(), Value(found));
    const Ref<Component> component = object->GetComponent(type);
    if (!component) throw Error(name + " has no " + type.GetFullName());
    return component;
  }

  [[noreturn]] static void ThrowUnknown(const std::string& key) {
    throw Error("unknown entry \"" + key + "\"");
  }

  // The part of the text that is being read: "Bar/Label: Druv.UI.Text: speed: ".
  std::string Place() const {
    // Nothing was made yet, as with text that is no JSON, so the source alone is named.
    if (at_ == nullptr) return {};
    std::string place;
    // A component leads to its object. For a data asset both casts give null, and the place is
    // just its class.
    const auto* component = dynamic_cast<const Component*>(at_);
    const auto* object = component == nullptr ? dynamic_cast<const SceneObject*>(at_)
                                              : component->GetSceneObject().Get();
    for (Ref<SceneObject> above = object; above; above = above->GetParent()) {
      // Built from the bottom up: first "Label: ", then "Bar/" goes in front of it.
      place = above->GetName() + (place.empty() ? ": " : "/") + place;
    }
    if (at_ != object) place += at_->GetClass()->GetFullName() + ": ";
    if (!field_.empty()) place += std::string(field_) + ": ";
    return place;
  }

  const std::string& source_;
  const AssetResolver& assets_;
  std::vector<Ref<Object>> made_;  // assets and the roots of trees
  // Without the leading '#', which only references have.
  std::unordered_map<std::string, Object*> ids_;
  // The fields of each component and asset, in the order of the text.
  std::vector<std::pair<Object*, Value>> fields_;
  PartOwner* owner_ = nullptr;
  // What is being read now. Used for messages only, and moved along by each step that begins or
  // ends an object.
  const Object* at_ = nullptr;
  std::string_view field_;
};

}  // namespace

void PartOwner::EndParts() {
  // parts_ is emptied before the first part ends, so a call that comes back here meanwhile finds
  // nothing to end twice.
  for (const Ref<Object>& part : std::exchange(parts_, {})) DestroyImmediate(part);
}

Ref<SceneObject> ReadTemplate(std::string_view text, const std::string& source,
                              const AssetResolver& assets, const ObjectListener& made) {
  Ref<SceneObject> root;
  StoredReader reader(source, assets);
  reader.Run(text, [&](const Value& stored) {
    root = reader.ReadRoot(stored);
    // Called between the two passes: the tree is complete, but the fields of its components still
    // have their defaults.
    if (made) made(root);
  });
  return root;
}

std::vector<Ref<SceneObject>> ReadScene(std::string_view text, const std::string& source,
                                        const AssetResolver& assets) {
  std::vector<Ref<SceneObject>> roots;
  StoredReader reader(source, assets);
  reader.Run(text, [&](const Value& stored) {
    for (const auto& [key, value] : MapOf(stored)) {
      // Checked in the loop, so a text without any entries is a valid scene with no objects.
      if (key != "objects") throw Error("unknown entry \"" + key + "\"");
      for (const Value& object : ListOf(value)) roots.push_back(reader.ReadRoot(object));
    }
  });
  // Reached only when the whole text was read; otherwise Run has thrown and no roots are returned.
  reader.TellLoaded();
  return roots;
}

Ref<Object> ReadDataAsset(std::string_view text, const std::string& source,
                          const AssetResolver& assets, const ObjectListener& made) {
  Ref<Object> asset;
  StoredReader reader(source, assets);
  reader.Run(text, [&](const Value& stored) {
    asset = reader.ReadAsset(stored);
    // As with templates, the asset is handed out before its fields are read, and OnLoaded follows
    // after them.
    if (made) made(asset);
  });
  reader.TellLoaded();
  return asset;
}

}  // namespace scenix
