// No script's write to a list, map or record of the client's classes is lost.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/view.h"
#include "engine/object/call_frame.h"
#include "engine/object/typed_value.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

// Has a script write all that lies in a value, and looks where that value is in C++.
class FieldWriter {
 public:
  explicit FieldWriter(LuaEnv& env) : env_(env) {}

  // `path` is how the script gets at the value, which is as it was afterwards.
  void Check(const std::string& path, const TypeInfo& type, void* value) {
    // Only types on the current path are in inside_, since they are popped on the way out. A type
    // that contains itself ends the descent here, while two sibling fields of one type are both
    // checked.
    if (std::ranges::find(inside_, &type) != inside_.end()) return;  // a tree
    inside_.push_back(&type);
    if (type.form == TypeInfo::Form::Record) {
      CheckRecord(path, *type.type, value);
    } else if (View::Shows(type) != nullptr) {
      // The first value created in the frame, frame[0], keeps a copy of the original. The second
      // is an empty one that replaces it, because CheckEmpty counts items from zero. The original
      // is put back at the end, even if an assertion in CheckMap returns early.
      CallFrame frame;
      type.Assign(frame.Create(type), value);
      type.Assign(value, frame.Create(type));
      CheckEmpty(path, type, value);
      type.Assign(value, frame[0]);
    } else {
      CheckPlain(path, type, value);
    }
    inside_.pop_back();
  }

 private:
  void Run(const std::string& script) {
    try {
      env_.Run(script);
    } catch (const LuaError& error) {
      // A script error is recorded as a failure with its script, and the checks go on.
      ADD_FAILURE() << script << ": " << error.what();
    }
  }

  void CheckRecord(const std::string& path, const Class& type, void* record) {
    // Inherited fields are checked too. Their addresses are taken from the part of the record that
    // belongs to the declaring class, hence the Upcast.
    for (const Class* owner = &type; owner != nullptr; owner = owner->GetBase()) {
      for (const FieldInfo& field : owner->GetFields()) {
        if (field.address == nullptr || field.isReadOnly || field.isStatic) continue;
        Check(fmt::format("{}['{}']", path, field.name), *field.type,
              field.address(type.Upcast(record, *owner)));
      }
    }
  }

  // Needs an empty value. One item is added from C++, then the script changes the container, and
  // the size seen from C++ tells whether the change arrived or went to a copy.
  void CheckEmpty(const std::string& path, const TypeInfo& type, void* value) {
    if (type.form == TypeInfo::Form::Map) return CheckMap(path, type, value);
    CallFrame frame;
    type.list->add(value, frame.Create(*type.item));
    void* item = const_cast<void*>(type.list->at(value, 0));
    // An optional is filled through the same list functions, but the script reaches its content at
    // the path itself, without an index.
    if (type.form == TypeInfo::Form::Optional) return Check(path, *type.item, item);
    // Index 0 in C++ is [1] in Lua. This comes before the insertion because `item` points into the
    // list, which may move its items when it grows.
    if (View::Shows(*type.item) != nullptr) Check(path + "[1]", *type.item, item);
    if (type.item->form == TypeInfo::Form::Shared || type.item->form == TypeInfo::Form::Type)
      type.list->add(value, frame.Create(*type.item));  // an absent one is nothing to insert
    else
      Run(fmt::format("table.insert({0}, {0}[1])", path));
    EXPECT_EQ(type.list->size(value), 2u) << path;
    Run(path + ":RemoveAt(1)");
    EXPECT_EQ(type.list->size(value), 1u) << path;
  }

  void CheckMap(const std::string& path, const TypeInfo& type, void* map) {
    CallFrame frame;
    void* key = frame.Create(*type.key);
    void* item = frame.Create(*type.item);
    // The item of a set is a bool, and true marks the key as present.
    if (type.map->isSet) *static_cast<bool*>(item) = true;
    type.map->set(map, key, item);
    // Ends this check on failure, since the lines below look up the first key.
    ASSERT_EQ(type.map->size(map), 1u) << path;
    const bool isText =
        type.key->form == TypeInfo::Form::Text || type.key->form == TypeInfo::Form::TextView;
    if (isText || type.key->IsNumber()) {
      // The key made above is an empty one, so it is '' for text and 0 for numbers. Adding 5
      // therefore makes a second entry. For other kinds of key there is no literal to write, and
      // only Clear is checked.
      const std::string entry = path + (isText ? "['']" : "[0]");
      const void* kept = type.map->find(map, type.map->firstKey(map));
      if (!type.map->isSet) Check(entry, *type.item, const_cast<void*>(kept));
      Run(fmt::format("{}:Add(5, {})", path, entry));
      EXPECT_EQ(type.map->size(map), 2u) << path;
    }
    Run(path + ":Clear()");
    EXPECT_EQ(type.map->size(map), 0u) << path;
  }

  // Two values, one of which it hasn't got yet.
  void CheckPlain(const std::string& path, const TypeInfo& type, void* value) {
    using Form = TypeInfo::Form;
    std::vector<const char*> samples;
    if (type.form == Form::Bool) samples = {"true", "false"};
    if (type.IsNumber() || type.form == Form::Text) samples = {"1", "2"};
    if (type.form >= Form::Vector2 && type.form <= Form::Color)
      samples = {"{1,1,1,1}", "{2,2,2,2}"};
    if (samples.empty()) return;
    CallFrame frame;
    // Each pass keeps the value as it was before the write, so frame[0] is the original and
    // frame[1] the value after the first sample. If a number starts at 1, writing 1 shows nothing,
    // but then 2 is written and compared with the kept 1. If writes are lost, both are equal and
    // the check fails.
    for (const char* sample : samples) {
      CopyValue(type, value, frame.Place(type));
      frame.Keep();
      Run(path + " = " + sample);
    }
    EXPECT_FALSE(AreEqual(type, frame[1], value)) << path;
    type.Assign(value, frame[0]);
  }

