/*
 * Keeps transforms at a steady size on the screen under a perspective camera. Scripts hold a
 * number for each transform; the setters only store values in its follower and mark it, and
 * LateUpdate writes the transform itself. The indexer leads from the number to a slot, and the
 * chunk keeps followers and transforms in the same order of slots.
 */
#include "world/batching/transformaccess_mgr.h"

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/rectangle.h"

namespace Entities {

// Code 30007 is index 7 of version 3. The range is checked first, because a larger number could
// lose bits in the casts and hit a live entity.
Entity TransformaccessMgr::Decode(int64_t code) {
  if (code < 0 || code > UINT32_MAX) return Entity::Null;
  return {static_cast<int32_t>(code % kCodeUnit), static_cast<int32_t>(code / kCodeUnit)};
}

// Followers and transforms are matched by slot alone, so the same swap has to be made in each
// array.
void TransEntityChunk::RemoveAtSwapBack(int index) {
  MoveLastTo(index, followers);
  transformAccessArray.RemoveAtSwapBack(index);
  Chunk::RemoveAtSwapBack(index);
}

void TransEntityChunk::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, followers);
  Chunk::SetCapacity(newCapacity);
}

void TransformaccessMgr::OnEnable() {
  Instance = this;
}

void TransformaccessMgr::OnDisable() {
  chunk_ = {};
  indexer_.Clear();
  // Another manager may have been enabled since; it keeps its place as Instance.
  if (Instance.Get() == this) Instance = nullptr;
}

uint32_t TransformaccessMgr::AddTransform(scenix::Ref<scenix::Transform> transform, int) {
  // An index of 10000 would read as index 0 of the next version, so no more than kCodeUnit may
  // live at once.
  if (chunk_.count == kCodeUnit) {
    scenix::Log::Error("TransformaccessMgr: no code is left for another transform, {0} are in use",
                       kCodeUnit);
    return 0;
  }
  const Entity entity = chunk_.Add(indexer_, 0, 0);
  chunk_.transformAccessArray.Add(transform);
  // A whole new Follower, so nothing stays of one that had the slot before. It isn't dirty: the
  // transform is left alone until a setter is called or the camera moves.
  chunk_.followers[chunk_.count - 1] = {.isOnCanvas = bool(scenix::UIRectangle::Of(transform))};
  return static_cast<uint32_t>(entity.version) * kCodeUnit + static_cast<uint32_t>(entity.index);
}

bool TransformaccessMgr::Removed(uint32_t entityCode, int) {
  const Entity entity = Decode(entityCode);
  if (!indexer_.IsValid(entity)) return false;
  chunk_.Remove(indexer_, entity);
  return true;
}

void TransformaccessMgr::SetPosition(int64_t entityCode, float x, float y, float z, int) {
  // Leaves an earlier screen offset in force.
  if (auto* follower = Change(entityCode)) follower->position = {x, y, z};
}

void TransformaccessMgr::SetPositionAddScreenOffset(int64_t entityCode, float x, float y, float z,
                                                    float xoffset, float yoffset, int) {
  if (auto* follower = Change(entityCode)) {
    follower->position = {x, y, z};
    follower->screenOffset = {xoffset, yoffset};
  }
}

void TransformaccessMgr::SetScale(int64_t entityCode, float x, float y, float z, int) {
  if (auto* follower = Change(entityCode)) follower->scale = {x, y, z};
}

// The follower of a live code, marked as changed.
TransEntityChunk::Follower* TransformaccessMgr::Change(int64_t entityCode) {
  // Removals move followers to other slots, so the slot is looked up at every call, and the
  // pointer is good only until the next addition or removal.
  const Entity entity = Decode(entityCode);
  if (!indexer_.IsValid(entity)) return nullptr;
  TransEntityChunk::Follower& follower = chunk_.followers[indexer_.GetItem(entity).arrayIndex];
  follower.isDirty = true;
  return &follower;
}

inline void TransformaccessMgr::Place(int slot) noexcept {
  TransEntityChunk::Follower& follower = chunk_.followers[slot];
  if (!view_.hasMoved && !follower.isDirty) return;
  scenix::Transform* transform = chunk_.transformAccessArray.Find(slot);
  if (transform == nullptr) return;
  const float height = view_.HeightAt(follower.position);
  // The height of the view at that distance over the height the thing is made for. With a view 20
  // units high and a hubOrthSize of 5 the size is 20 / 10 = 2.
  const float size = height / (follower.isOnCanvas ? canvasHeight : 2 * hubOrthSize);
  const scenix::Vector2 viewSize(height * view_.aspect, height);
  transform->SetLocalScale(size * follower.scale);
  // Pixels become a share of the screen and then units: 100 of 1000 pixels in a view 20 units high
  // are 2 units.
  transform->SetLocalPosition(follower.position +
                              scenix::Vector3(follower.screenOffset / view_.pixels * viewSize, 0));
  transform->SetLocalRotation(view_.rotation);
  follower.isDirty = false;
}

void TransformaccessMgr::LateUpdate() {
  const auto camera = scenix::Camera::GetMain();
  // Marks are kept on this way out, so changes made meanwhile are written once there is a
  // perspective camera.
  if (!camera || camera->orthographic || chunk_.count == 0) return;
  // Comes before the loop, since Place reads hasMoved and the view's measures.
  view_.Follow(*camera);
  chunk_.transformAccessArray.ForEach([this](int slot) { Place(slot); });
}

namespace {
const auto kManager = scenix::Register<TransformaccessMgr, scenix::Component>()
                          .Rank(1000)
                          .Field<&TransformaccessMgr::Instance>()
                          .Field<&TransformaccessMgr::hubOrthSize>()
                          .Field<&TransformaccessMgr::canvasHeight>()
                          .Method<&TransformaccessMgr::AddTransform>(0)
                          .Method<&TransformaccessMgr::Removed>(0)
                          .Method<&TransformaccessMgr::SetPosition>(0)
                          .Method<&TransformaccessMgr::SetPositionAddScreenOffset>(0)
                          .Method<&TransformaccessMgr::SetScale>(0);
}

}  // namespace Entities
