/*
 * Draws one camera: picks the renderers it sees, turns them and the submitted draws into a sorted
 * Pass, hands that to Drawing::Record and calls hooks around these steps. Hooks may end objects,
 * so the seen renderers are kept as Refs, and they and the camera are tested again after hooks
 * have run. Cull marks what it sees, and the marks of several cameras add up until
 * SettleVisibility clears them, so that has to follow the last camera of a frame.
 */
#include "engine/draw/camera_pass.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "engine/base/guard.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

// Calls `call` with the hooks of the enabled components beside `owner`.
template <class Call>
void CallHooks(Ref<Component> owner, const Call& call) {
  // An ended owner has no hooks called, so Run can go through its later steps without testing the
  // camera before each.
  if (!RenderHooks::AnyExists() || !owner) return;
  for (const Ref<Component>& component :
       owner->GetSceneObject()->GetComponents(ClassOf<Component>())) {
    // RenderHooks is a base beside Component, not above it, so it takes a cross cast, which gives
    // null for components without hooks.
    auto* hooks = dynamic_cast<RenderHooks*>(component.Get());
    if (hooks != nullptr && component->IsActiveAndEnabled()) {
      Guard([&] { call(*hooks); }, component.Get());
    }
  }
}

// The outermost enabled group over a renderer, or the renderer itself.
const Sorted& PlaceOf(const Renderer& renderer) {
  const Sorted* place = &renderer;
  // Climbs to the root and overwrites the place at each enabled group, so the last one found wins:
  // of groups on the object and on its grandparent, the grandparent's counts.
  for (Ref<SceneObject> object = renderer.GetSceneObject(); object; object = object->GetParent()) {
    const Ref<SortingGroup> group = object->GetComponent<SortingGroup>();
    if (group && group->IsEnabled()) place = group.Get();
  }
  return *place;
}

// Opaque things first; then by sorting layer, number and queue, and the far before the near.
void Sort(std::vector<Draw>& draws, const Matrix4& worldToCamera) {
  using Key = std::tuple<bool, int, int, int, int, float, size_t>;
  // Static only to keep their room between calls, which ties Sort to one thread.
  static std::vector<Key> keys;
  static std::vector<Draw> sorted;
  keys.clear();
  for (const Draw& draw : draws) {
    const int queue = draw.material ? draw.material->GetRenderQueue() : Shader::kTransparentQueue;
    const Sorted* place = draw.renderer ? &PlaceOf(*draw.renderer) : nullptr;
    const Vector4 point = draw.sortedAt ? Vector4(*draw.sortedAt, 1) : draw.toWorld[3];
    const float distance = (worldToCamera * point).z;
    // False sorts before true, so the opaque come first. The draw's own order follows that of its
    // place and decides within a group. A z of 15 becomes -15 and comes before -10; NaN would
    // break the strict order that sorting requires. The index at the end keeps equal draws in
    // sequence, as the sort itself is not stable.
    keys.emplace_back(queue > Shader::kLastOpaqueQueue,
                      place != nullptr ? place->sortingLayer : draw.sortingLayer,
                      place != nullptr ? place->sortingOrder : draw.sortingOrder, draw.sortingOrder,
                      queue, std::isnan(distance) ? 0 : -distance, keys.size());
  }
  std::ranges::sort(keys);
  for (const Key& key : keys) sorted.push_back(std::move(draws[std::get<size_t>(key)]));
  draws.swap(sorted);
  sorted.clear();
}

}  // namespace

void CameraPass::Run() noexcept {
  Guard(
      [this] {
        RaiseGuarded(Camera::BeforeRender(), camera_);
        CallHooks(camera_, [](RenderHooks& hooks) { hooks.OnPreRender(); });
        // The event or a hook may have ended the camera, which Cull dereferences.
        if (!camera_) return;
        const std::vector<Ref<Renderer>> seen = Cull();
        for (const Ref<Renderer>& renderer : seen) {
          CallHooks(renderer, [this](RenderHooks& hooks) { hooks.OnWillRenderObject(camera_); });
        }
        // Collect needs the camera alive too, and OnWillRenderObject has run since the last test.
        if (!camera_) return;
        Drawing::Record(Collect(seen));
        for (const Ref<Renderer>& renderer : seen) {
          CallHooks(renderer, [this](RenderHooks& hooks) { hooks.OnRenderObject(camera_); });
        }
        RunImageEffects(RenderHooks::ImageStep::AfterOpaque);
        CallHooks(camera_, [](RenderHooks& hooks) { hooks.OnPostRender(); });
        RaiseGuarded(Camera::AfterRender(), camera_);
        RunImageEffects(RenderHooks::ImageStep::Last);
      },
      camera_.Get());
}

