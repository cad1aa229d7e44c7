/*
 * Keeps three maps that all callers share: registered values by id, callables made from methods by
 * id, and callables made for a target by id and target. Registering writes only the first map.
 * GetDelegate looks in the other two, and on a miss makes a callable from the registered method
 * and keeps it there, while CreateDelegate neither looks there nor keeps anything. The maps are
 * cleared one by one, or all together with the registrar by ClearAll.
 */
#include "luahost/bridge/aot_object_container.h"

#include <iterator>
#include <utility>

#include "engine/base/log.h"
#include "luahost/bridge/callable.h"
#include "luahost/bridge/keys_of.h"
#include "luahost/bridge/method_handle.h"

namespace Wexel {

using scenix::Log;

namespace {

// The callable of a method's own kind.
scenix::Value Make(std::string_view id, const MethodHandle& method, const scenix::Value& target) {
  // Turns a count known at run time into a template argument: the fold tries every N, and only the
  // one equal to the count binds. A method with a result and two arguments becomes Func<2>.
  const auto bind = [&]<size_t... N>(std::index_sequence<N...>) {
    scenix::Value callable;
    const size_t count = method.CountArguments();
    if (method.HasResult())
      ((count == N ? void(callable = scenix::ToValue(method.Bind<Func<N>>(target))) : void()), ...);
    else
      ((count == N ? void(callable = scenix::ToValue(method.Bind<Action<N>>(target))) : void()),
       ...);
    return callable;
  };
  // Has to come before `bind`, where no N would match and the result would be none without a
  // message.
  if (method.CountArguments() > kMostArguments) {
    Log::Error("CreateDelegate, param count too more for ID:{0}, (expected {1})", id,
               method.HasResult() ? "Func" : "Action");
    return {};
  }
  // One more than the limit, since the sequence starts at 0 and stops short of its end.
  return bind(std::make_index_sequence<kMostArguments + 1>());
}

}  // namespace

void AotObjectContainer::Register(std::string_view id, const Value& obj, bool isCanCovered) {
  if (isCanCovered || !IsExist(id)) {
    _objects->Set(id, obj);
  } else {
    Log::Warning("Duplicate ID registration leads to registration failure for ID:" +
                 std::string(id) + ", object type: object");
  }
}

void AotObjectContainer::Register(std::string_view id, const MethodHandle& func,
                                  bool isCanCovered) {
  if (isCanCovered || !IsExist(id)) {
    // The registry holds its own copy of the handle, so `func` may be a temporary.
    _objects->Set(id, scenix::ToValue(std::make_shared<MethodHandle>(func)));
  } else {
    Log::Warning("Duplicate ID registration leads to registration failure for ID:" +
                 std::string(id) + ", object type: MethodInfo");
  }
}

bool AotObjectContainer::IsExist(std::string_view id) {
  return _objects->Contains(id);
}

bool AotObjectContainer::IsExist(std::string_view id, int32_t version) {
  // The version starts at 0, so until it is set an id asked for with version 1 isn't there,
  // registered or not.
  return packageStreamingVersion >= version && IsExist(id);
}

void AotObjectContainer::SetPackageStreamingVersion(int32_t version) {
  packageStreamingVersion = version;
}

scenix::Value AotObjectContainer::GetObject(std::string_view id) {
  const Value* found = _objects->Find(id);
  return found == nullptr ? Value() : *found;
}

bool AotObjectContainer::TryGetObject(std::string_view id, Value& obj) {
  obj = GetObject(id);
  // Asked separately because a value of none can be registered: then this is true and `obj` is
  // none. For an unknown id `obj` is overwritten too.
  return IsExist(id);
}

std::vector<std::string> AotObjectContainer::GetKeys() {
  return KeysOf(*_objects);
}

bool AotObjectContainer::Remove(std::string_view id) {
  return _objects->Erase(id);
}

void AotObjectContainer::ClearObjects() {
  _objects->Clear();
}

void AotObjectContainer::ClearAll() {
  ClearObjects();
  ClearDelegate();
  ClearTupleDelegate();
  MethodAutoRegistrar::ClearAll();
}

scenix::Value AotObjectContainer::CreateDelegate(std::string_view id) {
  return MakeDelegate(id, {});
}

scenix::Value AotObjectContainer::CreateDelegate(std::string_view id, const Value& target) {
  if (!target.IsNone()) return MakeDelegate(id, target);
  Log::Error("CreateDelegate, target can not null for ID:{0}", id);
  return {};
}

scenix::Value AotObjectContainer::MakeDelegate(std::string_view id, const Value& target) {
  const Value value = GetObject(id);
  // A callable comes back as it is, whatever the target. None, from a missing id too, comes back
  // without a message.
  if (value.IsNone() || value.GetKind() == Value::Kind::Callable) return value;
  if (const MethodHandle* method = MethodHandle::From(value)) return Make(id, *method, target);
  Log::Error("CreateDelegate, type mismatch for ID:{0}, type:{1}", id, TypeNameOf(value));
  return {};
}

scenix::Value AotObjectContainer::GetDelegate(std::string_view id) {
  return GetOrMakeDelegate(id, {});
}

scenix::Value AotObjectContainer::GetDelegate(std::string_view id, const Value& target) {
  if (!target.IsNone()) return GetOrMakeDelegate(id, target);
  Log::Error("GetDelegate, target can not null for ID:{0}", id);
  return {};
}

scenix::Value AotObjectContainer::GetOrMakeDelegate(std::string_view id, const Value& target) {
  if (const Value* kept = FindDelegate(id, target)) return *kept;
  const Value made = MakeDelegate(id, target);
  // Only what was made from a method is kept. A registered callable is read from the registry each
  // time, so replacing it takes effect at the next call.
  if (!made.IsNone() && MethodHandle::From(GetObject(id)) != nullptr) {
    KeepDelegate(id, target, made);
  }
  return made;
}

void AotObjectContainer::KeepDelegate(std::string_view id, const Value& target, Value callable) {
  // The same split as in FindDelegate and RemoveDelegate. The three must agree, or a kept callable
  // is not found again.
  if (target.IsNone())
    _delegates->Set(id, std::move(callable));
  else
    _tupleDelegates->Set({id, target}, std::move(callable));
}

bool AotObjectContainer::RemoveDelegate(std::string_view id, const Value& target) {
  return target.IsNone() ? _delegates->Erase(id) : _tupleDelegates->Erase({id, target});
}

bool AotObjectContainer::RemoveDelegates(const Value& target) {
  if (target.IsNone()) {
    Log::Error("RemoveDelegates, target can not null");
    return false;
  }
  for (auto entry = _tupleDelegates->begin(); entry != _tupleDelegates->end();) {
    // Erase gives the entry after the erased one, so the loop itself must not step on.
    entry = IsSameTarget(entry->first.target, target) ? _tupleDelegates->Erase(entry)
                                                      : std::next(entry);
  }
  // True even when nothing was bound to the target.
  return true;
}

void AotObjectContainer::ClearDelegate() {
  _delegates->Clear();
}

void AotObjectContainer::ClearTupleDelegate() {
  _tupleDelegates->Clear();
}

std::vector<std::string> AotObjectContainer::GetDelegateKeys() {
  return KeysOf(*_delegates);
}

std::vector<DelegateKey> AotObjectContainer::GetTupleDelegateKeys() {
  return KeysOf(*_tupleDelegates);
}

scenix::SharedRef<scenix::ValueMap> AotObjectContainer::GetObjectMap() {
  // The map itself, not a copy: changes by the caller change the registry, and ClearObjects
  // empties it for whoever holds it.
  return _objects;
}

scenix::SharedRef<scenix::ValueMap> AotObjectContainer::GetDelegateMap() {
  return _delegates;
}

scenix::SharedRef<DelegateMap> AotObjectContainer::GetTupleDelegateMap() {
  return _tupleDelegates;
}

}  // namespace Wexel
