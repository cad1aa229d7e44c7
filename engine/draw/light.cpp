/*
 * Puts lights and the enums they use into the register during static initialisation, through
 * constants whose initialisers do the work.
 */
#include "engine/draw/light.h"

#include "engine/object/register.h"

namespace scenix {
namespace {

// The values are listed by hand, so one added to the enum has to be added here too.
const bool kShadows =
    RegisterEnum<LightShadows, LightShadows::None, LightShadows::Hard, LightShadows::Soft>();
const bool kResolutions =
    RegisterEnum<ShadowResolution, ShadowResolution::OfDevice, ShadowResolution::Low,
                 ShadowResolution::Medium, ShadowResolution::High, ShadowResolution::VeryHigh>();
const bool kBakeTypes = RegisterEnum<LightBakeType, LightBakeType::Mixed, LightBakeType::Baked,
                                     LightBakeType::Realtime>();
const bool kMixed = RegisterEnum<MixedLighting, MixedLighting::IndirectOnly,
                                 MixedLighting::Subtractive, MixedLighting::ShadowMask>();
// The baking output is not registered, so the register knows nothing of it.
const auto kLight = Register<Light, Component>()
                        .Field<&Light::color>()
                        .Field<&Light::intensity>()
                        .Field<&Light::shadows>()
                        .Field<&Light::shadowResolution>();

}  // namespace
}  // namespace scenix
