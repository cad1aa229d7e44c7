// What each frame does for the canvases.
#include <algorithm>
#include <optional>
#include <vector>

#include "engine/base/guard.h"
#include "engine/draw/drawing.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/math/vectors.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/mask.h"
#include "engine/ui/layout/layout.h"

namespace scenix {

// Run flattens the canvas trees into shown_, and ListDraws turns that list into draws, once for
// the overlays and again for each camera. Matrices, alpha and clips are fixed by Run, while
// material, texture and tint are read from the graphic when it is listed.
class CanvasPass {
 public:
  void Run() {
    std::vector<Ref<UICanvas>> roots;
    for (const Ref<UICanvas>& canvas : UICanvas::GetAll()) {
      // A canvas below a disabled one isn't its own root, so it is left out here with all its
      // graphics.
      if (canvas->GetRoot() == canvas) roots.push_back(canvas);
    }
    std::ranges::stable_sort(roots, {}, [](const auto& root) { return root->sortingOrder; });
    for (const Ref<UICanvas>& root : roots) {
      if (root) Guard([&] { root->FitToScreen(); }, root.Get());
    }
    // Layouts need the fitted sizes of the roots, and must be done before Collect stores the
    // matrices.
    UILayout::RebuildMarked();

    Collect(roots);
    if (RebuildMeshes(
            [](const UIGraphic& graphic) { return graphic.meshDirty_ || graphic.IsMeshStale(); })) {
      // A text that has made its font's atlas grow has put those before it out of date, and any
      // graphic may have moved its children.
      RebuildMeshes([](const UIGraphic& graphic) { return graphic.IsMeshStale(); });
      Collect(roots);
    }
    // Roots come sorted, but a nested canvas with its own sorting can break in. Orders 0, 5, 0
    // become 0, 0, 5, and the two zeros stay in the order of the hierarchy.
    if (!std::ranges::is_sorted(shown_, {}, &Shown::order)) {
      std::ranges::stable_sort(shown_, {}, &Shown::order);
    }
  }

  // Calls `take` with a draw for each graphic of the canvases that `isWanted` picks, back to front,
  // as the last Run left them.
  template <class IsWanted, class Take>
  void ListDraws(const IsWanted& isWanted, const Take& take) const {
    Ref<UICanvas> sorting;
    std::optional<Draw> common;  // to the graphics of that canvas; none when it isn't wanted
    for (const Shown& shown : shown_) {
      const UIGraphic* graphic = shown.graphic.Get();
      if (shown.alpha <= 0 || graphic == nullptr || graphic->depth_ < 0) continue;
      // The exchange stores the new canvas and compares the old one, so neighbours with the same
      // sorting canvas share one `common` and `isWanted` is asked once for the whole run of them.
      if (std::exchange(sorting, shown.sorting) != shown.sorting) {
        common = sorting && isWanted(*sorting) ? std::optional(DrawOf(*sorting)) : std::nullopt;
      }
      if (!common || graphic->mesh_->GetVertexCount() == 0) continue;
      Draw draw = *common;
      draw.mesh = graphic->drawn_;
      draw.material = graphic->GetMaterial();
      draw.texture = graphic->GetMainTexture();
      draw.tint = graphic->tint_ * WithAlpha(kWhite, shown.alpha);
      draw.toWorld = shown.toWorld;
      draw.clip = shown.clip;
      const std::vector<UIGraphic::Stamp> stamps = graphic->GetStamps();
      if (stamps.empty()) {
        take(std::move(draw));
        continue;
      }
      // The graphic goes first and its stamps over it. They copy its matrix, clip and sorting but
      // drop its material.
      take(draw);
      for (const UIGraphic::Stamp& stamp : stamps) {
        if (!stamp.sprite) continue;
        Draw over = draw;
        over.material = nullptr;
        over.tint = draw.tint * stamp.color;
        ShowSprite(over, *stamp.sprite, stamp.place.Center(), stamp.place.Size());
        take(std::move(over));
      }
    }
  }

 private:
  // What an object takes over from those above it.
  struct Inherited {
    UICanvas* canvas = nullptr;
    UICanvas* sorting = nullptr;
    Matrix4 toWorld{1};
    float alpha = 1;
    std::optional<Rect> clip = {};
  };
  struct Shown {
    Ref<UIGraphic> graphic;
    Ref<UICanvas> sorting;
    int order;
    float alpha;
    Matrix4 toWorld;
    std::optional<Rect> clip;
  };

  static Draw DrawOf(const UICanvas& sorting) {
    return {.layer = sorting.GetSceneObject()->GetLayer(),
            .sortingLayer = SortingLayers::IdOf(sorting.sortingLayerName),
            .sortingOrder = sorting.sortingOrder,
            .sortedAt = sorting.GetTransform()->GetPosition()};
  }

