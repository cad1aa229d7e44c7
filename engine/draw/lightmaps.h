#pragma once

#include <vector>

#include "engine/draw/texture.h"

namespace scenix {

struct Lightmap {
  Ref<Texture> color;
  Ref<Texture> direction = {};
  Ref<Texture> shadowMask = {};
};

// The baked light of the loaded scenes, which a renderer's `lightmapIndex` points into. It is kept
// as data, for pictures are drawn unlit. Main thread.
struct Lightmaps {
  static Lightmaps& OfScene();  // empty again when the scenes end

  std::vector<Lightmap> table;
  bool directional = false;
};

}  // namespace scenix
