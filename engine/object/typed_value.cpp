/*
 * Copies, compares and edits values whose type is known only through a TypeInfo. The form decides
 * the way: containers are walked through their ListInfo or MapInfo, and each item goes back into
 * CopyValue or AreEqual with its own TypeInfo, so nested types are handled by recursion. Copies of
 * keys and items are first made in a CallFrame, because the containers' functions move out of what
 * they are given. The last functions make and recognise shared containers and give the address
 * that serves as identity.
 */
#include "engine/object/typed_value.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <string>

#include "engine/base/limits.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

// Calls `visit` with each key and item.
template <class F>
void ForEachEntry(const TypeInfo& type, const void* map, F visit) {
  // `each` takes a plain function pointer, which can't capture, so the visitor travels as the
  // context and is cast back here.
  type.map->each(map, &visit, [](void* context, const void* key, const void* item) {
    (*static_cast<F*>(context))(key, item);
  });
}

// Keep follows the copy, so that a copy that throws is not counted as a value in the frame.
void KeepCopy(CallFrame& frame, const TypeInfo& type, const void* value) {
  CopyValue(type, value, frame.Place(type));
  frame.Keep();
}

void CopyItems(const TypeInfo& type, const void* from, void* to) {
  if (type.form == TypeInfo::Form::Map) {
    return ForEachEntry(type, from, [&](const void* key, const void* item) {
      CallFrame frame;
      KeepCopy(frame, *type.key, key);
      KeepCopy(frame, *type.item, item);
      type.map->set(to, frame[0], frame[1]);
    });
  }
  // An optional comes this way too, with a size of 0 or 1.
  for (size_t i = 0; i < type.list->size(from); ++i) {
    CallFrame frame;
    KeepCopy(frame, *type.item, type.list->at(from, i));
    type.list->add(to, frame[0]);
  }
}

bool AreListsEqual(const TypeInfo& type, const void* a, const void* b) {
  const ListInfo& list = *type.list;
  if (list.size(a) != list.size(b)) return false;
  for (size_t i = 0; i < list.size(a); ++i) {
    if (!AreEqual(*type.item, list.at(a, i), list.at(b, i))) return false;
  }
  return true;
}

bool AreMapsEqual(const TypeInfo& type, const void* a, const void* b) {
  bool areEqual = type.map->size(a) == type.map->size(b);
  ForEachEntry(type, a, [&](const void* key, const void* item) {
    // The walk can't be stopped early. After the first difference `other` stays null, which keeps
    // the answer false and skips further comparisons. Equal sizes and each key of `a` found in `b`
    // mean the same keys.
    const void* other = areEqual ? type.map->find(b, key) : nullptr;
    areEqual = other != nullptr && AreEqual(*type.item, item, other);
  });
  return areEqual;
}

bool AreRecordsEqual(const Class& type, void* a, void* b) {
  // Fields may hold further records, lists or maps, so this function can be reached again from
  // within itself.
  RequireStackRoom("comparing records");
  // An equality may belong to a base class, so both records are first cast up to the class that
  // has it.
  if (const Class* judge = type.FindEquality()) {
    return judge->AreEqual(type.Upcast(a, *judge), type.Upcast(b, *judge));
  }
  for (const Class* owner = &type; owner != nullptr; owner = owner->GetBase()) {
    for (const FieldInfo& field : owner->GetFields()) {
      // Static fields are the same for both records, and those without an address can't be read
      // here.
      if (field.address == nullptr || field.isStatic) continue;
      if (!AreEqual(*field.type, field.address(type.Upcast(a, *owner)),
                    field.address(type.Upcast(b, *owner)))) {
        return false;
      }
    }
  }
  return true;
}

// Scripts have one kind of number.
bool AreValuesEqual(const Value& a, const Value& b) noexcept {
  // Integers aren't compared as doubles, where 2^53 and 2^53 + 1 would be equal. An Int32 3 and a
  // Double 3.0 are equal here, though == on Values tells their kinds apart.
  if (a.IsInteger() && b.IsInteger()) return a.ToInt() == b.ToInt();
  return a.IsNumber() && b.IsNumber() ? a.ToDouble() == b.ToDouble() : a == b;
}

}  // namespace

