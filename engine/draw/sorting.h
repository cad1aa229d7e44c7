#pragma once

#include <string>
#include <string_view>

#include "engine/scene/component.h"

namespace scenix {

// The layers that order what is drawn, whatever its depth. Their ids rise in the order of drawing:
// "Default" (0), "Hud", "HudLayer1", "Jumpout", then other names as they turn up. Main thread.
class SortingLayers {
 public:
  static int IdOf(std::string_view name);
  static std::string NameOf(int id);  // "Default" for an unknown one
};

// A component with a place in that order: by its layer, then by its number.
class Sorted : public Component {
 public:
  std::string GetSortingLayerName() const { return SortingLayers::NameOf(sortingLayer); }
  void SetSortingLayerName(std::string_view name) { sortingLayer = SortingLayers::IdOf(name); }

  int sortingLayer = 0;
  int sortingOrder = 0;
};

// While it is enabled, the renderers on and below its object take its place in the order, and their
// own numbers count among them only.
class SortingGroup final : public Sorted {};

}  // namespace scenix
