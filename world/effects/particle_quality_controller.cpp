/*
 * Cuts the cost of an effect's particles to suit a device level that the whole process shares. The
 * level is stored once; a controller reads it as it awakes and applies one of its two settings, or
 * neither at the top level. Applying them switches nodes off and changes the particle systems
 * under the controller's object in place, so the level has to be set before the effects awake.
 */
#include "world/effects/particle_quality_controller.h"

#include <algorithm>
#include <optional>

#include "engine/base/walk.h"
#include "engine/object/register.h"

namespace Engine::Effect {

using scenix::MinMaxCurve;

namespace {

constexpr int kLow = 1;
constexpr int kMiddle = 2;
constexpr int kHigh = 3;

// Stays empty until a level is given, which is how SetDeviceLevel recognizes the first call.
std::optional<int> deviceLevel;

}  // namespace

// The level is clamped before it is stored: 0 becomes 1, and 7 becomes 3. A controller that awoke
// before the first call has already read 3 and is not thinned out afterwards.
void ParticleQualityController::SetDeviceLevel(int level) {
  if (!deviceLevel) deviceLevel = std::clamp(level, kLow, kHigh);
}

int ParticleQualityController::GetDeviceLevel() {
  return deviceLevel.value_or(kHigh);
}

void ParticleQualityController::Awake() {
  const int level = GetDeviceLevel();
  if (level != kHigh) ApplyQualitySettings(level == kMiddle ? m_MidSettings : m_LowSettings);
}

// Rates are multiplied where they stand, so calls compound: a multiplier of 0.5 applied twice
// leaves a quarter of the rate.
void ParticleQualityController::ApplyQualitySettings(
    const std::optional<QualitySettings>& settings) {
  if (!settings) return;
  for (const auto& node : scenix::Walk(settings->nodesToHide)) {
    if (node) node->SetActive(false);
  }
  const float multiplier = settings->emissionRateMultiplier1;
  for (const auto& system : GetSceneObject()->GetComponentsInChildren<scenix::ParticleSystem>()) {
    if (settings->disableNoise) system->noiseEnabled = false;
    // Skips the rates alone. Noise is handled before this, so settings with a multiplier of 1 can
    // still turn it off.
    if (multiplier >= 1) continue;
    system->rateOverTime = MultiplyMinMaxCurve(system->rateOverTime, multiplier);
    system->rateOverDistance = MultiplyMinMaxCurve(system->rateOverDistance, multiplier);
  }
}

// Changes and returns its own copy of the curve. With 0.5, two constants of 4 and 10 become 2 and
// 5: the first case scales the minimum and falls through for the other. Curve modes keep their
// keys and scale the common multiplier instead.
MinMaxCurve ParticleQualityController::MultiplyMinMaxCurve(MinMaxCurve curve, float multiplier) {
  switch (curve.mode) {
    case MinMaxCurve::Mode::TwoConstants:
      curve.constantMin *= multiplier;
      [[fallthrough]];
    case MinMaxCurve::Mode::Constant:
      curve.constant *= multiplier;
      break;
    case MinMaxCurve::Mode::Curve:
    case MinMaxCurve::Mode::TwoCurves:
      curve.curveMultiplier *= multiplier;
      break;
  }
  return curve;
}

namespace {

using Quality = ParticleQualityController;

const auto kSettings = scenix::Register<Quality::QualitySettings>()
                           .Field<&Quality::QualitySettings::nodesToHide>()
                           .Field<&Quality::QualitySettings::disableNoise>()
                           .Field<&Quality::QualitySettings::emissionRateMultiplier1>();

const auto kController = scenix::Register<Quality, scenix::Component>()
                             .Field<&Quality::m_MidSettings>()
                             .Field<&Quality::m_LowSettings>()
                             .Method<&Quality::SetDeviceLevel>()
                             .Method<&Quality::GetDeviceLevel>()
                             .Method<&Quality::ApplyQualitySettings>()
                             .Method<&Quality::MultiplyMinMaxCurve>();

}  // namespace

}  // namespace Engine::Effect
