/*
 * Keeps the state that a canvas draws from: a colour built into the mesh, a tint beside it, and
 * flags that say when mesh or layout are out of date. Setters only mark; RebuildMesh later clears
 * the mesh, fills it through OnPopulateMesh, runs the enabled effects over it and copies the
 * result into the mesh for drawing. Hit tests and culling instead walk up the hierarchy when
 * asked, so they keep nothing that could go stale.
 */
#include "engine/ui/graphics/graphic.h"

#include "engine/draw/camera.h"
#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/mask.h"
#include "engine/ui/layout/layout.h"

namespace scenix {

void UIGraphic::SetColor(const Color& color) {
  SetShown(color_, color);
}

void UIGraphic::SetAlpha(float alpha) {
  SetColor(WithAlpha(color_, alpha));
}

// The target is kept apart from the tint so that a fade can be finished early: OnDisable jumps to
// it, and CrossFadeAlpha builds on it. When no time is given, the tint is there already or no
// routine can run, the tint is set at once.
void UIGraphic::CrossFadeColor(const Color& tint, float seconds) {
  fade_.Stop();
  tintTarget_ = tint;
  // While a tree is switched off, its objects are inactive before their components hear of it.
  const bool canFade = IsActiveAndEnabled() && GetSceneObject()->IsActiveInHierarchy();
  if (seconds > 0 && tint != tint_ && canFade)
    fade_ = StartRoutine(Fade(tint, seconds));
  else
    tint_ = tint;
}

// Starts from the target and not from the current tint, so a colour fade that is under way still
// ends at its colour, though now in the new time.
void UIGraphic::CrossFadeAlpha(float alpha, float seconds) {
  CrossFadeColor(WithAlpha(tintTarget_, alpha), seconds);
}

Routine UIGraphic::Fade(Color to, float seconds) {
  const Color from = tint_;
  // With 0.5 seconds and frames of 0.2, the shares are 0, 0.4 and 0.8; the line after the loop
  // then sets the exact end, which the steps would miss.
  for (float passed = 0; passed < seconds; passed += Time::UnscaledDelta()) {
    tint_ = Lerp(from, to, passed / seconds);
    co_await NextFrame();
  }
  tint_ = to;
}

Ref<UICanvas> UIGraphic::GetCanvas() const {
  return UICanvas::Above(this);
}

bool UIGraphic::IsCulled() const {
  const std::optional<Rect> visible = UIMask::GetVisibleArea(*this);
  // Without a mask above there is no visible area, and the graphic is never culled.
  return visible && !visible->Overlaps(UIMask::GetScreenArea(*this));
}

bool UIGraphic::AcceptsHit(const Vector2& screenPoint, const Ref<Camera>& camera) const {
  bool accepted = UICanvasGroup::SumAbove(GetSceneObject()).blocksRaycasts;
  for (auto object = GetSceneObject(); accepted && object; object = object->GetParent()) {
    ForEachEnabled<RaycastFilter>(*object, [&](RaycastFilter& filter) {
      accepted = accepted && filter.IsRaycastLocationValid(screenPoint, camera);
    });
    // Checked after the filters of the same object, so those on the canvas itself still have their
    // say, but none above it.
    const auto canvas = object->GetComponent<UICanvas>();
    if (canvas && canvas->overrideSorting) break;
  }
  return accepted;
}

void UIGraphic::SetLayoutDirty() {
  if (IsActiveAndEnabled()) UILayout::Mark(GetRectangle());
}

void UIGraphic::SetAllDirty() {
  SetLayoutDirty();
  SetVerticesDirty();
}

void UIGraphic::RebuildMesh() {
  // Cleared before the build, so that a change made by OnPopulateMesh or an effect marks the mesh
  // again and isn't lost.
  meshDirty_ = false;
  mesh_->Clear();
  OnPopulateMesh(mesh_);
  ForEachEnabled<UIMeshEffect>(*GetSceneObject(),
                               [&](UIMeshEffect& effect) { effect.ModifyMesh(mesh_); });
  // The steps above can run code that destroys this graphic. Going on would create a drawn mesh
  // after OnEnd has already destroyed the old one, and nothing would free it.
  if (!IsAlive()) return;
  if (!drawn_) drawn_ = Create<Mesh>();
  mesh_->CopyTo(*drawn_);
}

void UIGraphic::OnPopulateMesh(const SharedMesh& mesh) {
  mesh->AddRect(GetRectangle()->GetRect(), ToPixel(color_), {0, 0, 1, 1});
}

void UIGraphic::OnEnable() {
  SetAllDirty();
}

void UIGraphic::OnDisable() {
  depth_ = -1;
  // With no time to fade, this stops the routine and puts the tint at its target, so the graphic
  // doesn't come back half faded.
  CrossFadeColor(tintTarget_, 0);
  // Marked directly, as SetLayoutDirty ignores a graphic that isn't active and enabled, and the
  // layout has to close the gap it leaves.
  UILayout::Mark(UIRectangle::Of(this));
}

void UIGraphic::OnRectangleChanged() {
  SetAllDirty();
}

void UIGraphic::OnEnd() {
  UIElement::OnEnd();
  // The drawn mesh belongs to this graphic alone, which created it in RebuildMesh.
  DestroyImmediate(drawn_);
}

void UIMeshEffect::SetGraphicDirty() {
  const auto graphic = GetSceneObject()->GetComponent<UIGraphic>();
  // A disabled graphic needs no mark from its effects, as its OnEnable marks everything dirty.
  if (graphic && graphic->IsActiveAndEnabled()) graphic->SetVerticesDirty();
}

namespace {
const auto kGraphic = Register<UIGraphic, UIElement>()
                          .Property<&UIGraphic::GetColor, &UIGraphic::SetColor>("color")
                          .Stored()
                          .Property<&UIGraphic::GetMaterial, &UIGraphic::SetMaterial>("material")
                          .Stored()
                          .Property<&UIGraphic::GetMainTexture>("mainTexture")
                          .Property<&UIGraphic::GetTint>("tint")
                          .Property<&UIGraphic::GetCanvas>("canvas")
                          .Property<&UIGraphic::GetDepth>("depth")
                          .Field<&UIGraphic::raycastTarget>()
                          .Field<&UIGraphic::raycastPadding>()
                          .Method<&UIGraphic::SetAlpha>()
                          .Method<&UIGraphic::CrossFadeColor>()
                          .Method<&UIGraphic::CrossFadeAlpha>()
                          .Method<&UIGraphic::SetVerticesDirty>()
                          .Method<&UIGraphic::SetLayoutDirty>()
                          .Method<&UIGraphic::SetAllDirty>()
                          .Step<&UIGraphic::OnPopulateMesh>();
const auto kEffect = Register<UIMeshEffect, UIElement>().Step<&UIMeshEffect::ModifyMesh>();
const auto kRaycastFilter = Extend<RaycastFilter>().Step<&RaycastFilter::IsRaycastLocationValid>();
}  // namespace

}  // namespace scenix
