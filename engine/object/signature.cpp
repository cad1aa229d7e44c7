#include "engine/object/signature.h"

#include "engine/object/class_layout.h"

namespace scenix {

// A pointer to a method is its place and a distance to add to the object, which is 0 as long as the
// pointer has the type that the method's class gives it. One bit says that the method is virtual.
#ifdef __aarch64__
bool MethodCode::IsVirtual() const noexcept {
  return (pointer.second & 1) != 0;
}
uintptr_t MethodCode::GetPlace() const noexcept {
  return pointer.first;
}
#else
bool MethodCode::IsVirtual() const noexcept {
  return !IsStatic() && (pointer.first & 1) != 0;
}
uintptr_t MethodCode::GetPlace() const noexcept {
  return IsVirtual() ? pointer.first - 1 : pointer.first;
}
#endif

Invoker MethodCode::GetInvoker(const std::type_info& type) const {
  const ptrdiff_t toThis = IsStatic() ? 0 : FromReceiver(type, *signature->object);
  return {signature->caller, GetPlace(), IsVirtual(), static_cast<int32_t>(toThis)};
}

}  // namespace scenix
