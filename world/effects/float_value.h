#pragma once

#include <string>

#include "engine/draw/material.h"

namespace CustomMaterialProperty {

// One float of a shader, by its name.
struct FloatValue {
  FloatValue() = default;
  FloatValue(std::string propertyName, float value);

  void SetValue(scenix::PropertyBlock& propertyBlock) const;
  void SetValue(scenix::Ref<scenix::Material> material) const;

  std::string propertyName;
  float value = 0;
};

}  // namespace CustomMaterialProperty
