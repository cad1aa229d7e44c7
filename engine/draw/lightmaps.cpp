/*
 * Makes one table on first use, never deletes it, and empties it when the scenes end.
 */
#include "engine/draw/lightmaps.h"

#include "engine/scene/scenes.h"

namespace scenix {

Lightmaps& Lightmaps::OfScene() {
  static Lightmaps& lightmaps = (Scenes::ScenesEnded().Add([] { OfScene() = {}; }), *new Lightmaps);
  return lightmaps;
}

}  // namespace scenix
