#pragma once

#include "engine/ui/graphics/image.h"

namespace Druv::UI {

// Shows a window of its sprite as if the sprite were a ring, like the tape of a compass. It is
// always white.
class CompassImage : public scenix::UIImage {
 public:
  // Both in shares of the sprite's width: the window's middle, and its width.
  float GetOffset() const;
  float GetRange() const;
  void SetOffset(float offset);
  void SetRange(float range);

  void OnPopulateMesh(const scenix::SharedMesh& toFill) override;
  void GenerateFilledSprite(const scenix::SharedMesh& toFill, bool preserveAspect);
  // Throws Error for fewer than four corners.
  void AddQuad(const scenix::SharedMesh& vertexHelper,
               const std::vector<scenix::Vector3>& quadPositions, const scenix::Pixel& color,
               const std::vector<scenix::Vector3>& quadUVs);

  // Writing these doesn't rebuild the mesh.
  float m_Offset = 0;
  float m_Range = 0;

 private:
  static const bool kSteps;

  // Left, bottom, right, top.
  scenix::Vector4 GetDrawingDimensions(bool shouldPreserveAspect) const;
};

}  // namespace Druv::UI
