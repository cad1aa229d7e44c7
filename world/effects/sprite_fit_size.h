#pragma once

#include <optional>
#include <vector>

#include "engine/draw/sprite_renderer.h"
#include "engine/physics/colliders.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/text/text_mesh.h"

namespace TextMeshUtil {

// On a sliced sprite behind a text: when the text's size changes from what it was at first, the
// sprite and its box collider follow, and the objects at its ends move along.
class SpriteFitSize : public scenix::Component {
 public:
  enum class FitMode { _Horizontal, _Vertical, _Both };

  scenix::Ref<scenix::SpriteRenderer> background;  // that of its object
  scenix::Vector2 padding{0.5f};
  scenix::Ref<scenix::TextMesh> textMesh;
  scenix::Ref<scenix::Renderer> textRenderer;
  FitMode m_fitMode = FitMode::_Horizontal;
  std::vector<scenix::Ref<scenix::SceneObject>> leftAlignmentGos;
  std::vector<scenix::Ref<scenix::SceneObject>> rightAlignmentGos;
  // Stored in templates, and without effect.
  bool horizontalFit = true;
  bool verticalFit = false;
  bool m_runtimeUpdate = false;

  void Awake() override;
  void Update() override;

 private:
  void Fit(const scenix::Vector2& size);

  scenix::Ref<scenix::BoxCollider2D> collider_;
  std::optional<scenix::Vector2> lastSize_;
};

}  // namespace TextMeshUtil
