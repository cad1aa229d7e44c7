/*
 * Writes scale, place and rotation of the scripts' entities into transforms, or into poses_ for
 * entities of the engine. PlaceAll brings the view up to date, puts it into a Job with the lent
 * arrays, and runs that for each transform. The job chooses by the state mask how to place an
 * entity, and takes the dirty bit away once that has worked. HUD items also depend on the view and
 * on the two heights that TakeCanvas and FitCanvas set. Before Pin has given it transforms,
 * PlaceAll does nothing.
 */
#include "world/batching/arrays/placement_pass.h"

#include <utility>

#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/math/rotation.h"
#include "engine/math/scalar.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rectangle.h"
#include "world/batching/arrays/culling_pass.h"
#include "world/batching/arrays/lua_entity.h"

namespace Entities {

using scenix::PinnedSlots;
using scenix::Ref;
using scenix::Vector2;
using scenix::Vector3;
using namespace StateMask;

namespace {

// A float holds this number exactly, so PlaceHudItem can compare a position with it.
constexpr Vector3 kFarAway(999'999);

// Bits 0 to 3 are the signs of four amounts, 4 and 5 are flags, 6 to 8 the switch level, and from
// bit 10 on come the amounts with ten bits each.
struct OffsetWord {
  static constexpr int kAlwaysOther = 6;

  int64_t bits;

  bool SizeFollowsScale() const noexcept { return (bits & 0x10) != 0; }
  bool OffsetFollowsScale() const noexcept { return (bits & 0x20) != 0; }
  int SwitchLevel() const noexcept { return static_cast<int>(bits >> 6 & 7); }
  Vector2 Pixels() const noexcept { return {Signed(0), Signed(1)}; }
  Vector2 Other() const noexcept { return Vector2(Signed(2), Signed(3)) / 10.f; }

  // The sign is apart from the amount: 5121 is 5 * 1024 + 1, so field 0 is -5. An amount goes up
  // to 1023.
  float Signed(int field) const noexcept {
    const auto amount = static_cast<float>(bits >> (10 + 10 * field) & 0x3FF);
    return (bits >> field & 1) != 0 ? -amount : amount;
  }
};

// A turn about the y axis, with w first: 90 degrees give (0.707, 0, 0.707, 0).
scenix::Quaternion Yaw(double degrees) noexcept {
  const float half = static_cast<float>(degrees) * scenix::kRadiansPerDegree / 2;
  return {std::cos(half), 0, std::sin(half), 0};
}

}  // namespace

struct PlacementPass::Job {
  PinnedSlots positions, stateMasks, scales, offsetWords, engineEntities, yaws;
  const scenix::TransformList& transforms;
  EntityPose* poses;  // null for Objects::Plain
  HudView view;
  float canvasHeight;
  float orthographicHeight;
  float viewScale;
  int level;

  void operator()(int slot) const noexcept {
    const int entity = slot + 1;
    const int64_t mask = stateMasks.Integer(entity);
    const bool isDirty = (mask & kDirty) != 0;
    bool isClean = true;
    // Only what is loaded and not excluded gets placed. The rest counts as clean, so its dirty bit
    // goes without any work.
    if ((mask & (kExcluded | kLoaded)) != kLoaded) {
      // There is nothing to place.
    } else if (poses != nullptr && (mask & kEngineEntity) != 0) {
      isClean = isDirty && PlaceEngineEntity(entity, mask);
    } else if ((mask & kHud) != 0) {
      isClean = (isDirty || view.hasMoved) && PlaceHudItem(entity, mask);
    } else {
      isClean = isDirty && PlaceObject(entity, mask);
    }
    // An entity that couldn't be placed, for want of a transform for example, keeps its bit and is
    // tried again in the next call.
    if (isDirty && isClean) stateMasks.Write(entity, static_cast<double>(mask & ~kDirty));
  }

  // The distance is added to the position: out of range, (5, 0, 7) becomes (1000004, 999999,
  // 1000006).
  Vector3 WorldPosition(int entity, int64_t mask) const noexcept {
    return ReadPosition(positions, entity) + ((mask & kInRange) != 0 ? Vector3(0) : kFarAway);
  }
  float ScaleOf(int entity) const noexcept { return static_cast<float>(scales.Number(entity)); }

  // These three tell whether the entity is now where it belongs.
  bool PlaceObject(int entity, int64_t mask) const noexcept {
    scenix::Transform* transform = transforms.Find(entity - 1);
    if (transform == nullptr) return false;
    transform->SetLocalScale(Vector3(ScaleOf(entity)));
    transform->SetLocalPosition(WorldPosition(entity, mask));
    if (poses != nullptr) transform->SetLocalRotation(Yaw(yaws.Number(entity)));
    return true;
  }

  bool PlaceEngineEntity(int entity, int64_t mask) const noexcept {
    const uint64_t bits = engineEntities.Bits(entity);
    if (bits == 0) return false;
    // Each entity has an entry of its own, so the workers don't write to the same one.
    poses[entity - 1] = {bits, WorldPosition(entity, mask),
                         (mask & kHud) != 0 ? scenix::kNoRotation : Yaw(yaws.Number(entity)),
                         ScaleOf(entity)};
    return true;
  }

