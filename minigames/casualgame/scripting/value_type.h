#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/object/type_of.h"
#include "engine/object/value.h"

namespace CasualGame::lib_Pelvar {

// A value of a type that is known only while the game runs. Unlike a Value it reaches scripts as
// what it is: a vector as a vector.
struct TypedValue {
  const scenix::TypeInfo* type = nullptr;  // null: none
  scenix::SharedRef<const void> data;

  template <class T>
  static TypedValue Of(T value) {
    return {&scenix::TypeOf<T>(), std::make_shared<const T>(std::move(value))};
  }
};

// A type that a script can declare a stored value to have. Every type reads the wrapped form of its
// values, the JSON {"obj": value} in which records are maps of their stored fields. Some have a
// short text as well (value_text.h).
class ValueType {
 public:
  using Handle = scenix::SharedRef<const ValueType>;

  // The types that there are from the start, by name: "int", "Vector3", "List<string>".
  static scenix::OrderedMap<std::string, Handle>& Known();
  // Of a class; entered when it is new. Null for an enumeration and for quaternions.
  static Handle Of(const scenix::Class& type);

  static std::string Wrap(const scenix::Value& value);

  virtual ~ValueType() = default;
  const std::string& GetName() const noexcept { return name_; }
  // Throws Error for a text that is neither form.
  virtual TypedValue Read(std::string_view text) const = 0;

 protected:
  explicit ValueType(std::string name) : name_(std::move(name)) {}

 private:
  std::string name_;
};

}  // namespace CasualGame::lib_Pelvar

// From scripts it is whatever they give.
template <>
struct scenix::ScriptCast<CasualGame::lib_Pelvar::TypedValue> {
  static void Push(lua_State* state, const CasualGame::lib_Pelvar::TypedValue& value);
  static CasualGame::lib_Pelvar::TypedValue Read(lua_State* state, int index);
  static bool Fits(lua_State*, int) { return true; }
};
template <>
struct scenix::ValueCast<CasualGame::lib_Pelvar::TypedValue> {
  static Value To(const CasualGame::lib_Pelvar::TypedValue& value);
  static CasualGame::lib_Pelvar::TypedValue From(const Value& value);
};
