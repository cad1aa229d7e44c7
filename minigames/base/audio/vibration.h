#pragma once

#include <cstdint>
#include <string_view>

#include "engine/object/register.h"

namespace zerk::MiniGameBase {

// The phone's motor, for mini-games.
class MiniVibration {
 public:
  enum class PresetType : int32_t {
    Selection,
    Success,
    Warning,
    Failure,
    LightImpact,
    MediumImpact,
    HeavyImpact,
    RigidImpact,
    SoftImpact,
    None = -1
  };

  static void PlayEmphasis(float amplitude, float frequency);
  static void PlayConstant(float duration, float amplitude, float frequency);
  static void PlayPreset(PresetType presetType);

  // Scripts know the presets under several names, each of which stands for a type of its own.
  template <class Name>
  static bool RegisterPresets(std::string_view fullName = scenix::detail::Spelled<Name>()) {
    using enum PresetType;
    auto registration = scenix::Register<Name>(fullName);
    [&]<PresetType... Presets> {
      (std::move(registration).template Constant<Presets>(), ...);
    }
    .template operator()<Selection, Success, Warning, Failure, LightImpact, MediumImpact,
                         HeavyImpact, RigidImpact, SoftImpact, None>();
    return true;
  }
};

}  // namespace zerk::MiniGameBase
