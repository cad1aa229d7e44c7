#pragma once

#include <string>
#include <vector>

#include "engine/object/value.h"

namespace global {

// One member or element of an object.
struct LuaValueInfo {
  std::string name;
  std::string valueType;
  std::string valueStr;
  bool isValue = false;  // it can be opened in its turn
};

// Lets a script's debugging view open an object, one level at a time.
class LuaDebugTool {
 public:
  // The elements of a list, named from "[0]" on, or those of a map by their keys. Of any other
  // object its properties and then its fields. Empty for none and for plain values.
  static std::vector<LuaValueInfo> getUserDataInfo(const scenix::Value& obj);
  // False for an enumeration, and for none, which stands for numbers, booleans and texts: they have
  // no class.
  static bool checkIsValue(const scenix::Class* valueType);
};

}  // namespace global
