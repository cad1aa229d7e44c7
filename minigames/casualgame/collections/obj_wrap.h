#pragma once

#include <string_view>
#include <type_traits>

#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar {

class IObjWrap {
 public:
  virtual ~IObjWrap() = default;
  virtual scenix::Value GetObj() const = 0;
  // Throws Error, and changes nothing, for a value of another type.
  virtual void SetObj(const scenix::Value& obj) = 0;
};

// Holds one value, so that a script can be handed the same object again and again.
template <class T>
class ObjWrap : public IObjWrap {
 public:
  T obj{};

  SCENIX_REPLACEABLE scenix::Value GetObj() const override { return scenix::ToValue(obj); }
  SCENIX_REPLACEABLE void SetObj(const scenix::Value& value) override {
    // Scripts have one kind of number, so only a fraction is none for a whole number.
    if (std::is_integral_v<T> && value.IsNumber() && !value.IsInteger()) {
      scenix::ThrowWrongValue("whole number", value);
    }
    obj = scenix::FromValue<T>(value);
  }

  static bool RegisterAs(std::string_view fullName) {
    scenix::Register<ObjWrap>(fullName)
        .template Field<&ObjWrap::obj>("obj")
        .template MethodNamed<&ObjWrap::GetObj>("GetObj")
        .template MethodNamed<&ObjWrap::SetObj>("SetObj");
    return true;
  }
};

}  // namespace CasualGame::lib_Pelvar