  bool PlaceHudItem(int entity, int64_t mask) const noexcept {
    scenix::Transform* transform = transforms.Find(entity - 1);
    if (transform == nullptr) return false;
    if ((mask & kInRange) == 0) {
      // A dirty item comes here in every call while it is out of range, so the transform is
      // written only the first time.
      if (transform->GetLocalPosition() != kFarAway) transform->SetLocalPosition(kFarAway);
      // It isn't where it belongs yet. A dirty item stays dirty, and so is placed when it comes
      // back into range even if the camera rests.
      return false;
    }
    const Vector3 position = ReadPosition(positions, entity);
    const OffsetWord word{offsetWords.Integer(entity)};
    const float height = view.HeightAt(position);
    // The size grows with the view's height at the item, which keeps its share of the screen: a
    // height of 25.6 on a canvas of 1280 gives 0.02.
    float size = height / ((mask & kOnCanvas) != 0 ? canvasHeight : orthographicHeight);
    if (word.SizeFollowsScale()) size *= viewScale;
    transform->SetLocalScale(Vector3(size * ScaleOf(entity)));
    transform->SetLocalPosition(position + HudOffset(word, mask, height));
    transform->SetLocalRotation(view.rotation);
    return true;
  }

  // Chooses between the word's two offsets. Above the switch level it is Other, in units along the
  // world's x and z. Otherwise it is Pixels, turned into units by the view's height. On a hub
  // Other is taken as pixels too, and follows the view's scale.
  Vector3 HudOffset(OffsetWord word, int64_t mask, float viewHeight) const noexcept {
    if (level <= 1) return Vector3(0);
    const bool isSwitched = level > word.SwitchLevel();
    const bool isSwitchedOnHub = isSwitched && (mask & kOnHub) != 0;
    const bool isScaled = isSwitchedOnHub || word.OffsetFollowsScale();
    if ((isSwitched || word.SwitchLevel() == OffsetWord::kAlwaysOther) && !isScaled) {
      return {word.Other().x, 0, word.Other().y};
    }
    // 40 pixels, at a view height of 25.6 over 1280 pixels, are 0.8 units.
    Vector2 offset =
        (isSwitchedOnHub ? word.Other() : word.Pixels()) * (viewHeight / view.pixels.y);
    if (isScaled) offset *= viewScale;
    return Vector3(offset.x, 0, 0) + offset.y * view.up;
  }
};

void PlacementPass::Pin(Arrays arrays) {
  arrays_ = std::move(arrays);
}

void PlacementPass::TakeCanvas(Ref<scenix::Camera> hudCamera, Ref<scenix::Component> canvasRect) {
  hudOrthSize = hudCamera->orthographicSize;
  const Ref<scenix::Transform> parent = canvasRect->GetTransform()->GetParent();
  canvas_ = parent->GetSceneObject()->GetComponent<scenix::UICanvas>();
  canvas_->SetMode(scenix::CanvasMode::World);
  // With a scale of 1 and no shift, the canvas neither scales nor moves what lies below it.
  parent->SetLocalScale(Vector3(1));
  parent->SetLocalPosition(Vector3(0));
  canvasRect_ = scenix::UIRectangle::Of(parent);
  // No real screen has this scale, so the next FitCanvas sets the size anew.
  screenScale_ = 0;
}

void PlacementPass::FitCanvas(Ref<scenix::Camera> camera) {
  if (!canvas_) return;
  if (canvas_->GetCamera() != camera) canvas_->SetCamera(camera);
  const Vector2 screen = scenix::Screen::GetSize();
  // The smaller ratio lets the whole reference resolution fit: a screen of 1080 x 2400 against 720
  // x 1280 gives 1.5, and so a canvas of 720 x 1600.
  const float scale = std::min(screen.x / referenceResolution.x, screen.y / referenceResolution.y);
  if (scale == screenScale_) return;
  screenScale_ = scale;
  canvasHeight = screen.y / scale;
  if (canvasRect_) canvasRect_->SetSizeDelta(screen / scale);
}

std::span<const PlacementPass::EntityPose> PlacementPass::PlaceAll(const scenix::Camera& camera,
                                                                   const CullingPass& culling,
                                                                   const scenix::JobHandle& after) {
  if (!arrays_.transforms) return {};
  view_.Follow(camera);
  // All entries are emptied first, so a pose with an entity is one that was placed in this call.
  if (objects_ == Objects::TurnedOrEntities) poses_.assign(arrays_.transforms->GetLength(), {});
  scenix::ArrayLoan lend;  // until all is placed
  const Job job{.positions = lend(arrays_.positions),
                .stateMasks = lend(arrays_.stateMasks),
                .scales = lend(arrays_.scales),
                .offsetWords = lend(arrays_.offsetWords),
                .engineEntities = lend(arrays_.engineEntities),
                .yaws = lend(arrays_.yaws),
                .transforms = *arrays_.transforms,
                .poses = poses_.empty() ? nullptr : poses_.data(),
                .view = view_,
                .canvasHeight = canvasHeight,
                .orthographicHeight = 2 * hudOrthSize,
                .viewScale = culling.luaViewScaleFactor,
                .level = culling.viewLodLevel};
  arrays_.transforms->ForEach(job, after);
  return poses_;
}

}  // namespace Entities
