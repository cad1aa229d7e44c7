/*
 * Publishes the fog settings as global shader values, which belong to no single material.
 * AllFields is the one list of fields behind both the pushing and the registering, so a setting
 * missing from it is neither sent nor registered. While a component is enabled, its Push runs
 * after each camera's drawing; EnableFog sends the switch by itself without waiting for that. The
 * globals are shared, so of several enabled components the last to push wins.
 */
#include "minigames/effects/height_fog.h"

#include <vector>

#include "engine/draw/shader.h"
#include "engine/object/register.h"

namespace MiniGame::Fog {

using namespace scenix;

// Scripts find the names of the values here.
struct FogShaderParams {};

namespace {

void SetGlobal(ShaderProperty property, float value) {
  Shader::Globals().SetFloat(property, value);
}
void SetGlobal(ShaderProperty property, const Color& value) {
  Shader::Globals().SetColor(property, value);
}
void SetGlobal(ShaderProperty property, const Vector2& value) {
  Shader::Globals().SetVector(property, {value, 0, 0});
}
// The comparison is a bool and goes on to the float overload: Additive is sent as 1, Multiple as
// 0.
void SetGlobal(ShaderProperty property, FogMode value) {
  SetGlobal(property, value == FogMode::Additive);
}

template <auto Field>
constexpr std::string_view kNameOf = NameOf<Field>();

// Each field gets its own instance of this function, so its static property is built from the name
// once, at the first push. The field's type picks the SetGlobal overload; a field of a new type
// needs one that fits.
template <auto Field>
void PushField(const FogData& data) {
  static const ShaderProperty kProperty(kNameOf<Field>);
  SetGlobal(kProperty, data.*Field);
}

template <auto... Fields>
struct FieldList {
  static void Push(const FogData& data) { (PushField<Fields>(data), ...); }
  // Both types are registered before they are extended field by field. The result is there only so
  // that a constant can be initialized by the call.
  static bool RegisterAll() {
    Register<FogData>();
    Register<FogShaderParams>();
    (Extend<FogData>().Field<Fields>(), ...);
    (Extend<FogShaderParams>().Constant<&kNameOf<Fields>>(kNameOf<Fields>), ...);
    return true;
  }
};

using AllFields =
    FieldList<&FogData::_FogEnabled, &FogData::_FogIntensity, &FogData::_FogStartColor,
              &FogData::_FogEndColor, &FogData::_HeightFogIntensity, &FogData::_HeightFogStart,
              &FogData::_HeightFogEnd, &FogData::_HeightFogFalloff, &FogData::_DistanceFogIntensity,
              &FogData::_DistanceFogStart, &FogData::_DistanceFogEnd, &FogData::_DistanceFogFalloff,
              &FogData::_DirectionalIntensity, &FogData::_DirectionalColor,
              &FogData::_DirectionalFalloff, &FogData::_NoiseIntensity, &FogData::_NoiseMin,
              &FogData::_NoiseMax, &FogData::_NoiseScale, &FogData::_NoiseSpeed,
              &FogData::_NoiseDistanceEnd, &FogData::_FogMode>;

}  // namespace

void EngineHeightFog::EnableFog(bool enable) {
  m_fogData->_FogEnabled = enable;
  PushField<&FogData::_FogEnabled>(*m_fogData);
}

// With the fog off, the other globals keep the values they were last given.
void EngineHeightFog::Push(Ref<Camera>) const {
  if (m_fogData->_FogEnabled)
    AllFields::Push(*m_fogData);
  else
    PushField<&FogData::_FogEnabled>(*m_fogData);
}

void EngineHeightFog::Awake() {
  Instance = this;
}

void EngineHeightFog::OnEnable() {
  Camera::AfterRender().Add(Bind<&EngineHeightFog::Push>(Ref<EngineHeightFog>(this)));
}

// The binding is built again from the same method and object as in OnEnable; the two must stay
// alike for Remove to find it.
void EngineHeightFog::OnDisable() {
  Camera::AfterRender().Remove(Bind<&EngineHeightFog::Push>(Ref<EngineHeightFog>(this)));
}

namespace {

// Constants of a file are initialized from top to bottom, so FogMode is registered before the
// _FogMode field that uses it.
const bool kModes = RegisterEnum<FogMode, FogMode::Multiple, FogMode::Additive>();
const bool kData = AllFields::RegisterAll();
const auto kFog = Register<EngineHeightFog, Component>()
                      .Field<&EngineHeightFog::Instance>()
                      .Field<&EngineHeightFog::m_fogData>()
                      .Stored()
                      .Method<&EngineHeightFog::EnableFog>();

}  // namespace

}  // namespace MiniGame::Fog
