#pragma once

#include <vector>

#include "engine/ui/events/pointer_event.h"
#include "engine/ui/graphics/graphic.h"
#include "engine/ui/text/text_generator.h"

// What texts with links share. They find a part of their text in the mesh by counting: four
// vertices for each visible character (see GetVisibleText).
namespace Druv::UI {

inline constexpr int kVerticesPerCharacter = 4;

// Whether the pointer of a click on `text` is inside one of its boxes.
bool IsClickIn(const std::vector<scenix::Rect>& boxes, const scenix::UIGraphic& text,
               const scenix::PointerEvent& click);

// The glyph of "_", which underlines are made of.
scenix::UIQuad SetUnderscore(scenix::TextGenerator& generator, scenix::TextSettings settings);
// Corners in the order of a glyph's, from the upper left one.
void PlaceQuad(scenix::UIQuad& quad, const scenix::Rect& area);

}  // namespace Druv::UI
