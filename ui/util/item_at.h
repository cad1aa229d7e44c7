#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/object/object.h"

namespace Druv::UI {

template <class T>
bool HasItemAt(const std::vector<T>& list, int64_t index) noexcept {
  return index >= 0 && index < std::ssize(list);
}

// For an index that a script or a stored scene gave. Throws Error that names the list's `owner`.
template <class T>
const T& ItemAt(const std::vector<T>& list, int64_t index, const scenix::Object& owner) {
  if (HasItemAt(list, index)) return list[index];
  throw scenix::Error(
      scenix::Format("{0} lists {1} items, none at {2}", owner.GetName(), list.size(), index));
}

}  // namespace Druv::UI
