#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "engine/base/error.h"
#include "engine/object/object.h"
#include "engine/object/object_table.h"
#include "engine/object/shared_ref.h"

namespace scenix {

// How anything refers to an engine object. It is weak: it never keeps the object alive, it tests
// false once the object has ended, and a call through it then throws NullReference instead of
// touching freed memory. Equality and hash go by instance id and outlive the object, so a map can
// still find and drop the entry of an ended key.
template <class T>
class Ref {
 public:
  Ref() noexcept = default;
  Ref(std::nullptr_t) noexcept {}
  Ref(const T* object) noexcept : id_(object == nullptr ? 0 : object->GetInstanceId()) {}
  template <class U>
  requires(std::is_base_of_v<T, U> && !std::is_same_v<T, U>) Ref(const Ref<U>& other)
  noexcept : id_(other.GetInstanceId()) {}

  // Null when absent.
  T* Get() const noexcept { return static_cast<T*>(ObjectTable::Find(id_)); }
  explicit operator bool() const noexcept { return ObjectTable::Find(id_) != nullptr; }

  T* operator->() const { return &**this; }
  T& operator*() const {
    T* object = Get();
    if (object == nullptr) [[unlikely]]
      ThrowNullReference(typeid(T).name());
    return *object;
  }

  // 0 for a reference never set; the old id for an ended object.
  int32_t GetInstanceId() const noexcept { return id_; }

  // The reference as one pointer-sized word, for delegates.
  void* Token() const noexcept { return reinterpret_cast<void*>(static_cast<intptr_t>(id_)); }
  static Ref FromToken(void* token) noexcept {
    Ref ref;
    ref.id_ = static_cast<int32_t>(reinterpret_cast<intptr_t>(token));
    return ref;
  }

  template <class U>
  friend bool operator==(const Ref& a, const Ref<U>& b) noexcept {
    return a.GetInstanceId() == b.GetInstanceId();
  }
  friend bool operator==(const Ref& a, std::nullptr_t) noexcept { return !a; }
  friend auto operator<=>(const Ref& a, const Ref& b) noexcept { return a.id_ <=> b.id_; }

 private:
  int32_t id_ = 0;
};

// Keeps the memory of an object readable after its end, for the few holders that read fields of an
// ended object. It doesn't put off the end itself.
template <class T>
class Keep {
 public:
  Keep() noexcept = default;
  explicit Keep(T* object) noexcept : object_(object) {
    if (object_ != nullptr) ++Base()->keeps_;
  }
  explicit Keep(const Ref<T>& ref) noexcept : Keep(ref.Get()) {}
  Keep(const Keep& other) noexcept : Keep(other.object_) {}
  Keep(Keep&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  Keep& operator=(Keep other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Keep() {
    if (object_ != nullptr && --Base()->keeps_ == 0 && !object_->IsAlive()) {
      ObjectTable::Free(object_);
    }
  }

  T* operator->() const noexcept { return object_; }
  T& operator*() const noexcept { return *object_; }
  T* Get() const noexcept { return object_; }
  explicit operator bool() const noexcept { return object_ != nullptr; }

 private:
  Object* Base() const noexcept { return object_; }

  T* object_ = nullptr;
};

template <class T>
void Destroy(const Ref<T>& object) {
  Destroy(object.Get());
}
template <class T>
void DestroyImmediate(const Ref<T>& object) {
  DestroyImmediate(object.Get());
}

}  // namespace scenix

template <class T>
struct std::hash<scenix::Ref<T>> {
  size_t operator()(const scenix::Ref<T>& ref) const noexcept {
    return static_cast<size_t>(ref.GetInstanceId());
  }
};
