/*
 * Registers the rectangle and text components, each with its one field, at static initialization.
 */
#include "engine/ui/elements.h"

#include "engine/object/register.h"

namespace scenix {
namespace {
const auto kRectangle = Register<UIRectangle, Component>().Field<&UIRectangle::size>();
const auto kText = Register<UIText, Component>().Field<&UIText::text>();
}  // namespace
}  // namespace scenix
