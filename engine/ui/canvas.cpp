/*
 * Keeps the list of enabled canvases, fits root canvases to the screen and finds the canvas above
 * an object that decides its mode, camera or sorting. Lookups walk up the parents. FitToScreen
 * sets a rectangle size and a transform scale that cancel each other out, so the canvas covers the
 * screen whatever its units. It runs on enabling and on a change of mode or camera, and the
 * frame's pass repeats it for roots, which picks up scaler fields changed in between.
 */
#include "engine/ui/canvas.h"

#include <algorithm>
#include <cmath>

#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// In the order of enabling, which decides between roots of equal sorting order.
std::vector<Ref<UICanvas>> canvases;

Ref<UICanvas> NearestFrom(Ref<SceneObject> object) {
  for (; object; object = object->GetParent()) {
    const auto canvas = object->GetComponent<UICanvas>();
    if (canvas && canvas->IsEnabled() && object->IsActiveInHierarchy()) return canvas;
  }
  return nullptr;
}

// Starts one object up, since from its own object an enabled canvas would find itself and
// GetSortingCanvas would never end.
Ref<UICanvas> ParentOf(const UICanvas& canvas) {
  return NearestFrom(canvas.GetSceneObject()->GetParent());
}

}  // namespace

Ref<UICanvas> UICanvas::Above(const Ref<Component>& component) {
  return component ? NearestFrom(component->GetSceneObject()) : nullptr;
}

const std::vector<Ref<UICanvas>>& UICanvas::GetAll() noexcept {
  return canvases;
}

// A disabled canvas above is still the root: it hides this one and doesn't hand it the screen.
Ref<UICanvas> UICanvas::GetRoot() const {
  Ref<UICanvas> root = this;
  for (auto object = GetSceneObject()->GetParent(); object; object = object->GetParent()) {
    if (const auto canvas = object->GetComponent<UICanvas>()) root = canvas;
  }
  return root;
}

// The mode is stored here but read from the root, so on a nested canvas it has no effect until
// that canvas is a root itself.
void UICanvas::SetMode(CanvasMode mode) {
  mode_ = mode;
  FitToScreen();
}

void UICanvas::SetCamera(const Ref<Camera>& camera) {
  camera_ = camera;
  FitToScreen();
}

bool UICanvas::IsOverlay() const {
  const UICanvas& root = *GetRoot();
  return root.mode_ == CanvasMode::Overlay || (root.mode_ == CanvasMode::Camera && !root.camera_);
}

Ref<Camera> UICanvas::GetEventCamera() const {
  if (IsOverlay()) return nullptr;
  const Ref<Camera> own = GetCamera();
  return own ? own : Camera::GetMain();
}

Ref<UICanvas> UICanvas::GetSortingCanvas() const {
  const Ref<UICanvas> parent = overrideSorting ? nullptr : ParentOf(*this);
  return parent ? parent->GetSortingCanvas() : this;
}

void UICanvas::FitToScreen() {
  if (!IsActiveAndEnabled() || mode_ == CanvasMode::World || GetRoot().Get() != this) return;
  const Vector2 screen = Screen::GetSize();
  const auto scaler = GetSceneObject()->GetComponent<UICanvasScaler>();
  scaleFactor_ = scaler && scaler->IsEnabled() ? scaler->GetScaleFor(screen) : 1;

  UIRectangle& rectangle = *GetRectangle();
  rectangle.SetAnchors({0, 0}, {0, 0});
  rectangle.SetPivot({0.5f, 0.5f});
  // A screen of 1600 by 1200 at factor 2 gives 800 by 600 units, which the scale of 2 below brings
  // back to the full screen.
  rectangle.SetSizeDelta(screen / scaleFactor_);

  Transform& place = *GetTransform();
  float unit = scaleFactor_;
  if (IsOverlay()) {
    place.SetPosition({screen * 0.5f, 0});
  } else {
    // The camera is set here: a root in Camera mode without one counts as an overlay, and World
    // mode has returned above. The two points span the height of the view at planeDistance.
    const Vector3 bottom = camera_->ViewportToWorld({0.5f, 0, planeDistance});
    const Vector3 top = camera_->ViewportToWorld({0.5f, 1, planeDistance});
    place.SetPosition((bottom + top) * 0.5f);
    place.SetRotation(camera_->GetTransform()->GetRotation());
    // With a view 10 high, a screen 500 high and a factor of 2, a unit is 0.04, and the 250 units
    // of the canvas fill those 10.
    unit *= glm::distance(bottom, top) / screen.y;
  }
  const Ref<Transform> parent = place.GetParent();
  const float inherited = parent ? parent->GetLossyScale().y : 1;
  // Divides out the scale of the parents so that the size in the world comes out right; a scale of
  // zero can't be divided out.
  place.SetLocalScale(Vector3(inherited == 0 ? unit : unit / inherited));
}