std::vector<Ref<Renderer>> CameraPass::Cull() const {
  const Camera& camera = *camera_;
  const Frustum frustum = camera.GetFrustum();
  std::vector<Ref<Renderer>> seen;
  for (Renderer* renderer : Renderer::GetEnabled()) {
    if (!camera.SeesLayer(renderer->GetSceneObject()->GetLayer())) continue;
    if (!frustum.Intersects(renderer->GetBounds())) continue;
    renderer->seen_ = true;
    seen.emplace_back(renderer);
  }
  std::ranges::sort(seen, std::less());  // by age, where nothing else decides
  return seen;
}

Pass CameraPass::Collect(const std::vector<Ref<Renderer>>& seen) const {
  const Camera& camera = *camera_;
  // A target that has ended is replaced by null, which makes this a pass for the screen:
  // PaintScreen goes by the instance id.
  Pass pass{camera_,
            camera.target ? camera.target : nullptr,
            camera.viewport,
            camera.GetProjection() * camera.GetWorldToCamera(),
            {},
            Drawing::TakeSpareList()};
  if (camera.clear == CameraClear::Sky || camera.clear == CameraClear::Color) {
    pass.clear = camera.backgroundColor;
  }
  for (const Ref<Renderer>& renderer : seen) {
    if (!renderer || !renderer->IsActiveAndEnabled()) continue;
    const std::vector<Ref<Material>>& materials = renderer->sharedMaterials;
    // A renderer without materials still gets one draw, with a null material.
    for (size_t i = 0; i < std::max<size_t>(materials.size(), 1); ++i) {
      Draw draw =
          renderer->MakeDraw(materials.empty() ? nullptr : materials[i], static_cast<int>(i));
      if (!draw.mesh) continue;
      // There may be more materials than submeshes: index 2 on a mesh with two becomes 1, the
      // last.
      draw.subMesh = std::min(draw.subMesh, draw.mesh->GetSubMeshCount() - 1);
      pass.draws.push_back(std::move(draw));
    }
  }
  for (const Draw& draw : Drawing::GetSubmitted()) {
    const bool isForIt = draw.camera.GetInstanceId() == 0 || draw.camera == camera_;
    if (isForIt && camera.SeesLayer(draw.layer)) pass.draws.push_back(draw);
  }
  // Listeners add before the sort, so their draws are ordered among the others. The camera's
  // drawLists come after it and keep their own order at the end.
  Drawing::Collecting()(camera, pass.draws);
  Sort(pass.draws, camera.GetWorldToCamera());
  for (const auto& list : camera.drawLists) {
    pass.draws.insert(pass.draws.end(), list->begin(), list->end());
  }
  return pass;
}

// The screen's pixels are only worked out on demand, so effects on it get a blank picture.
void CameraPass::RunImageEffects(RenderHooks::ImageStep step) const {
  CallHooks(camera_, [&](RenderHooks& hooks) {
    if (hooks.GetImageStep() != step) return;
    const Ref<RenderTarget> picture = camera_->target;
    const int width = picture ? picture->GetWidth() : camera_->GetPixelWidth();
    const int height = picture ? picture->GetHeight() : camera_->GetPixelHeight();
    const Ref<RenderTarget> source = RenderTarget::GetTemporary(width, height);
    const Ref<RenderTarget> destination = RenderTarget::GetTemporary(width, height);
    if (picture) source->Draw(*picture);
    // Guarded by itself, so that a failing effect still reaches the releases below.
    Guard([&] { hooks.OnRenderImage(source, destination); });
    // Drawn back into the target, the result is what the next effect starts from. An untouched
    // destination leaves the picture as it was.
    if (picture && destination && !destination->IsBlank()) picture->Draw(*destination);
    RenderTarget::ReleaseTemporary(source);
    RenderTarget::ReleaseTemporary(destination);
  });
}

void CameraPass::SettleVisibility() {
  // Changes are gathered first and told afterwards, because a hook may enable or end renderers and
  // so alter the list being walked.
  std::vector<std::pair<Ref<Renderer>, bool>> changed;
  for (Renderer* renderer : Renderer::GetEnabled()) {
    const bool seen = std::exchange(renderer->seen_, false);
    if (std::exchange(renderer->visible_, seen) != seen) changed.emplace_back(renderer, seen);
  }
  for (const auto& [renderer, seen] : changed) {
    CallHooks(renderer, [seen = seen](RenderHooks& hooks) {
      seen ? hooks.OnBecameVisible() : hooks.OnBecameInvisible();
    });
  }
}

}  // namespace scenix
