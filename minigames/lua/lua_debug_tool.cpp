/*
 * Turns a script value into rows for a debugging view, one level deep. getUserDataInfo chooses by
 * the value's shape: elements of a list, entries of a map, or the properties and fields of an
 * object, found through its class. A class that stands for a container is converted first and goes
 * through the same choice again. Reading a member may run its getter, and an error there becomes
 * the text of that row, so the other rows are still given.
 */
#include "minigames/lua/lua_debug_tool.h"

#include <exception>

#include "engine/object/register.h"

namespace global {

using namespace scenix;

namespace {

// An object as the members of its class want it.
struct Instance {
  // Null when the value holds no object, which is what callers test for.
  const Class* type = nullptr;
  void* address = nullptr;
};

Instance InstanceOf(const Value& value) {
  // A value held by a script counts as having no class here, so it's named by its kind and gives
  // no members.
  if (value.AsScript() != nullptr) return {};
  if (const auto* shared = value.As<SharedObject>()) return {shared->type, shared->object.get()};
  const auto* object = value.As<Ref<Object>>();
  return object != nullptr && *object ? Instance{(*object)->GetClass(), object->Get()} : Instance();
}

std::string NameOfKind(const Value& value) {
  // In the order of Value::Kind.
  static constexpr std::string_view kNames[] = {" ",     "bool",  "int",    "uint",   "long",
                                                "ulong", "float", "double", "string", "bytes",
                                                "list",  "map",   "object", "object", "function"};
  // An object goes by its class. Otherwise the kind's number is the index into kNames, so a new
  // kind needs its entry at the same position.
  const Class* type = InstanceOf(value).type;
  return type != nullptr ? type->GetFullName()
                         : std::string(kNames[static_cast<size_t>(value.GetKind())]);
}

LuaValueInfo Describe(std::string_view name, const Value& value) {
  if (value.IsAbsent()) return {std::string(name), " ", "Null", false};
  // This follows the order of Value::Kind: whatever comes after Text is marked as one that can be
  // opened.
  const bool isPlain = value.GetKind() <= Value::Kind::Text;
  return {std::string(name), NameOfKind(value), ToText(value), !isPlain};
}

LuaValueInfo Describe(const FieldInfo& member, const Instance& instance) try {
  // A static member needs no object. An engine object's address is used as it is, while other
  // classes have theirs converted to the class that declares the member, since a base may lie at
  // another offset.
  void* object = member.isStatic ? nullptr
                 : instance.type->IsObject()
                     ? instance.address
                     : instance.type->Upcast(instance.address, *member.owner);
  const Value value = member.Get(object);
  // A property without a value is shown like one that failed, with "Null " and a reason. A field
  // without a value goes on and reads plain "Null".
  if (value.IsAbsent() && member.getter != nullptr) throw NullReference("it has no value");
  LuaValueInfo info = Describe(member.name, value);
  // A Value has no kinds of its own for enumerations and vectors.
  const TypeInfo& type = *member.type;
  if (type.IsNumber() && type.type != nullptr) info.valueType = type.type->GetFullName();
  if (type.form >= TypeInfo::Form::Vector2 && type.form <= TypeInfo::Form::Color) {
    info.valueType = type.GetName();
  }
  return info;
} catch (const std::exception& error) {
  return {std::string(member.name), " ", std::string("Null ") + error.what(), false};
}

std::vector<LuaValueInfo> DescribeMembers(const Instance& instance) {
  std::vector<LuaValueInfo> members;
  // Two passes over the class chain, members with a getter first and plain fields second, each
  // from the object's own class up through its bases.
  for (const bool properties : {true, false}) {
    for (const Class* type = instance.type; type != nullptr; type = type->GetBase()) {
      for (const FieldInfo& member : type->GetFields()) {
        if ((member.getter != nullptr) != properties) continue;
        if (member.type->form != TypeInfo::Form::Event)
          members.push_back(Describe(member, instance));
      }
    }
  }
  return members;
}

}  // namespace

std::vector<LuaValueInfo> LuaDebugTool::getUserDataInfo(const Value& obj) {
  std::vector<LuaValueInfo> elements;
  const Value opened = obj.OpenTable();
  if (const ValueList* list = opened.AsList()) {
    // The size before the push is the index, so the names start at "[0]" where scripts count from
    // 1.
    for (const Value& item : *list)
      elements.push_back(Describe(Format("[{0}]", elements.size()), item));
  } else if (const ValueMap* map = opened.AsMap()) {
    for (const auto& [key, item] : *map) elements.push_back(Describe(Format("[{0}]", key), item));
  } else if (const Instance instance = InstanceOf(opened); instance.type != nullptr) {
    const TypeInfo* container = instance.type->GetContainer();
    return container == nullptr ? DescribeMembers(instance)
                                : getUserDataInfo(container->toValue(instance.address));
  }
  return elements;
}

bool LuaDebugTool::checkIsValue(const Class* valueType) {
  return valueType != nullptr && !valueType->IsEnumeration();
}

namespace {

const auto kInfo = Register<LuaValueInfo>()
                       .Field<&LuaValueInfo::name>()
                       .Field<&LuaValueInfo::valueType>()
                       .Field<&LuaValueInfo::valueStr>()
                       .Field<&LuaValueInfo::isValue>();

const auto kTool = Register<LuaDebugTool>()
                       .Method<&LuaDebugTool::getUserDataInfo>()
                       .Method<&LuaDebugTool::checkIsValue>();

}  // namespace

}  // namespace global
