#pragma once

#include <string>
#include <vector>

#include "engine/scene/component.h"
#include "world/effects/float_value.h"

namespace global {

// Each time it is enabled, gives floats to the own material of its object's renderer. Being
// disabled takes the renderer's property block away.
class MaterialPropertyHelper : public scenix::Component {
 public:
  void SetFloatValue(const std::string& name, float value);  // for the next time

  void OnEnable() override;
  void OnDisable() override;

  std::vector<CustomMaterialProperty::FloatValue> propertySet;
};

}  // namespace global
