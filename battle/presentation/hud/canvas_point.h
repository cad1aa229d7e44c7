#pragma once

#include <optional>

#include "engine/ui/rectangle.h"

namespace Druv::Battle {

// Where `camera` sees a point of the world in the rectangle on the object of `area`. None when
// either is missing, or the camera doesn't look at the rectangle's plane.
std::optional<scenix::Vector2> WorldToCanvas(const scenix::Vector3& point,
                                             scenix::Ref<scenix::Component> area,
                                             scenix::Ref<scenix::Camera> camera);

// Moves `element` there within its parent, and `offset` further; else it stays.
void PinToWorld(scenix::Ref<scenix::UIRectangle> element, const scenix::Vector3& point,
                scenix::Ref<scenix::Camera> camera, const scenix::Vector2& offset = {0, 0});

}  // namespace Druv::Battle
