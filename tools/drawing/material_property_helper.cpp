#include "tools/drawing/material_property_helper.h"

#include <algorithm>

#include "engine/draw/renderer.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace global {

using namespace scenix;
using CustomMaterialProperty::FloatValue;

void MaterialPropertyHelper::SetFloatValue(const std::string& name, float value) {
  const auto known = std::ranges::find(propertySet, name, &FloatValue::propertyName);
  if (known == propertySet.end())
    propertySet.emplace_back(name, value);
  else
    known->value = value;
}

void MaterialPropertyHelper::OnEnable() {
  const auto renderer = GetSceneObject()->GetComponent<Renderer>();
  for (const FloatValue& property : propertySet) property.SetValue(renderer->GetMaterial());
}

void MaterialPropertyHelper::OnDisable() {
  if (const auto renderer = GetSceneObject()->GetComponent<Renderer>())
    renderer->SetPropertyBlock({});
}

namespace {
const auto kMaterialPropertyHelper = Register<MaterialPropertyHelper, Component>()
                                         .Field<&MaterialPropertyHelper::propertySet>()
                                         .Method<&MaterialPropertyHelper::SetFloatValue>();
}  // namespace

}  // namespace global
