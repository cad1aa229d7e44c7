#include "engine/object/register.h"
#include "engine/scene/component.h"

// Classes without behaviour, which stored scenes and scripts name.

namespace global {
class AABB : public scenix::Component {};
struct ReadOnlyAttribute {};
}  // namespace global

namespace com::mavrel {
class BaseComponent : public scenix::Component {};
}  // namespace com::mavrel

namespace {
const auto kBox = scenix::Register<global::AABB, scenix::Component>();
const auto kReadOnly = scenix::Register<global::ReadOnlyAttribute>();
const auto kBase = scenix::Register<com::mavrel::BaseComponent, scenix::Component>();
}  // namespace
