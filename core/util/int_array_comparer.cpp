/*
 * Compares integer lists by content and hashes them by value and place, so equal lists have equal
 * hashes.
 */
#include "core/util/int_array_comparer.h"

#include "engine/object/register.h"

namespace Druv::Common {

bool IntArrayComparer::Equals(const std::vector<int32_t>& x, const std::vector<int32_t>& y) const {
  return x == y;
}

int32_t IntArrayComparer::GetHashCode(const std::vector<int32_t>& obj) const {
  // Unsigned, because long lists overflow and only unsigned arithmetic is defined to wrap. {1, 2}
  // goes 17, 392, 9018.
  uint32_t hash = 17;
  for (const int32_t element : obj) hash = hash * 23 + static_cast<uint32_t>(element);
  return static_cast<int32_t>(hash);
}

static const auto kIntArrayComparer = scenix::Register<IntArrayComparer>()
                                          .AnyThread()
                                          .Method<&IntArrayComparer::Equals>()
                                          .Method<&IntArrayComparer::GetHashCode>();
static const auto kEnumFlagAttribute = scenix::Register<EnumFlagAttribute>();

}  // namespace Druv::Common