  // Runs no code of the game, so the trees stand still.
  void Collect(const std::vector<Ref<UICanvas>>& roots) {
    shown_.clear();
    canvasCount_ = 0;
    for (const Ref<UICanvas>& canvas : UICanvas::GetAll()) canvas->graphics_.clear();
    for (const Ref<UICanvas>& root : roots) {
      if (!root) continue;
      Inherited above;
      if (const Ref<SceneObject> parent = root->GetSceneObject()->GetParent()) {
        // A root canvas may hang below plain objects, whose place and groups still count.
        above.toWorld = parent->GetTransform()->GetLocalToWorld();
        above.alpha = UICanvasGroup::SumAbove(parent).alpha;
      }
      Collect(*root->GetTransform(), above);
    }
  }

  // `state` is passed by value, so what one object changes reaches its children but not its
  // siblings. A parent is listed before its children, which puts it behind them.
  void Collect(const Transform& place, Inherited state) {
    const SceneObject& object = *place.GetSceneObject();
    if (!object.IsActiveInHierarchy()) return;
    state.toWorld *=
        Compose(place.GetLocalPosition(), place.GetLocalRotation(), place.GetLocalScale());
    if (UICanvas* canvas = object.GetComponent<UICanvas>().Get()) {
      // Returning here leaves out everything below as well, even canvases that are enabled
      // themselves.
      if (!canvas->IsActiveAndEnabled()) return;
      Enter(*canvas, state);
    }
    if (state.canvas == nullptr) return;
    const UICanvasGroup* group = object.GetComponent<UICanvasGroup>().Get();
    if (group != nullptr && group->IsEnabled()) {
      // With 0.5 from above, a group of 0.5 gives 0.25, or 0.5 when it ignores its parents.
      state.alpha = group->alpha * (group->ignoreParentGroups ? 1 : state.alpha);
    }
    const UIMask* mask = object.GetComponent<UIMask>().Get();
    if (mask != nullptr && !mask->IsActiveAndEnabled()) mask = nullptr;

    UIGraphic* graphic = object.GetComponent<UIGraphic>().Get();
    if (graphic != nullptr && graphic->IsActiveAndEnabled()) {
      // The index before Run sorts the list, so depth follows the hierarchy even where sorting
      // orders change the drawing order.
      graphic->depth_ = static_cast<int>(shown_.size());
      state.canvas->graphics_.emplace_back(graphic);
      // A hidden mask graphic stays in the list with alpha 0: its mesh and depth are kept up, but
      // ListDraws passes over it.
      const float alpha = mask == nullptr || mask->showMaskGraphic ? state.alpha : 0;
      shown_.push_back(
          {graphic, state.sorting, state.sorting->sortingOrder, alpha, state.toWorld, state.clip});
    }
    // Done after the mask's own graphic is listed, so the mask cuts its children but not itself.
    if (mask != nullptr) state.clip = mask->Narrow(state.clip);
    for (size_t i = 0; i < place.GetChildCount(); ++i) Collect(*place.GetChild(i), state);
  }

  void Enter(UICanvas& canvas, Inherited& state) {
    canvas.renderOrder_ = canvasCount_++;
    state.canvas = &canvas;
    if (state.sorting != nullptr && !canvas.overrideSorting) return;
    state.sorting = &canvas;
    // A canvas with its own sorting isn't clipped by the masks above it. A root also gets here, as
    // it has no sorting canvas yet.
    state.clip.reset();
  }

  // False when none was due. By index, as a graphic may have the canvases updated.
  template <class IsDue>
  bool RebuildMeshes(const IsDue& isDue) {
    bool any = false;
    for (size_t i = 0; i < shown_.size(); ++i) {
      UIGraphic* graphic = shown_[i].graphic.Get();
      if (graphic == nullptr || !graphic->IsActiveAndEnabled() || !isDue(*graphic)) continue;
      any = true;
      Guard([&] { graphic->RebuildMesh(); }, graphic);
    }
    return any;
  }

  std::vector<Shown> shown_;
  int canvasCount_ = 0;
};

namespace {

CanvasPass pass;

void UpdateAndDrawOverlays() {
  // Must come before the cameras, since DrawFor reads the list that this leaves.
  pass.Run();
  pass.ListDraws([](const UICanvas& canvas) { return canvas.IsOverlay(); },
                 &Drawing::SubmitOverlay);
}

void DrawFor(const Camera& camera, std::vector<Draw>& draws) {
  const auto isSeen = [&](const UICanvas& canvas) {
    // This is the sorting canvas, so the layer of a nested canvas without its own sorting doesn't
    // count.
    if (canvas.IsOverlay() || !camera.SeesLayer(canvas.GetSceneObject()->GetLayer())) return false;
    // A World canvas shows in each camera that sees its layer, a Camera canvas only in its own.
    return canvas.GetMode() == CanvasMode::World || canvas.GetCamera().Get() == &camera;
  };
  pass.ListDraws(isSeen, [&](Draw draw) { draws.push_back(std::move(draw)); });
}

// Initialising this constant hooks both functions into the drawing.
const bool kEntered = [] {
  Drawing::BeforeCameras().Add(&UpdateAndDrawOverlays);
  Drawing::Collecting().Add(&DrawFor);
  return true;
}();

}  // namespace

void UICanvas::UpdateAll() {
  pass.Run();
}

}  // namespace scenix
