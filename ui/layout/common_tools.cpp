/*
 * Holds three independent layout helpers: an endless row of sprites, a rectangle sized to the gap
 * between two others, and a mask stretched along with a rectangle. The row moves in every
 * LateUpdate. The other two work once in Start from the sizes found then, and don't follow later
 * changes by themselves.
 */
#include "ui/layout/common_tools.h"

#include <algorithm>
#include <limits>

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace CommonTools {

using namespace scenix;

void SpriteLooper::Start() {
  // Renderers without a sprite have no width and stay out of the row. Widths include the piece's
  // own scale only, as positions are compared in local space, and are measured just once.
  for (const auto& renderer : GetSceneObject()->GetComponentsInChildren<SpriteRenderer>()) {
    if (!renderer->sprite) continue;
    if (pieces_.empty()) pixelsPerUnit = renderer->sprite->pixelsPerUnit;
    const Ref<Transform> place = renderer->GetTransform();
    pieces_.push_back({place, renderer->sprite->GetBounds().Size().x * place->GetLocalScale().x});
  }
}

void SpriteLooper::LateUpdate() {
  // Pieces destroyed since the last frame go first, because the loops below use the transforms
  // unchecked.
  std::erase_if(pieces_, [](const Piece& piece) { return !piece.place; });
  // All pieces move before any is sent to the right. Otherwise the right edge could be taken from
  // a piece that hasn't moved yet, leaving a gap.
  for (const Piece& piece : pieces_) {
    piece.place->SetLocalPosition(piece.place->GetLocalPosition() -
                                  Vector3(speed * Time::Delta(), 0, 0));
  }
  for (const Piece& piece : pieces_) {
    Vector3 position = piece.place->GetLocalPosition();
    // A piece stays until its right edge is more than its own width left of local 0: with width
    // 10, a centre at -15 stays and -15.1 goes.
    if (position.x + piece.width / 2 >= -piece.width) continue;
    // The edge is searched anew for each piece, so two that leave in one frame line up behind each
    // other. The overlap hides the seam: with the edge at 20, width 10 and 1 pixel at 100 per
    // unit, the centre goes to 24.99.
    position.x = GetFarRightPositionLocal() + piece.width / 2 - overlapPixels / pixelsPerUnit;
    piece.place->SetLocalPosition(position);
  }
}

float SpriteLooper::GetFarRightPositionLocal() const {
  // Starts below any real edge, as edges can be negative; this value is returned when there are no
  // pieces.
  float edge = std::numeric_limits<float>::lowest();
  for (const Piece& piece : pieces_) {
    if (piece.place) edge = std::max(edge, piece.place->GetLocalPosition().x + piece.width / 2);
  }
  return edge;
}

void UIRectTransformAdapt::Start() {
  _rectTransform = UIRectangle::Of(this);
  _canvas = UICanvas::Above(this);
  // The Adapt methods check nothing themselves and rely on the rectangle and canvas set here.
  if (point1 && point2 && _canvas && _rectTransform)
    type == AdaptType::X ? AdaptSizeX() : AdaptSizeY();
}

void UIRectTransformAdapt::AdaptSizeX() {
  // From the right edge of the first to the left edge of the second: edges at -100 and 150 give
  // 250. The absolute value keeps the size positive when the two are swapped.
  const float gap = std::abs(GetCanvasArea(point1).Max().x - GetCanvasArea(point2).x);
  _rectTransform->SetSizeDelta({gap, _rectTransform->GetSizeDelta().y});
}

void UIRectTransformAdapt::AdaptSizeY() {
  // From the lower edge of the first, the upper one, to the top of the second.
  const float gap = std::abs(GetCanvasArea(point1).y - GetCanvasArea(point2).Max().y);
  _rectTransform->SetSizeDelta({_rectTransform->GetSizeDelta().x, gap});
}

Vector2 UIRectTransformAdapt::GetCanvasPosition(const Ref<UIRectangle>& point) const {
  const Ref<Camera> camera = _canvas->GetEventCamera();
  // The way through the screen brings points with different parents into the canvas's one space,
  // so that they can be compared.
  const Vector2 seen = UIRectangle::WorldToScreen(point->GetTransform()->GetPosition(), camera);
  return _canvas->GetRectangle()->ScreenToLocal(seen, camera).value_or(Vector2(0));
}

Rect UIRectTransformAdapt::GetCanvasArea(const Ref<UIRectangle>& point) const {
  const Vector2 origin = GetCanvasPosition(point);
  // The rectangle's local edges are added as they are; a scale or rotation of the point has no
  // effect on them.
  return Rect::Between(origin + point->GetRect().Min(), origin + point->GetRect().Max());
}

std::string UIRectTransformAdapt::GetPoint1LabelText() const {
  // Matches the edges the Adapt methods use: upper and lower for Y, left and right for X.
  return type == AdaptType::Y ? "上" : "左";
}

std::string UIRectTransformAdapt::GetPoint2LabelText() const {
  return type == AdaptType::Y ? "下" : "右";
}

void UISpriteMaskAdapt::Start() {
  // An unset default size is zero and would be divided by below, so the mask is left as it is.
  if (defaultSize.x == 0 || defaultSize.y == 0 || !rect) return;
  // A rectangle of 1200 by 600 made for 800 by 600 gives (1.5, 1); the 1 for z leaves the depth
  // alone.
  const Vector3 rate(rect->GetSize() / defaultSize, 1);
  Log::Info("rateX:{0}, rateY:{1}", rate.x, rate.y);
  Transform& place = *GetTransform();
  place.SetLocalScale(place.GetLocalScale() * rate);
  // The offset grows by the same rate, so the mask keeps its relative place. Both values are
  // multiplied in place, so a second run would stretch them again.
  place.SetLocalPosition(place.GetLocalPosition() * rate);
}

namespace {
using Type = UIRectTransformAdapt::AdaptType;
const bool kTypes = RegisterEnum<Type, Type::X, Type::Y>();
const auto kSpriteLooper = Register<SpriteLooper, Component>()
                               .Field<&SpriteLooper::speed>()
                               .Field<&SpriteLooper::overlapPixels>()
                               .Field<&SpriteLooper::pixelsPerUnit>()
                               .Method<&SpriteLooper::GetFarRightPositionLocal>();
const auto kUIRectTransformAdapt = Register<UIRectTransformAdapt, Component>()
                                       .Field<&UIRectTransformAdapt::type>()
                                       .Field<&UIRectTransformAdapt::point1>()
                                       .Field<&UIRectTransformAdapt::point2>()
                                       .Method<&UIRectTransformAdapt::AdaptSizeX>()
                                       .Method<&UIRectTransformAdapt::AdaptSizeY>()
                                       .Method<&UIRectTransformAdapt::GetCanvasPosition>()
                                       .Method<&UIRectTransformAdapt::GetPoint1LabelText>()
                                       .Method<&UIRectTransformAdapt::GetPoint2LabelText>();
const auto kUISpriteMaskAdapt = Register<UISpriteMaskAdapt, Component>()
                                    .Field<&UISpriteMaskAdapt::defaultSize>()
                                    .Field<&UISpriteMaskAdapt::rect>();
}  // namespace

}  // namespace CommonTools
