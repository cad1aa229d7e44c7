#include "luahost/bridge/delegate_key.h"

#include <cstdint>
#include <functional>
#include <memory>

#include "engine/object/register.h"

namespace Wexel {

using scenix::Value;

namespace {

// The object behind a value, null for a plain value.
const void* IdentityOf(const Value& value) noexcept {
  switch (value.GetKind()) {
    case Value::Kind::Bytes:
      return value.AsBytes();
    case Value::Kind::List:
      return value.AsList();
    case Value::Kind::Map:
      return value.AsMap();
    case Value::Kind::Object:
      return value.As<scenix::Ref<scenix::Object>>()->Token();
    default:
      return nullptr;
  }
}

}  // namespace

bool IsSameValue(const Value& a, const Value& b) noexcept {
  if (a.GetKind() != b.GetKind()) return false;
  const void* identity = IdentityOf(a);
  return identity == nullptr ? a == b : identity == IdentityOf(b);
}

size_t HashValue(const Value& value) noexcept {
  if (const void* identity = IdentityOf(value)) {
    return reinterpret_cast<uintptr_t>(identity);
  }
  if (const std::string* text = value.AsText()) return std::hash<std::string>()(*text);
  return static_cast<size_t>(value.ToInt());
}

namespace {
const auto kDelegateKey =
    scenix::Register<DelegateKey>().Field<&DelegateKey::id>().Field<&DelegateKey::target>();
}

}  // namespace Wexel
