/*
 * Keeps a sliced background sprite in step with the size of a text. Update measures the text in
 * the sprite's local units every frame, and Fit runs only when that differs from the last size.
 * The first measurement is just a baseline, so the authored layout stays until the text changes.
 */
#include "world/effects/sprite_fit_size.h"

#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace TextMeshUtil {

using scenix::Vector2;

namespace {

// Adds to the current position, so an object listed twice moves twice as far.
void MoveAll(const std::vector<scenix::Ref<scenix::SceneObject>>& objects, const Vector2& way) {
  for (const auto& object : objects) {
    if (!object) continue;
    scenix::Transform& transform = *object->GetTransform();
    transform.SetLocalPosition(transform.GetLocalPosition() + scenix::Vector3(way, 0));
  }
}

}  // namespace

void SpriteFitSize::Awake() {
  background = GetSceneObject()->GetComponent<scenix::SpriteRenderer>();
  collider_ = GetSceneObject()->GetComponent<scenix::BoxCollider2D>();
  Update();
}

void SpriteFitSize::Update() {
  if (!background || !textMesh || !textRenderer) return;
  if (background->drawMode != scenix::SpriteDrawMode::Sliced) return;
  const scenix::Vector3 scale = GetTransform()->GetLossyScale();
  // A zero in any axis would make the division below meaningless.
  if (scale.x == 0 || scale.y == 0 || scale.z == 0) return;
  // World bounds become local by the scale: a text 3 units wide under a scale of 2, with padding
  // 0.5, gives 3 / 2 + 0.5 = 2.
  const Vector2 size = Vector2(textRenderer->GetBounds().Size() / scale) + padding;
  if (!lastSize_) lastSize_ = size;
  // Compares with the last fitted size, not the last frame's, so slow growth still adds up to a
  // fit.
  if (!scenix::NearlyEqual(size, *lastSize_)) Fit(size);
}

void SpriteFitSize::Fit(const Vector2& size) {
  if (m_fitMode != FitMode::_Vertical) background->size.x = size.x;
  if (m_fitMode != FitMode::_Horizontal) background->size.y = size.y;
  if (collider_) {
    // Takes the sprite's size rather than the measured one, because an axis outside the fit mode
    // keeps its old extent.
    collider_->size = background->size;
    collider_->offset = Vector2(0);
  }
  // Each end moves by half the change: growing from 2 to 3 wide shifts the left objects by -0.5
  // and the right ones by 0.5 in x. The last size may be replaced only after both moves.
  MoveAll(leftAlignmentGos, (*lastSize_ - size) / 2.f);
  MoveAll(rightAlignmentGos, (size - *lastSize_) / 2.f);
  lastSize_ = size;
}

namespace {

using Mode = SpriteFitSize::FitMode;
const auto kModes = scenix::RegisterEnum<Mode, Mode::_Horizontal, Mode::_Vertical, Mode::_Both>();

const auto kFit = scenix::Register<SpriteFitSize, scenix::Component>()
                      .Field<&SpriteFitSize::background>()
                      .Field<&SpriteFitSize::padding>()
                      .Field<&SpriteFitSize::textMesh>()
                      .Field<&SpriteFitSize::textRenderer>()
                      .Field<&SpriteFitSize::m_fitMode>()
                      .Field<&SpriteFitSize::leftAlignmentGos>()
                      .Field<&SpriteFitSize::rightAlignmentGos>()
                      .Field<&SpriteFitSize::horizontalFit>()
                      .Field<&SpriteFitSize::verticalFit>()
                      .Field<&SpriteFitSize::m_runtimeUpdate>();

}  // namespace

}  // namespace TextMeshUtil