void UICanvas::OnEnable() {
  canvases.emplace_back(this);
  FitToScreen();
}

void UICanvas::OnDisable() {
  std::erase(canvases, Ref<UICanvas>(this));
  // The pass clears only the canvases in the list, so one that leaves it must drop its graphics
  // itself.
  graphics_.clear();
}

float UICanvasScaler::GetScaleFor(const Vector2& screen) const noexcept {
  // Written as a negation so that NaN ends here too, not just zero and negative sizes.
  if (!(referenceResolution.x > 0 && referenceResolution.y > 0)) return 1;
  const Vector2 ratio = screen / referenceResolution;
  // On 1600 by 600 with a reference of 800 by 600 the ratios are 2 and 1. Expand takes 1 for a
  // canvas of 1600 by 600, Shrink takes 2 for 800 by 300.
  if (screenMatch == ScreenMatch::Expand) return std::min(ratio.x, ratio.y);
  if (screenMatch == ScreenMatch::Shrink) return std::max(ratio.x, ratio.y);
  // Twice the width and half the height come to 1 in the middle.
  return std::pow(ratio.x, 1 - matchWidthOrHeight) * std::pow(ratio.y, matchWidthOrHeight);
}

// Refits at once, for a scaler that is added or enabled after its canvas.
void UICanvasScaler::OnEnable() {
  if (const auto canvas = GetSceneObject()->GetComponent<UICanvas>()) canvas->FitToScreen();
}

UICanvasGroup::Sum UICanvasGroup::SumAbove(Ref<SceneObject> object) {
  Sum sum;
  for (; object; object = object->GetParent()) {
    const auto group = object->GetComponent<UICanvasGroup>();
    if (!group || !group->IsEnabled()) continue;
    sum.alpha *= group->alpha;
    sum.interactable &= group->interactable;
    sum.blocksRaycasts &= group->blocksRaycasts;
    // Comes after the group's own values are taken in, so a group that ignores its parents still
    // counts itself.
    if (group->ignoreParentGroups) break;
  }
  return sum;
}

namespace {

const bool kModes =
    RegisterEnum<CanvasMode, CanvasMode::Overlay, CanvasMode::Camera, CanvasMode::World>();
const auto kCanvas = Register<UICanvas, UIElement>()
                         .Property<&UICanvas::GetMode, &UICanvas::SetMode>("mode")
                         .Stored()
                         .Property<&UICanvas::GetCamera, &UICanvas::SetCamera>("camera")
                         .Stored()
                         .Property<&UICanvas::GetRoot>("root")
                         .Property<&UICanvas::GetRenderOrder>("renderOrder")
                         .Property<&UICanvas::GetScaleFactor>("scaleFactor")
                         .Field<&UICanvas::planeDistance>()
                         .Field<&UICanvas::overrideSorting>()
                         .Field<&UICanvas::sortingLayerName>()
                         .Field<&UICanvas::sortingOrder>()
                         .Field<&UICanvas::overridePixelPerfect>()
                         .Field<&UICanvas::pixelPerfect>()
                         .Field<&UICanvas::targetDisplay>()
                         .Field<&UICanvas::additionalShaderChannels>()
                         .Method<&UICanvas::Above>()
                         .Method<&UICanvas::UpdateAll>();

const bool kMatches = RegisterEnum<ScreenMatch, ScreenMatch::WidthOrHeight, ScreenMatch::Expand,
                                   ScreenMatch::Shrink>();
const auto kScaler = Register<UICanvasScaler, Component>()
                         .Field<&UICanvasScaler::referenceResolution>()
                         .Field<&UICanvasScaler::screenMatch>()
                         .Field<&UICanvasScaler::matchWidthOrHeight>()
                         .Field<&UICanvasScaler::referencePixelsPerUnit>();

const auto kGroup = Register<UICanvasGroup, Component>()
                        .Field<&UICanvasGroup::alpha>()
                        .Field<&UICanvasGroup::interactable>()
                        .Field<&UICanvasGroup::blocksRaycasts>()
                        .Field<&UICanvasGroup::ignoreParentGroups>();

}  // namespace

}  // namespace scenix
