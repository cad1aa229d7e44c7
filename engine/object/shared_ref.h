#pragma once

#include <functional>
#include <memory>
#include <typeinfo>

namespace scenix {

// Raises NullReference with the kind of the absent object. Out of line to keep the callers small.
[[noreturn]] void ThrowNullReference(const char* type);

// A plain object that several share. It is a std::shared_ptr in all but one thing: scripts may give
// nil for any object, so using an absent one throws NullReference, as a Ref does.
template <class T>
class SharedRef : public std::shared_ptr<T> {
 public:
  using std::shared_ptr<T>::shared_ptr;
  SharedRef() noexcept = default;
  SharedRef(const std::shared_ptr<T>& object) noexcept : std::shared_ptr<T>(object) {}
  SharedRef(std::shared_ptr<T>&& object) noexcept : std::shared_ptr<T>(std::move(object)) {}

  T* operator->() const { return &**this; }
  std::add_lvalue_reference_t<T> operator*() const {
    T* object = this->get();
    if (object == nullptr) [[unlikely]]
      ThrowNullReference(typeid(T).name());
    return *object;
  }
  void Require() const { **this; }  // for what is kept now and used later
};

}  // namespace scenix

template <class T>
struct std::hash<scenix::SharedRef<T>> : std::hash<std::shared_ptr<T>> {};
