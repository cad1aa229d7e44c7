#pragma once

#include <memory>
#include <typeinfo>

#include "engine/object/ref.h"

namespace scenix {

// What a caller gave for a plain object. Scripts may always give nil: then it throws NullReference,
// as a Ref does.
template <class T>
T& Given(const std::shared_ptr<T>& object) {
  if (object == nullptr) [[unlikely]]
    ThrowNullReference(typeid(T).name());
  return *object;
}

}  // namespace scenix
