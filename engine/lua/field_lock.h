#pragma once

#include <mutex>

struct lua_State;

namespace scenix {

struct FieldInfo;

// Holds the lock of a field that workers share (Registration::Locked) while a script uses it. Does
// nothing for other fields, or when this thread holds the lock that way already.
class FieldLock {
 public:
  FieldLock(const FieldInfo& field, void* owner);
  // Of the field that the value at `index` is a view of, or lies in. Throws Error when that is
  // gone.
  FieldLock(lua_State* state, int index);
  ~FieldLock();
  FieldLock(const FieldLock&) = delete;
  FieldLock& operator=(const FieldLock&) = delete;

 private:
  void Take(std::mutex* mutex);

  static thread_local const FieldLock* innermost_;

  std::mutex* mutex_ = nullptr;
  const FieldLock* outer_ = nullptr;
};

}  // namespace scenix
