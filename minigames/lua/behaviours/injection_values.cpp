// The injected values of GameLuaBehaviour that are no engine objects.
#include "minigames/lua/behaviours/injection_classes.h"

namespace global::injection {
namespace {

const bool kValueKinds[] = {
    RegisterKind<Injected<scenix::Curve>>(
        {.slot = "InjectionAnimationCurve", .list = "AnimationCurveObj"}),
    RegisterKind<Injected<int64_t>>({.slot = "Injectionlong", .list = "longObj"}),
    RegisterKind<Injected<std::string>>({.slot = "Injectionstring", .list = "stringObj"}),
    RegisterKind<Injected<double>>({.slot = "Injectiondouble", .list = "doubleObj"})};

}  // namespace
}  // namespace global::injection
