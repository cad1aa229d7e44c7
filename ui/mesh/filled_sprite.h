#pragma once

#include <cstdint>
#include <vector>

#include "engine/draw/renderer.h"
#include "engine/draw/sprite.h"
#include "engine/object/method_shape.h"

namespace Druv::Render {

enum class FillDirection { Bottom, Right, Top, Left };

// A dial in the world: a sector of a sprite, which grows around its centre from one side. It builds
// the mesh of its object's MeshFilter. A new `sprite` or `fillDirection` shows at the next build.
class FilledSprite : public scenix::Component {
 public:
  // From the lower left corner, clockwise.
  using Corners = std::vector<scenix::Vector3>;

  float GetFillAmount() const;
  void SetFillAmount(float amount);  // cut to [0, 1]
  bool GetFillClockwise() const;
  void SetFillClockwise(bool clockwise);
  scenix::Color GetColor() const;
  void SetColor(const scenix::Color& color);

  void Init();
  void OnPopulateMesh();
  void FillMesh();  // throws Error for more vertices than a mesh takes
  void AddQuad(const std::vector<scenix::Vector3>& positions, const scenix::Pixel& color,
               const std::vector<scenix::Vector3>& uvs);  // throws Error without four of each
  void AddTriangle(int32_t i0, int32_t i1, int32_t i2);
  int32_t currentVertCount() const;
  int32_t currentIndexCount() const;

  void Awake() override;

  scenix::Ref<scenix::Sprite> sprite;
  FillDirection fillDirection = FillDirection::Top;
  float m_FillAmount = 1;
  bool m_FillClockwise = true;
  scenix::Color m_Color;

 private:
  static const bool kSteps;

  void GenerateFilledSprite();
  // Cuts a quarter down to its share, around `corner`. False when nothing is left of it.
  static bool RadialCut(scenix::InOut<Corners> positions, scenix::InOut<Corners> uvs, float share,
                        bool invert, int corner);

  scenix::Ref<scenix::MeshRenderer> m_MeshRenderer;
  scenix::Ref<scenix::MeshFilter> m_MeshFilter;
  std::vector<scenix::Vector3> m_Positions;
  std::vector<scenix::Pixel> m_Colors;
  std::vector<scenix::Vector2> m_Uvs;
  std::vector<int32_t> m_Indicies;
};

}  // namespace Druv::Render