void CopyValue(const TypeInfo& type, const void* from, void* memory) {
  if (type.destroy == nullptr && type.assign == nullptr) {
    std::memcpy(memory, from, type.size);
  } else if (type.IsContainer() || type.form == TypeInfo::Form::Optional) {
    type.create(memory);
    try {
      CopyItems(type, from, memory);
    } catch (...) {
      // Ends the half-filled container, so that after an error `memory` is raw again and the
      // caller has nothing to end.
      type.destroy(memory);
      throw;
    }
  } else {
    // A TypeInfo has no copy function, so other types go through a Value and need a ValueCast.
    type.fromValue(memory, type.toValue(from));
  }
}

bool AreEqual(const TypeInfo& type, const void* a, const void* b) {
  using Form = TypeInfo::Form;
  const auto* floats = static_cast<const float*>(a);
  switch (type.form) {
    case Form::Float:
    case Form::Vector2:
    case Form::Vector3:
    case Form::Vector4:
    case Form::Quaternion:
    case Form::Color:
      // Compared as floats and not as bytes: 0.0 equals -0.0, and not-a-number differs from
      // itself.
      return std::equal(floats, floats + type.size / sizeof(float), static_cast<const float*>(b));
    case Form::Object:
    case Form::Type:
      return std::memcmp(a, b, type.size) == 0;
    case Form::Text:
      return *static_cast<const std::string*>(a) == *static_cast<const std::string*>(b);
    case Form::Shared:
      return SharedAddress(type.toValue(a)) == SharedAddress(type.toValue(b));
    case Form::Record:
      return AreRecordsEqual(*type.type, const_cast<void*>(a), const_cast<void*>(b));
    case Form::List:
    case Form::Optional:
      return AreListsEqual(type, a, b);
    case Form::Map:
      return AreMapsEqual(type, a, b);
    case Form::Callback:
      return type.callback->equal(a, b);
    case Form::Event:
      // Listeners don't count, so an event field can't make two records differ.
      return true;
    case Form::Script:
      if (type.destroy == nullptr) return std::memcmp(a, b, type.size) == 0;
      [[fallthrough]];
    default:
      return AreValuesEqual(type.toValue(a), type.toValue(b));
  }
}

void InsertItem(const TypeInfo& type, void* list, size_t index, void* item) {
  const ListInfo& items = *type.list;
  const size_t size = items.size(list);
  if (index == size) return items.add(list, item);
  // Moves from the back, so that no item is overwritten before it has moved: x put at 1 in [a, b,
  // c] first shifts c, then b, and gives [a, x, b, c]. The index must not exceed the size.
  items.resize(list, size + 1);
  for (size_t i = size; i > index; --i)
    items.set(list, i, const_cast<void*>(items.at(list, i - 1)));
  items.set(list, index, item);
}

void EraseItem(const TypeInfo& type, void* list, size_t index) {
  const ListInfo& items = *type.list;
  // The list must not be empty, as the unsigned size would wrap, and the index must be below the
  // size.
  const size_t last = items.size(list) - 1;
  for (size_t i = index; i < last; ++i)
    items.set(list, i, const_cast<void*>(items.at(list, i + 1)));
  items.resize(list, last);
}

const TypeInfo* SharedContainerOf(const TypeInfo& type) noexcept {
  if (type.form != TypeInfo::Form::Shared) return nullptr;
  const TypeInfo* container =
      type.container != nullptr ? type.container : type.type->GetContainer();
  return container != nullptr && container->IsContainer() ? container : nullptr;
}

void* ShareNewContainer(const TypeInfo& type, void* memory) {
  std::shared_ptr<void> made;
  if (const TypeInfo* container = type.container) {
    void* raw = ::operator new(container->size);
    container->create(raw);
    // The deleter has to mirror the two steps above, ending the container and then freeing its raw
    // memory.
    made = {raw, [container](void* ending) {
              container->destroy(ending);
              ::operator delete(ending);
            }};
  } else {
    made = type.type->CreateShared().object;
  }
  // Value has kinds of its own for these two, so they are passed as typed pointers; other
  // containers go in as a SharedObject with their class.
  if (type.container == &TypeOf<ValueList>())
    type.fromValue(memory, std::static_pointer_cast<ValueList>(made));
  else if (type.container == &TypeOf<ValueMap>())
    type.fromValue(memory, std::static_pointer_cast<ValueMap>(made));
  else
    type.fromValue(memory, SharedObject{made, type.type});
  return made.get();
}

void* SharedAddress(const Value& value) noexcept {
  if (const auto* object = value.As<Ref<Object>>()) return object->Token();
  if (const SharedObject* shared = value.As<SharedObject>()) return shared->object.get();
  if (ValueList* list = value.AsList()) return list;
  return value.AsMap();
}

}  // namespace scenix
