/*
 * Writes registered classes as Lua source text and hands them to a script that calls their members
 * at random. The Describe functions build on each other: types go into members, members into a
 * class, and a class becomes a chunk that returns one table. The constructor runs these chunks,
 * passes the list of tables to the script, and keeps the two functions that it returns. Begin must
 * come before Use, since it chooses the class that is used.
 */
#include "engine/lua/test_any_call.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <string>

#include <fmt/core.h>

#include "engine/scene/component.h"

namespace scenix {

namespace {

using Form = TypeInfo::Form;

// What follows writes the classes as Lua tables. Classes and members have a number that comes of
// their description alone.

std::string Numbered(const std::string& fields, std::string_view identity) {
  // The script mixes this number into its choices with 32-bit operations, so the hash is cut to
  // that size. It rests on std::hash, so another standard library may choose differently for the
  // same seed.
  const auto number = static_cast<int32_t>(std::hash<std::string_view>()(identity));
  // Doubled braces stand for single ones: the number 7 and the fields "name='a'" give
  // {number=7,name='a'}.
  return fmt::format("{{number={},{}}}", number, fields);
}

// A null type, such as a missing key, becomes nil, and an entry with nil is simply absent from the
// Lua table.
std::string Describe(const TypeInfo* type) {
  if (type == nullptr) return "nil";
  const auto plain = [](std::string_view kind) { return fmt::format("{{kind='{}'}}", kind); };
  const auto holder = [](std::string_view kind, const TypeInfo* item, const TypeInfo* key) {
    return fmt::format("{{kind='{}',item={},key={}}}", kind, Describe(item), Describe(key));
  };
  switch (type->form) {
    case Form::Bool:
      return plain("bool");
    case Form::Float:
    case Form::Double:
      return plain("real");
    case Form::Text:
    case Form::TextView:
    case Form::Bytes:
      return plain("text");
    case Form::Vector2:
    case Form::Vector3:
    case Form::Vector4:
    case Form::Quaternion:
    case Form::Color:
      return plain("vector");
    case Form::Object:
    case Form::Shared:
    case Form::Record:
      // Objects that are containers, or have no class, are given a plain Lua table instead of an
      // object of a class.
      if (type->type == nullptr || type->type->GetContainer() != nullptr) return plain("table");
      return fmt::format("{{kind='object',class='{}'}}", type->type->GetFullName());
    case Form::Type:
      return plain("class");
    case Form::List:
      return holder("list", type->item, nullptr);
    case Form::Map:
      return holder("map", type->item, type->key);
    // An optional counts as what it holds, so an optional int is {kind='whole'}, which an int gets
    // from the default below.
    case Form::Optional:
      return Describe(type->item);
    // The item of a callback is what the script's function has to return. That of an event is the
    // type of its listener, from which the script makes one to add.
    case Form::Callback:
      return holder("callback", type->callback->type->result, nullptr);
    case Form::Event:
      return holder("event", type->item, nullptr);
    case Form::Value:
      return plain("any");
    // Functions and tables of scripts share one form, so the name of the type has to tell them
    // apart.
    case Form::Script:
      return type->GetName().ends_with("Function") ? plain("callback") : plain("table");
    default:
      return plain("whole");
  }
}

std::string Describe(const MethodInfo& method) {
  std::string inputs;
  for (const Parameter& parameter : method.type->parameters) {
    // The script passes no argument for a parameter that only gives something out.
    if (parameter.way != Parameter::Way::Out) inputs += Describe(parameter.type) + ",";
  }
  const std::string fields =
      fmt::format("name='{}',isStatic={},result={},inputs={{{}}}", method.name, method.isStatic,
                  Describe(method.type->result), inputs);
  // The whole description is part of the identity, so overloads of one name get different numbers.
  // The comma lets members be strung together; Lua accepts one after the last entry too.
  return Numbered(fields, method.owner->GetFullName() + fields) + ",";
}

// A field has no inputs entry, and by that the script tells it from a method.
std::string Describe(const FieldInfo& field) {
  const std::string fields =
      fmt::format("name='{}',isStatic={},result={},isWritable={}", field.name, field.isStatic,
                  Describe(field.type), !field.isReadOnly);
  return Numbered(fields, field.owner->GetFullName() + fields) + ",";
}

std::string Describe(const Class& type, std::span<const std::string_view> leftOut) {
  std::string members;
  // Works for methods and fields alike, as the type of the member selects the Describe.
  // Constructors don't pass through here, so leftOut can't exclude them.
  const auto add = [&](const auto& member) {
    const std::string name = fmt::format("{}.{}", type.GetFullName(), member.name);
    if (std::ranges::find(leftOut, name) == leftOut.end()) members += Describe(member);
  };
  std::ranges::for_each(type.GetMethods(), add);
  std::ranges::for_each(type.GetFields(), add);
  std::string constructors;
  for (const MethodInfo& constructor : type.GetConstructors()) {
    constructors += Describe(constructor);
  }
  // A class without a base gets the empty name, under which the script finds no class, and so its
  // climb through the bases ends.
  const std::string fields =
      fmt::format("name='{}',base='{}',isComponent={},members={{{}}},makers={{{}}}",
                  type.GetFullName(), type.GetBase() ? type.GetBase()->GetFullName() : "",
                  type.IsA(ClassOf<Component>()), members, constructors);
  // Only the name goes into a class's number: new members don't change how often or when the class
  // is picked.
  return "return " + Numbered(fields, type.GetFullName());
}

}  // namespace

AnyCaller::AnyCaller(LuaEnv& env, std::span<const Class* const> classes,
                     std::span<const std::string_view> leftOut) {
  const LuaTable described = env.NewTable();
  int64_t count = 0;
  for (const Class* type : classes) {
    // Counts from 1, so that the script can walk the table as a list.
    described.Set(++count, env.Load(Describe(*type, leftOut)).Call<LuaTable>());
  }
  const bool isTraced = std::getenv("ANY_CALL_TRACE") != nullptr;
  const auto script = env.Load(kScript, "any call").Call<LuaTable>(described, isTraced);
  begin_ = *script.Get<LuaFunction>("Begin");
  use_ = *script.Get<LuaFunction>("Use");
}

// The usual value is for a variable that isn't set. Text that is no number gives 0, as atoi does.
int AnyCaller::Setting(const char* name, int usual) {
  const char* text = std::getenv(name);
  return text == nullptr ? usual : std::atoi(text);
}

// The class must be one of those given to the constructor, since the script looks it up by its
// full name.
void AnyCaller::Begin(const Class& type, int seed) {
  begin_.Call(type.GetFullName(), seed);
}

int AnyCaller::Use(int count) {
  return use_.Call<int>(count);
}

}  // namespace scenix
