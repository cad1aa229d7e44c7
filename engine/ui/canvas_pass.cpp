// What each frame does for the canvases.
#include <algorithm>
#include <vector>

#include "engine/base/guard.h"
#include "engine/draw/drawing.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/mask.h"
#include "engine/ui/layout/layout.h"

namespace scenix {

class CanvasPass {
 public:
  void Run() {
    std::vector<Ref<UICanvas>> roots;
    for (const Ref<UICanvas>& canvas : UICanvas::GetAll()) {
      if (canvas->GetRoot() == canvas) roots.push_back(canvas);
    }
    std::ranges::stable_sort(roots, {}, [](const auto& root) { return root->sortingOrder; });
    for (const Ref<UICanvas>& root : roots) {
      if (root) Guard([&] { root->FitToScreen(); }, root.Get());
    }
    UILayout::RebuildMarked();

    for (const Ref<UICanvas>& canvas : UICanvas::GetAll()) canvas->graphics_.clear();
    for (const Ref<UICanvas>& root : roots) {
      if (root) Collect(*root->GetSceneObject(), nullptr);
    }
    // A text that makes its font's atlas grow puts those before it out of date.
    if (RebuildMeshes()) RebuildMeshes();
  }

  // What the graphics of the canvases that `isWanted` picks look like now, back to front.
  template <class IsWanted>
  static void ListDraws(const IsWanted& isWanted, std::vector<Draw>& draws) {
    std::vector<std::pair<Ref<UIGraphic>, Ref<UICanvas>>> shown;
    for (const Ref<UICanvas>& canvas : UICanvas::GetAll()) {
      if (!isWanted(*canvas)) continue;
      const Ref<UICanvas> sorting = canvas->GetSortingCanvas();
      for (const Ref<UIGraphic>& graphic : canvas->graphics_) {
        if (graphic && graphic->depth_ >= 0) shown.emplace_back(graphic, sorting);
      }
    }
    std::ranges::sort(shown, {}, [](const auto& entry) {
      return std::pair(entry.second->sortingOrder, entry.first->depth_);
    });
    for (const auto& [graphic, sorting] : shown) AddDraw(*graphic, *sorting, draws);
  }

 private:
  static void AddDraw(const UIGraphic& graphic, const UICanvas& sorting, std::vector<Draw>& draws) {
    const Ref<SceneObject> object = graphic.GetSceneObject();
    const Color tint = graphic.tint_ * WithAlpha(kWhite, UICanvasGroup::SumAbove(object).alpha);
    if (tint.a <= 0 || graphic.mesh_->GetVertexCount() == 0) return;
    const auto mask = object->GetComponent<UIMask>();
    if (mask && mask->IsEnabled() && !mask->showMaskGraphic) return;
    const std::optional<Rect> visible = UIMask::GetVisibleArea(graphic);
    if (visible && !visible->Overlaps(UIMask::GetScreenArea(graphic))) return;
    draws.push_back({.mesh = graphic.drawn_,
                     .material = graphic.GetMaterial(),
                     .toWorld = object->GetTransform()->GetLocalToWorld(),
                     .layer = sorting.GetSceneObject()->GetLayer(),
                     .sortingLayer = SortingLayers::IdOf(sorting.sortingLayerName),
                     .sortingOrder = sorting.sortingOrder,
                     .tint = tint,
                     .texture = graphic.GetMainTexture(),
                     .clip = visible,
                     .sortedAt = sorting.GetTransform()->GetPosition()});
  }

  // Runs no code of the game, so the tree stands still.
  void Collect(const SceneObject& object, UICanvas* canvas) {
    if (!object.IsActiveInHierarchy()) return;
    if (UICanvas* own = object.GetComponent<UICanvas>().Get()) {
      if (!own->IsActiveAndEnabled()) return;
      canvas = own;
      canvas->renderOrder_ = canvasCount_++;
    }
    UIGraphic* graphic = object.GetComponent<UIGraphic>().Get();
    if (graphic != nullptr && graphic->IsActiveAndEnabled()) {
      graphic->depth_ = static_cast<int>(graphics_.size());
      graphics_.emplace_back(graphic);
      canvas->graphics_.emplace_back(graphic);
    }
    const Transform& place = *object.GetTransform();
    for (size_t i = 0; i < place.GetChildCount(); ++i) {
      Collect(*place.GetChild(i)->GetSceneObject(), canvas);
    }
  }

  // False when no font can have changed.
  bool RebuildMeshes() {
    bool any = false;
    for (const Ref<UIGraphic>& graphic : graphics_) {
      if (!graphic || !graphic->IsActiveAndEnabled()) continue;
      if (!(isFirstRound_ && graphic->meshDirty_) && !graphic->IsMeshStale()) continue;
      any = true;
      Guard([&] { graphic->RebuildMesh(); }, graphic.Get());
    }
    isFirstRound_ = false;
    return any;
  }

  std::vector<Ref<UIGraphic>> graphics_;
  int canvasCount_ = 0;
  bool isFirstRound_ = true;
};

void UICanvas::UpdateAll() {
  CanvasPass().Run();
}

namespace {

void UpdateAndDrawOverlays() {
  if (UICanvas::GetAll().empty()) return UILayout::RebuildMarked();
  UICanvas::UpdateAll();
  std::vector<Draw> draws;
  CanvasPass::ListDraws([](const UICanvas& canvas) { return canvas.IsOverlay(); }, draws);
  for (Draw& draw : draws) Drawing::SubmitOverlay(std::move(draw));
}

void DrawFor(const Camera& camera, std::vector<Draw>& draws) {
  CanvasPass::ListDraws(
      [&](const UICanvas& canvas) {
        if (canvas.IsOverlay() || !camera.SeesLayer(canvas.GetSceneObject()->GetLayer())) {
          return false;
        }
        return canvas.GetMode() == CanvasMode::World || canvas.GetCamera().Get() == &camera;
      },
      draws);
}

const bool kEntered = [] {
  Drawing::BeforeCameras().Add(&UpdateAndDrawOverlays);
  Drawing::Collecting().Add(&DrawFor);
  return true;
}();

}  // namespace

}  // namespace scenix
