#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/object/class.h"
#include "luahost/bridge/config_method.h"

namespace Wexel {

using TypeMap = scenix::OrderedMap<std::string, const scenix::Class*>;

// Registers methods of classes in the AotObjectContainer, as lists from the asset bundles say.
// Main thread.
class MethodAutoRegistrar {
 public:
  static constexpr std::string_view CONFIG_PATH = "editorconfig/launch/register.bytes";
  static constexpr std::string_view AUTO_CONFIG_PATH = "editorconfig/launch/autoregister.bytes";
  static constexpr std::string_view ALL = "ALL";
  static constexpr std::string_view NONE = "NONE";

  // Load and apply both lists, or the second alone; then `callback` is called, if there is one. It
  // isn't when a list is no text or no JSON: that ends the loading with a log line.
  static void RegisterMethodsFromConfig(const scenix::Delegate<void()>& callback);
  static void RegisterMethodsFromAutoConfig(const scenix::Delegate<void()>& callback);

  // Throws Error when the text isn't JSON. An entry that fails is logged, and the next follows.
  static void RegisterMethodFromJson(std::string_view content);

  // Takes the type into the maps and registers the method under the entry's id, or all methods that
  // the type itself declares under id + "_" + their name. An entry whose id is taken is skipped
  // unless `isCanCovered`. Throws Error when the method's name is overloaded.
  static void RegisterMethod(const ConfigMethodEntry& entry, bool isCanCovered);

  static void ClearAll();  // the maps

  // By "type,assembly", by "type", and by "type: hash code".
  static scenix::SharedRef<TypeMap> GetTypeAssemblyNameMap();
  static scenix::SharedRef<TypeMap> GetTypeMap();
  static scenix::SharedRef<TypeMap> GetTypeHashCodeMap();

  // Leave out methods that are marked so when all of a type are registered.
  static inline bool IsCheckRegisterFilter = false;

 private:
  static const scenix::Class* ResolveType(const ConfigMethodEntry& entry);
  static void RegisterAll(const scenix::Class& type, const ConfigMethodEntry& entry);
  static void RegisterOne(const scenix::Class& type, const ConfigMethodEntry& entry);

  static inline const auto _typeAssemblyName2Type = std::make_shared<TypeMap>();
  static inline const auto _typeName2Type = std::make_shared<TypeMap>();
  static inline const auto _typeHashCode2Type = std::make_shared<TypeMap>();
};

}  // namespace Wexel
