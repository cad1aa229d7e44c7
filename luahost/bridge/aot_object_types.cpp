// What the registry passes on of the registrar, and what scripts see of it.
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/register.h"
#include "luahost/bridge/aot_object_container.h"
#include "luahost/bridge/keys_of.h"
#include "luahost/bridge/method_handle.h"

namespace Wexel {

using scenix::Class;

void AotObjectContainer::RegisterMethodsFromConfig(const scenix::Delegate<void()>& callback) {
  MethodAutoRegistrar::RegisterMethodsFromConfig(callback);
}
void AotObjectContainer::RegisterMethodFromJson(std::string_view content) {
  MethodAutoRegistrar::RegisterMethodFromJson(content);
}
void AotObjectContainer::RegisterMethod(const ConfigMethodEntry& entry, bool isCanCovered) {
  MethodAutoRegistrar::RegisterMethod(entry, isCanCovered);
}
bool AotObjectContainer::GetIsCheckRegisterFilter() {
  return MethodAutoRegistrar::IsCheckRegisterFilter;
}
void AotObjectContainer::SetIsCheckRegisterFilter(bool isOn) {
  MethodAutoRegistrar::IsCheckRegisterFilter = isOn;
}

namespace {

const Class* Find(const TypeMap& map, std::string_view key) {
  const Class* const* found = map.Find(key);
  return found == nullptr ? nullptr : *found;
}

std::string QualifiedName(std::string_view typeName, std::string_view assemblyName) {
  return std::string(typeName) + "," + std::string(assemblyName);
}

}  // namespace

const Class* AotObjectContainer::GetTypeByName(std::string_view typeName) {
  return Find(*GetTypeMap(), typeName);
}
const Class* AotObjectContainer::GetTypeByName(std::string_view typeName,
                                               std::string_view assemblyName) {
  return Find(*GetTypeAssemblyNameMap(), QualifiedName(typeName, assemblyName));
}
const Class* AotObjectContainer::GetTypeWithHashCode(std::string_view hashCodeKey) {
  return Find(*GetTypeHashCodeMap(), hashCodeKey);
}

bool AotObjectContainer::IsExistType(std::string_view typeName) {
  return GetTypeByName(typeName) != nullptr;
}
bool AotObjectContainer::IsExistType(std::string_view typeName, std::string_view assemblyName) {
  return GetTypeByName(typeName, assemblyName) != nullptr;
}
bool AotObjectContainer::IsExistTypeWithHashCode(std::string_view hashCodeKey) {
  return GetTypeWithHashCode(hashCodeKey) != nullptr;
}

bool AotObjectContainer::TryGetType(std::string_view typeName, const Class*& type) {
  return (type = GetTypeByName(typeName)) != nullptr;
}
bool AotObjectContainer::TryGetType(std::string_view typeName, std::string_view assemblyName,
                                    const Class*& type) {
  return (type = GetTypeByName(typeName, assemblyName)) != nullptr;
}
bool AotObjectContainer::TryGetTypeWithHashCode(std::string_view hashCodeKey, const Class*& type) {
  return (type = GetTypeWithHashCode(hashCodeKey)) != nullptr;
}

std::vector<std::string> AotObjectContainer::GetKeysInTypeMap() {
  return KeysOf(*GetTypeMap());
}
std::vector<std::string> AotObjectContainer::GetKeysInTypeAssemblyMap() {
  return KeysOf(*GetTypeAssemblyNameMap());
}
std::vector<std::string> AotObjectContainer::GetKeysInTypeHashCodeMap() {
  return KeysOf(*GetTypeHashCodeMap());
}

scenix::SharedRef<TypeMap> AotObjectContainer::GetTypeMap() {
  return MethodAutoRegistrar::GetTypeMap();
}
scenix::SharedRef<TypeMap> AotObjectContainer::GetTypeAssemblyNameMap() {
  return MethodAutoRegistrar::GetTypeAssemblyNameMap();
}
scenix::SharedRef<TypeMap> AotObjectContainer::GetTypeHashCodeMap() {
  return MethodAutoRegistrar::GetTypeHashCodeMap();
}

namespace {

using C = AotObjectContainer;
using scenix::Overload;
using scenix::Value;
using Id = std::string_view;
using Any = const Value&;

const auto kContainer =
    scenix::Register<C>()
        .Method<Overload<void(Id, Any, bool)>(&C::Register)>()
        .Method<Overload<void(Id, const MethodHandle&, bool)>(&C::Register)>()
        .Method<Overload<bool(Id)>(&C::IsExist)>()
        .Method<Overload<bool(Id, int32_t)>(&C::IsExist)>()
        .Method<&C::SetPackageStreamingVersion>()
        .Method<&C::GetObject>()
        .Method<&C::TryGetObject>()
        .Method<&C::GetKeys>()
        .Method<&C::GetObjectMap>()
        .Method<&C::Remove>()
        .Method<&C::ClearObjects>()
        .Method<&C::ClearAll>()
        .Method<Overload<Value(Id)>(&C::CreateDelegate)>()
        .Method<Overload<Value(Id, Any)>(&C::CreateDelegate)>()
        .Method<Overload<Value(Id)>(&C::GetDelegate)>()
        .Method<Overload<Value(Id, Any)>(&C::GetDelegate)>()
        .Method<&C::RemoveDelegate>()
        .Method<&C::RemoveDelegates>()
        .Method<&C::ClearDelegate>()
        .Method<&C::ClearTupleDelegate>()
        .Method<&C::GetDelegateMap>()
        .Method<&C::GetTupleDelegateMap>()
        .Method<&C::GetDelegateKeys>()
        .Method<&C::GetTupleDelegateKeys>()
        .Method<Overload<void(Id, Any)>(&C::Invoke)>()
        .Method<Overload<void(Id, Any, Any)>(&C::Invoke)>()
        .Method<Overload<void(Id, Any, Any, Any)>(&C::Invoke)>()
        .Method<Overload<void(Id, Any, Any, Any, Any)>(&C::Invoke)>()
        .Method<Overload<void(Id, Any, Any, Any, Any, Any)>(&C::Invoke)>()
        .Method<Overload<void(Id, Any, Any, Any, Any, Any, Any)>(&C::Invoke)>()
        .Method<Overload<Value(Id, Any)>(&C::InvokeWithReturn)>()
        .Method<Overload<Value(Id, Any, Any)>(&C::InvokeWithReturn)>()
        .Method<Overload<Value(Id, Any, Any, Any)>(&C::InvokeWithReturn)>()
        .Method<Overload<Value(Id, Any, Any, Any, Any)>(&C::InvokeWithReturn)>()
        .Method<Overload<Value(Id, Any, Any, Any, Any, Any)>(&C::InvokeWithReturn)>()
        .Method<Overload<Value(Id, Any, Any, Any, Any, Any, Any)>(&C::InvokeWithReturn)>()
        .Method<&C::InvokeWithParams>()
        .Method<&C::InvokeWithReturnParams>()
        .Method<&C::RegisterMethodsFromConfig>()
        .Method<&C::RegisterMethodFromJson>()
        .Method<&C::RegisterMethod>()
        .Property<&C::GetIsCheckRegisterFilter, &C::SetIsCheckRegisterFilter>(
            "IsCheckRegisterFilter")
        .Method<Overload<bool(Id)>(&C::IsExistType)>()
        .Method<Overload<bool(Id, Id)>(&C::IsExistType)>()
        .Method<&C::IsExistTypeWithHashCode>()
        .Method<Overload<const Class*(Id)>(&C::GetTypeByName)>()
        .Method<Overload<const Class*(Id, Id)>(&C::GetTypeByName)>()
        .Method<&C::GetTypeWithHashCode>()
        .Method<Overload<bool(Id, const Class*&)>(&C::TryGetType)>()
        .Method<Overload<bool(Id, Id, const Class*&)>(&C::TryGetType)>()
        .Method<&C::TryGetTypeWithHashCode>()
        .Method<&C::GetKeysInTypeMap>()
        .Method<&C::GetKeysInTypeAssemblyMap>()
        .Method<&C::GetKeysInTypeHashCodeMap>()
        .Method<&C::GetTypeMap>()
        .Method<&C::GetTypeAssemblyNameMap>()
        .Method<&C::GetTypeHashCodeMap>();

}  // namespace

}  // namespace Wexel
