/*
 * Turns plain objects into maps of their stored fields and then into JSON text, and back again.
 * Both ways use ConvertItems to reach the items inside containers and recurse through the fields.
 * Writing goes by the class of the object at hand, while reading goes by the type that is asked
 * for, as the text carries no class names.
 */
#include "engine/scene/record_json.h"

#include "engine/base/error.h"
#include "engine/object/class.h"
#include "engine/object/json.h"
#include "engine/scene/stored_fields.h"

namespace scenix {

namespace {

constexpr int kDeepestRecord = 64;  // objects may lead back to themselves

Value WithFields(const Value& value, int depth) {
  // Depth stands in for finding a cycle: the outermost value has 0, each step into a field or
  // container adds one, and 65 throws.
  if (depth > kDeepestRecord) throw Error("can't write JSON of an object that holds itself");
  const auto convert = [depth](const TypeInfo&, const Value& item) -> Value {
    const auto* shared = item.As<SharedObject>();
    if (shared == nullptr || item.AsScript() != nullptr) return item;
    if (const TypeInfo* container = shared->type->GetContainer()) {
      return WithFields(container->toValue(shared->object.get()), depth + 1);
    }
    ValueMap members;
    for (const Class* type = shared->type; type != nullptr; type = type->GetBase()) {
      void* const object = shared->type->Upcast(shared->object.get(), *type);
      for (const FieldInfo& field : type->GetFields()) {
        if (field.isStored) members.Set(field.name, WithFields(field.Get(object), depth + 1));
      }
    }
    return members;
  };
  return ConvertItems(TypeOf<Value>(), value.ToData(), convert);
}

Value RecordOfMembers(const TypeInfo& type, const Value& item) {
  if (type.form != TypeInfo::Form::Record) return item;
  if (item.AsMap() == nullptr) ThrowWrongValue(type.GetName().c_str(), item);
  const SharedObject record = type.type->CreateShared();
  for (const auto& [name, member] : *item.AsMap()) {
    const FieldInfo* field = type.type->FindField(name);
    if (field == nullptr || !field->isStored || member.IsNone()) continue;
    // The field may come from a base class, whose setter needs the address of that base's part of
    // the object.
    field->Set(type.type->Upcast(record.object.get(), *field->owner),
               ConvertItems(*field->type, member, &RecordOfMembers));
  }
  return record;
}

}  // namespace

std::string WriteRecordJson(const Value& data) {
  return WriteJson(WithFields(data, 0));
}

Value ReadRecordJson(std::string_view json, const TypeInfo& type) {
  return ConvertItems(type, ParseJson(json), &RecordOfMembers);
}

}  // namespace scenix
