/*
 * Holds a named number and writes it into a property block or a material. Both ways end in the
 * same SetFloat, so they cannot drift apart.
 */
#include "world/effects/float_value.h"

#include <utility>

#include "engine/object/register.h"

namespace CustomMaterialProperty {

FloatValue::FloatValue(std::string propertyName, float value)
    : propertyName(std::move(propertyName)), value(value) {}

void FloatValue::SetValue(scenix::PropertyBlock& propertyBlock) const {
  propertyBlock.SetFloat(propertyName, value);
}

void FloatValue::SetValue(scenix::Ref<scenix::Material> material) const {
  // The material is passed on as a property block, which selects the other overload. It must not
  // be null, as it is dereferenced unchecked.
  SetValue(*material);
}

namespace {
const auto kValue = scenix::Register<FloatValue>()
                        .Constructor<std::string, float>()
                        .Field<&FloatValue::propertyName>()
                        .Field<&FloatValue::value>()
                        .Method<scenix::Overload<void(scenix::Ref<scenix::Material>) const>(
                            &FloatValue::SetValue)>();
}

}  // namespace CustomMaterialProperty