  LuaEnv& env_;
  std::vector<const TypeInfo*> inside_;
};

// Empty values do for nearly all constructors.
Value ArgumentFor(const TypeInfo& type, SceneObject& host) {
  if (type.type == &ClassOf<SceneObject>()) return Ref<SceneObject>(&host);
  if (type.form == TypeInfo::Form::TextView) return R"({"assetbundles": []})";  // a manifest
  CallFrame frame;
  return type.toValue(frame.Create(type));
}

// A new object of exactly this class. None when there is no way to one.
Value MakeExactly(const Class& type, SceneObject& host) {
  // The direct ways come first. If they throw an Error, each constructor is tried with made-up
  // arguments until one succeeds.
  try {
    if (type.IsA(ClassOf<Component>())) return host.AddComponent(type);
    return type.IsObject() ? Value(Ref<Object>(type.CreateObject())) : type.CreateShared();
  } catch (const Error&) {
  }
  for (const MethodInfo& constructor : type.GetConstructors()) {
    try {
      ValueList arguments;
      for (const Parameter& input : constructor.type->parameters) {
        arguments.push_back(ArgumentFor(*input.type, host));
      }
      return constructor.Call(nullptr, arguments);
    } catch (const Error&) {
    }
  }
  return {};
}

// When the class itself can't be made, the first derived class that can be stands in for it. The
// last resort is what an `Instance` field holds.
Value MakeOwner(const Class& type, SceneObject& host) {
  Value owner = MakeExactly(type, host);
  for (const Class* kind : Class::All()) {
    if (owner.IsNone() && kind != &type && kind->IsA(type)) owner = MakeExactly(*kind, host);
  }
  const FieldInfo* instance = type.FindField("Instance");
  return owner.IsNone() && instance != nullptr ? instance->Get(nullptr) : owner;
}

// For a plain class whose objects scripts only get lent: room for one, with nothing but the field.
Value MakeFieldAlone(const FieldInfo& field) {
  // The field must lie within this first mebibyte of the object. The memory is zeroed, which is
  // all that a field type without a create function gets.
  constexpr size_t kRoom = 1 << 20;
  void* room = std::calloc(kRoom, 1);
  if (field.type->create != nullptr) field.type->create(field.address(room));
  // Destroys just the field, as nothing else was constructed in the room. It holds `field` by
  // reference, so the FieldInfo must outlive the returned value.
  const auto end = [&field](void* ending) {
    if (field.type->destroy != nullptr) field.type->destroy(field.address(ending));
    std::free(ending);
  };
  return SharedObject{{room, end}, field.owner};
}

// The owner must hold an object or a shared object. A shared one may be of a derived class, so its
// address is converted to that of `type`.
void* AddressOfOwner(const Value& owner, const Class& type) {
  if (const auto* object = owner.As<Ref<Object>>()) return object->Get();
  const SharedObject& shared = *owner.As<SharedObject>();
  return shared.type->Upcast(shared.object.get(), type);
}

TEST(FieldViews, AWriteThroughEveryListMapAndRecordArrives) {
  const LogRecorder log;
  LuaEnv env;
  FieldWriter writer(env);
  int checked = 0;
  for (const Class* type : Class::All()) {
    const Ref<SceneObject> host = SceneObject::Create("host");
    host->SetActive(false);  // so that components do nothing of their own
    Value made;
    for (const FieldInfo& field : type->GetFields()) {
      if (field.isReadOnly || View::Shows(*field.type) == nullptr) continue;
      SCOPED_TRACE(fmt::format("{}.{}", type->GetFullName(), field.name));
      if (field.address == nullptr && !field.type->IsContainer()) continue;  // got, changed and set
      // Made when the first instance field needs it, then reused for the other fields of the
      // class.
      if (!field.isStatic && made.IsNone()) made = MakeOwner(*type, *host);
      Value owner = field.isStatic ? ToValue(type) : made;
      if (owner.IsNone() && !type->IsObject() && field.address != nullptr) {
        owner = MakeFieldAlone(field);
      }
      ASSERT_FALSE(owner.IsNone()) << "no such object can be made";
      env.GetGlobals().Set("owner", owner);
      const std::string path = fmt::format("owner['{}']", field.name);
      // Without an address there is nothing to compare in C++. The check is only that the script
      // doesn't get a plain Lua table.
      if (field.address == nullptr) {
        EXPECT_FALSE(env.Load("return type(" + path + ") == 'table'").Call<bool>())
            << "scripts get a copy, and lose what they write to it";
        continue;
      }
      writer.Check(path, *field.type,
                   field.address(field.isStatic ? nullptr : AddressOfOwner(owner, *type)));
      ++checked;
    }
    DestroyImmediate(host);
    if (const auto* object = made.As<Ref<Object>>()) DestroyImmediate(*object);
  }
  // Guards against the conditions above skipping so much that the test passes without checking
  // anything.
  EXPECT_GT(checked, 400);
}

}  // namespace
}  // namespace scenix
