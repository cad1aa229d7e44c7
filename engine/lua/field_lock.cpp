/*
 * Links the locks that a thread holds into a chain through the FieldLock objects themselves,
 * innermost first, so that nested uses of one mutex lock it once; the locks have to end in reverse
 * order.
 */
#include "engine/lua/field_lock.h"

#include <utility>

#include "engine/lua/view.h"
#include "engine/object/class.h"

namespace scenix {

thread_local const FieldLock* FieldLock::innermost_ = nullptr;

FieldLock::FieldLock(const FieldInfo& field, void* owner) {
  if (field.mutex != nullptr) Take(static_cast<std::mutex*>(field.mutex(owner)));
}

FieldLock::FieldLock(lua_State* state, int index) {
  if (std::mutex* mutex = MutexOfView(state, index)) Take(mutex);
}

void FieldLock::Take(std::mutex* mutex) {
  for (const FieldLock* held = innermost_; held != nullptr; held = held->outer_) {
    // mutex_ stays null here, so this object's destructor leaves the mutex to the outer lock.
    if (held->mutex_ == mutex) return;
  }
  mutex->lock();
  mutex_ = mutex;
  outer_ = std::exchange(innermost_, this);
}

FieldLock::~FieldLock() {
  if (mutex_ == nullptr) return;
  innermost_ = outer_;
  mutex_->unlock();
}

}  // namespace scenix
