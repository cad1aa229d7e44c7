#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/value.h"
#include "luahost/bridge/delegate_key.h"
#include "luahost/bridge/method_auto_registrar.h"

namespace Wexel {

class MethodHandle;

// Where compiled code, code that is loaded while the client runs, and scripts reach each other
// without knowing each other: objects, callables and methods by text id.
//
//   AotObjectContainer::Register("Shop_Open", MethodHandle(method), false);
//   AotObjectContainer::Invoke("Shop_Open", shop, 7);
//
// A registered method is made into a callable at its first call, and the callable is kept for each
// target. It outlives the registration: removing or replacing an id leaves it as it is. Failures
// are logged, and the caller gets none. A callable is of one of a few kinds (callable.h). Main
// thread.
class AotObjectContainer {
 public:
  using Value = scenix::Value;

  // An id that is taken keeps its value unless `isCanCovered`.
  static void Register(std::string_view id, const Value& obj, bool isCanCovered);
  static void Register(std::string_view id, const MethodHandle& func, bool isCanCovered);
  static bool IsExist(std::string_view id);
  // Whether an id is there that only packages from `version` on have.
  static bool IsExist(std::string_view id, int32_t version);
  static void SetPackageStreamingVersion(int32_t version);
  static Value GetObject(std::string_view id);
  static bool TryGetObject(std::string_view id, Value& obj);
  static std::vector<std::string> GetKeys();
  static scenix::SharedRef<scenix::ValueMap> GetObjectMap();
  static bool Remove(std::string_view id);
  static void ClearObjects();
  static void ClearAll();

  // Callables; none when there is nothing to make one from. With a target they are bound to it.
  // These throw Error when a method doesn't fit the target.
  static Value CreateDelegate(std::string_view id);
  static Value CreateDelegate(std::string_view id, const Value& target);
  static Value GetDelegate(std::string_view id);  // the same one at each call
  static Value GetDelegate(std::string_view id, const Value& target);
  static bool RemoveDelegate(std::string_view id, const Value& target);
  static bool RemoveDelegates(const Value& target);  // all that are bound to it
  static void ClearDelegate();
  static void ClearTupleDelegate();
  static scenix::SharedRef<scenix::ValueMap> GetDelegateMap();
  static scenix::SharedRef<DelegateMap> GetTupleDelegateMap();
  static std::vector<std::string> GetDelegateKeys();
  static std::vector<DelegateKey> GetTupleDelegateKeys();

  // Calls of what is registered, on `obj` or, with none, on no object.
  static void Invoke(std::string_view id, const Value& obj);
  static void Invoke(std::string_view id, const Value& obj, const Value& param1);
  static void Invoke(std::string_view id, const Value& obj, const Value& param1,
                     const Value& param2);
  static void Invoke(std::string_view id, const Value& obj, const Value& param1,
                     const Value& param2, const Value& param3);
  static void Invoke(std::string_view id, const Value& obj, const Value& param1,
                     const Value& param2, const Value& param3, const Value& param4);
  static void Invoke(std::string_view id, const Value& obj, const Value& param1,
                     const Value& param2, const Value& param3, const Value& param4,
                     const Value& param5);
  static Value InvokeWithReturn(std::string_view id, const Value& obj);
  static Value InvokeWithReturn(std::string_view id, const Value& obj, const Value& param1);
  static Value InvokeWithReturn(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2);
  static Value InvokeWithReturn(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2, const Value& param3);
  static Value InvokeWithReturn(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2, const Value& param3, const Value& param4);
  static Value InvokeWithReturn(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2, const Value& param3, const Value& param4,
                                const Value& param5);
  // With a list of arguments, or none. For a method, doubles in the list are replaced by the
  // numbers that its parameters take.
  static void InvokeWithParams(std::string_view id, const Value& obj, const Value& args);
  static Value InvokeWithReturnParams(std::string_view id, const Value& obj, const Value& args);

  // The registrar's operations of these names.
  static void RegisterMethodsFromConfig(const scenix::Delegate<void()>& callback);
  static void RegisterMethodFromJson(std::string_view content);
  static void RegisterMethod(const ConfigMethodEntry& entry, bool isCanCovered);
  static bool GetIsCheckRegisterFilter();
  static void SetIsCheckRegisterFilter(bool isOn);

  // Types that the registrar has met, by name, by name and assembly, or by name and hash code.
  static bool IsExistType(std::string_view typeName);
  static bool IsExistType(std::string_view typeName, std::string_view assemblyName);
  static bool IsExistTypeWithHashCode(std::string_view hashCodeKey);
  static const scenix::Class* GetTypeByName(std::string_view typeName);
  static const scenix::Class* GetTypeByName(std::string_view typeName,
                                            std::string_view assemblyName);
  static const scenix::Class* GetTypeWithHashCode(std::string_view hashCodeKey);
  static bool TryGetType(std::string_view typeName, const scenix::Class*& type);
  static bool TryGetType(std::string_view typeName, std::string_view assemblyName,
                         const scenix::Class*& type);
  static bool TryGetTypeWithHashCode(std::string_view hashCodeKey, const scenix::Class*& type);
  static std::vector<std::string> GetKeysInTypeMap();
  static std::vector<std::string> GetKeysInTypeAssemblyMap();
  static std::vector<std::string> GetKeysInTypeHashCodeMap();
  static scenix::SharedRef<TypeMap> GetTypeMap();
  static scenix::SharedRef<TypeMap> GetTypeAssemblyNameMap();
  static scenix::SharedRef<TypeMap> GetTypeHashCodeMap();

 private:
  template <class D, class... A>
  static typename D::Result Call(std::string_view id, const Value& obj, const A&... params);
  static Value MakeDelegate(std::string_view id, const Value& target);
  static Value GetOrMakeDelegate(std::string_view id, const Value& target);
  static const Value* FindDelegate(std::string_view id, const Value& target) {
    return target.IsNone() ? _delegates->Find(id) : _tupleDelegates->Find({id, target});
  }
  static void KeepDelegate(std::string_view id, const Value& target, Value callable);

  static inline const auto _objects = std::make_shared<scenix::ValueMap>();
  static inline const auto _delegates = std::make_shared<scenix::ValueMap>();
  static inline const auto _tupleDelegates = std::make_shared<DelegateMap>();
  static inline int32_t packageStreamingVersion = 0;
};

}  // namespace Wexel
