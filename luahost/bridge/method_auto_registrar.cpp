#include "luahost/bridge/method_auto_registrar.h"

#include <cstdint>
#include <exception>

#include <fmt/core.h>

#include "assets/bundles/asset_loader.h"
#include "engine/asset/asset.h"
#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "luahost/bridge/aot_object_container.h"
#include "luahost/bridge/auto_register_method_attribute.h"
#include "luahost/bridge/method_handle.h"

namespace Wexel {

using Druv::Base::AssetLoader;
using scenix::Log;

namespace {

// Applies the list that the loader brought. Throws Error when it is no list.
void Apply(std::string_view path, std::string_view finished, const scenix::Value& asset) {
  if (asset.IsNone()) {
    Log::Error("Config file not found: {0}", path);
    return;
  }
  const auto* object = asset.As<scenix::Ref<scenix::Object>>();
  if (object != nullptr && !*object) {
    Log::Error("ConfigText is null: {0}", path);
    return;
  }
  const std::string text = scenix::FromValue<scenix::Ref<scenix::TextAsset>>(asset)->GetText();
  Log::Warning(finished, path, text);
  MethodAutoRegistrar::RegisterMethodFromJson(text);
}

// Which of several loads of a name a type comes from; it stays for the life of the process.
uintptr_t HashCodeOf(const scenix::Class& type) noexcept {
  return reinterpret_cast<uintptr_t>(&type);
}

const scenix::MethodInfo* FindOnlyMethod(const scenix::Class& type, std::string_view name) {
  const scenix::MethodInfo* only = nullptr;
  for (const scenix::MethodInfo* method : type.FindMethods(name)) {
    if (method->isStatic && method->owner != &type) continue;  // static ones aren't inherited
    if (only == nullptr) only = method;
    // One of the same signature in a base is the method that the class replaced.
    if (method->type != only->type) {
      throw scenix::Error(fmt::format("{}.{} is overloaded", type.GetFullName(), name));
    }
  }
  return only;
}

}  // namespace

void MethodAutoRegistrar::RegisterMethodsFromConfig(const scenix::Delegate<void()>& callback) {
  Log::Warning("start load register.txt");
  AssetLoader::LoadAssetAsync(std::string(CONFIG_PATH), "", [callback](const scenix::Value& asset) {
    Apply(CONFIG_PATH, "Load config finish, {0}, content:{1}", asset);
    RegisterMethodsFromAutoConfig(callback);
  });
}

void MethodAutoRegistrar::RegisterMethodsFromAutoConfig(const scenix::Delegate<void()>& callback) {
  AssetLoader::LoadAssetAsync(
      std::string(AUTO_CONFIG_PATH), "", [callback](const scenix::Value& asset) {
        Apply(AUTO_CONFIG_PATH, "Load config finish, {0}, content: {1}", asset);
        if (callback) callback();
      });
}

void MethodAutoRegistrar::RegisterMethodFromJson(std::string_view content) {
  const ConfigMethod config = ConfigMethod::FromJson(content);
  if (!config.methodEntries) {
    Log::Warning("Invalid config format, config.methodEntries is null");
    return;
  }
  for (const ConfigMethodEntry& entry : *config.methodEntries) {
    try {
      RegisterMethod(entry, false);
    } catch (const std::exception& error) {
      Log::Error("Failed to register method {0}: {1}", entry.id, error.what());
    }
  }
}

void MethodAutoRegistrar::RegisterMethod(const ConfigMethodEntry& entry, bool isCanCovered) {
  if (!isCanCovered && AotObjectContainer::IsExist(entry.id)) {
    Log::Info("Object is exist for id: {0}, {1}, {2}, {3}, {4}", entry.id, entry.typeName,
              entry.methodName, entry.assemblyName, isCanCovered);
    return;
  }
  const scenix::Class* type = ResolveType(entry);
  if (type == nullptr) return;
  _typeHashCode2Type->Set(fmt::format("{}: {}", entry.typeName, HashCodeOf(*type)), type);
  _typeName2Type->Set(entry.typeName, type);
  if (entry.methodName == ALL)
    RegisterAll(*type, entry);
  else if (entry.methodName != NONE)
    RegisterOne(*type, entry);
}

// All classes of the process are in one table, so an assembly is only a part of the key.
const scenix::Class* MethodAutoRegistrar::ResolveType(const ConfigMethodEntry& entry) {
  const std::string key = entry.typeName + "," + entry.assemblyName;
  if (const auto* known = _typeAssemblyName2Type->Find(key)) return *known;
  const scenix::Class* type = scenix::Class::Find(entry.typeName);
  if (type == nullptr || type->GetFullName() != entry.typeName) return nullptr;
  return _typeAssemblyName2Type->Set(key, type);
}

void MethodAutoRegistrar::RegisterAll(const scenix::Class& type, const ConfigMethodEntry& entry) {
  for (const scenix::MethodInfo& method : type.GetMethods()) {
    const auto* mark = IsCheckRegisterFilter ? AutoRegisterMethodAttribute::Of(method) : nullptr;
    if (mark != nullptr && mark->IsFilter) {
      Log::Warning("Filter register for method:{0}, typeName: {1}, assemblyName: {2}", method.name,
                   entry.typeName, entry.assemblyName);
      continue;
    }
    AotObjectContainer::Register(fmt::format("{}_{}", entry.id, method.name), MethodHandle(method),
                                 true);
  }
}

void MethodAutoRegistrar::RegisterOne(const scenix::Class& type, const ConfigMethodEntry& entry) {
  const scenix::MethodInfo* method = FindOnlyMethod(type, entry.methodName);
  if (method == nullptr) {
    Log::Error("Method({0}) not found in type({1}), id: {2}, assemblyName: {3}", entry.methodName,
               entry.typeName, entry.id, entry.assemblyName);
    return;
  }
  AotObjectContainer::Register(entry.id, MethodHandle(*method), true);
}

void MethodAutoRegistrar::ClearAll() {
  _typeAssemblyName2Type->Clear();
  _typeName2Type->Clear();
  _typeHashCode2Type->Clear();
}

scenix::SharedRef<TypeMap> MethodAutoRegistrar::GetTypeAssemblyNameMap() {
  return _typeAssemblyName2Type;
}

scenix::SharedRef<TypeMap> MethodAutoRegistrar::GetTypeMap() {
  return _typeName2Type;
}

scenix::SharedRef<TypeMap> MethodAutoRegistrar::GetTypeHashCodeMap() {
  return _typeHashCode2Type;
}

namespace {
const auto kMethodAutoRegistrar = scenix::Register<MethodAutoRegistrar>()
                                      .Method<&MethodAutoRegistrar::RegisterMethodsFromConfig>()
                                      .Method<&MethodAutoRegistrar::RegisterMethodsFromAutoConfig>()
                                      .Method<&MethodAutoRegistrar::RegisterMethodFromJson>()
                                      .Method<&MethodAutoRegistrar::RegisterMethod>()
                                      .Method<&MethodAutoRegistrar::ClearAll>()
                                      .Method<&MethodAutoRegistrar::GetTypeAssemblyNameMap>()
                                      .Method<&MethodAutoRegistrar::GetTypeMap>()
                                      .Method<&MethodAutoRegistrar::GetTypeHashCodeMap>()
                                      .Field<&MethodAutoRegistrar::IsCheckRegisterFilter>()
                                      .Constant<&MethodAutoRegistrar::CONFIG_PATH>()
                                      .Constant<&MethodAutoRegistrar::AUTO_CONFIG_PATH>()
                                      .Constant<&MethodAutoRegistrar::ALL>()
                                      .Constant<&MethodAutoRegistrar::NONE>();
}

}  // namespace Wexel
