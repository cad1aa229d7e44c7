#pragma once

#include "engine/ui/graphics/graphic.h"

namespace Druv::UI {

// Replaces the colours of a graphic by a blend from its lowest vertex to its highest. New colours
// show when the graphic's mesh is next built.
class Gradient : public scenix::UIMeshEffect {
 public:
  scenix::Pixel GetTopColor() const;
  scenix::Pixel GetBottomColor() const;
  void SetTopColor(const scenix::Pixel& color);
  void SetBottomColor(const scenix::Pixel& color);

  void ModifyMesh(const scenix::SharedMesh& vh) override;

  scenix::Pixel topColor{255, 255, 255, 255};
  scenix::Pixel bottomColor{0, 0, 0, 255};
};

}  // namespace Druv::UI
