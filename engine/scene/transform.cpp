/*
 * Keeps position, rotation and scale relative to the parent and works out world values anew on
 * each request by walking up the parents. World setters convert into the parent's space and store
 * the local result. A change of parent runs from SetParent through Move to Detach and Attach,
 * which keep the parent, the scene and the list of siblings in step. Parent changes are told to a
 * listener at once, while watched transforms that moved are gathered in a shared list until
 * TakeMoved empties it.
 */
#include "engine/scene/transform.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <mutex>
#include <utility>

#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/scene/move_listener.h"
#include "engine/scene/scene.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

// Called at the end of Move with the former parent and whether the world placement was kept. Null
// means that nobody listens.
MoveListener moveListener = nullptr;

// Jobs move transforms, too.
std::mutex movedMutex;
// References rather than pointers, since a transform may end between being listed and being taken.
std::vector<Ref<Transform>> movedTransforms;

// A length along an axis that has shrunk to nothing can't be told any more.
Vector3 Divide(const Vector3& a, const Vector3& b) noexcept {
  // Each axis is judged alone: (4, 6, 2) by (2, 0, 1) gives (2, 0, 2), with no infinity in y.
  return {b.x == 0 ? 0 : a.x / b.x, b.y == 0 ? 0 : a.y / b.y, b.z == 0 ? 0 : a.z / b.z};
}

}  // namespace

// What is of unit length already is stored as it came, bit by bit.
void Transform::SetLocalRotation(const Quaternion& rotation) noexcept {
  const float squared = glm::dot(rotation, rotation);
  rotation_ = std::abs(squared - 1) < 1e-6f ? rotation : glm::normalize(rotation);
  NoteMove();
}

Vector3 Transform::GetPosition() const noexcept {
  return parent_ == nullptr ? position_ : parent_->TransformPoint(position_);
}

Quaternion Transform::GetRotation() const noexcept {
  Quaternion rotation = rotation_;
  // Each parent's rotation goes on the left, so the object's own turn is applied first. Scales
  // play no part.
  for (const Transform* t = parent_; t != nullptr; t = t->parent_)
    rotation = t->rotation_ * rotation;
  return rotation;
}

// The lengths of the world's axes in the object's own directions.
Vector3 Transform::GetLossyScale() const noexcept {
  if (parent_ == nullptr) return scale_;
  const Matrix4 toWorld = GetLocalToWorld();
  const Quaternion back = glm::conjugate(GetRotation());
  // Each matrix column is turned back into the object's directions and only its matching part is
  // kept; any skew is lost. Under a parent scaled (2, 1, 1), a child of scale 1 turned 90 degrees
  // about z gets (1, 2, 1).
  return {(back * Vector3(toWorld[0])).x, (back * Vector3(toWorld[1])).y,
          (back * Vector3(toWorld[2])).z};
}

void Transform::SetPosition(const Vector3& position) noexcept {
  SetLocalPosition(parent_ == nullptr ? position : parent_->InverseTransformPoint(position));
}

void Transform::SetRotation(const Quaternion& rotation) noexcept {
  // The conjugate undoes a rotation only at unit length, which SetLocalRotation maintains.
  SetLocalRotation(parent_ == nullptr ? rotation
                                      : glm::conjugate(parent_->GetRotation()) * rotation);
}

Vector3 Transform::GetEulerAngles() const noexcept {
  return ToEuler(GetRotation());
}
Vector3 Transform::GetLocalEulerAngles() const noexcept {
  return ToEuler(rotation_);
}
void Transform::SetEulerAngles(const Vector3& degrees) noexcept {
  SetRotation(FromEuler(degrees));
}
void Transform::SetLocalEulerAngles(const Vector3& degrees) noexcept {
  // This bypasses SetLocalRotation, so the move has to be noted here.
  rotation_ = FromEuler(degrees);
  NoteMove();
}

Vector3 Transform::GetForward() const noexcept {
  return GetRotation() * Vector3(0, 0, 1);
}
Vector3 Transform::GetUp() const noexcept {
  return GetRotation() * Vector3(0, 1, 0);
}
Vector3 Transform::GetRight() const noexcept {
  return GetRotation() * Vector3(1, 0, 0);
}

Matrix4 Transform::GetLocalToWorld() const noexcept {
  Matrix4 toParent = glm::mat4_cast(rotation_);
  // Scaling the columns applies the scale before the rotation, the same order as in
  // TransformPoint.
  for (int axis = 0; axis < 3; ++axis) toParent[axis] *= scale_[axis];
  toParent[3] = Vector4(position_, 1);
  return parent_ == nullptr ? toParent : parent_->GetLocalToWorld() * toParent;
}

Matrix4 Transform::GetWorldToLocal() const noexcept {
  return glm::inverse(GetLocalToWorld());
}

Vector3 Transform::TransformPoint(const Vector3& local) const noexcept {
  Vector3 point = local;
  for (const Transform* t = this; t != nullptr; t = t->parent_) {
    // Scale, turn, then shift: with position 1, scale 2 and no rotation, 3 becomes 2 * 3 + 1 = 7.
    point = t->rotation_ * (t->scale_ * point) + t->position_;
  }
  return point;
}

Vector3 Transform::InverseTransformPoint(const Vector3& world) const noexcept {
  // The outermost parent is undone first, then this transform in the reverse order of
  // TransformPoint: 7 becomes (7 - 1) / 2 = 3.
  const Vector3 point = parent_ == nullptr ? world : parent_->InverseTransformPoint(world);
  return Divide(glm::conjugate(rotation_) * (point - position_), scale_);
}

// All checks come before Move, so a refused call leaves the tree untouched. With no new parent the
// object becomes a root of the scene it is in.
void Transform::SetParent(Ref<Transform> newParent, bool keepWorldPlacement) {
  Transform* parent = newParent.Get();
  if (parent == parent_) return;
  Transform* root = this;
  while (root->parent_ != nullptr) root = root->parent_;
  // Only a root knows its scene, hence the climb.
  Scene* scene = root->GetSceneObject()->scene_;
  for (Transform* above = parent; above != nullptr; above = above->parent_) {
    // The walk begins at the new parent itself, so this also refuses an object as its own parent.
    if (above == this) throw Error(GetName() + " can't be moved below itself");
    const bool isRoot = above->parent_ == nullptr;
    // Only whether there is a scene is compared, so a move from one scene to another is allowed.
    if (isRoot && (above->GetSceneObject()->scene_ == nullptr) != (scene == nullptr)) {
      throw Error(GetName() + " can't be moved between a template and a scene");
    }
  }
  Move(parent, scene, keepWorldPlacement);
  SceneObject::FollowActivity(std::array{this});
}

void SetMoveListener(MoveListener listener) noexcept {
  moveListener = listener;
}

void Transform::Move(Transform* parent, Scene* scene, bool keepWorldPlacement) {
  const Transform* former = parent_;
  if (!keepWorldPlacement) {
    Detach();
    Attach(parent, scene);
    if (moveListener != nullptr) moveListener(*this, former, false);
    return;
  }
  // World values depend on parent_, so they must be read before Detach clears it.
  const Vector3 position = GetPosition();
  const Quaternion rotation = GetRotation();
  const Vector3 scale = GetLossyScale();
  Detach();
  Attach(parent, scene);
  SetPosition(position);
  SetRotation(rotation);
  // With its own scale at 1, the lossy scale shows what the parents contribute. A world scale of 6
  // under parents that give 2 needs a local 3. This has to follow SetRotation, as the result
  // depends on the rotation. An axis flattened by the parents keeps its former local scale.
  const Vector3 local = std::exchange(scale_, Vector3(1));
  const Vector3 unit = GetLossyScale();
  for (int axis = 0; axis < 3; ++axis) {
    scale_[axis] = unit[axis] == 0 ? local[axis] : scale[axis] / unit[axis];
  }
  if (moveListener != nullptr) moveListener(*this, former, true);
}

SiblingList* Transform::Siblings() const noexcept {
  // A root's siblings are the scene's roots. A template's root has no list, so callers must expect
  // null.
  if (parent_ != nullptr) return &parent_->children_;
  const SceneObject* object = GetSceneObject().Get();
  return object == nullptr || object->scene_ == nullptr ? nullptr : &object->scene_->roots;
}

void Transform::Attach(Transform* parent, Scene* scene) {
  parent_ = parent;
  // Set before Siblings is asked, which reads both parent_ and scene_ to choose the list. The
  // newcomer goes last.
  GetSceneObject()->scene_ = parent == nullptr ? scene : nullptr;
  if (auto* siblings = Siblings()) siblings->push_back(this);
}

void Transform::Detach() noexcept {
  NoteMove();
  // The list is found through parent_ and scene_, so the removal must come before both are
  // cleared.
  if (auto* siblings = Siblings()) siblings->Remove(this);
  parent_ = nullptr;
  if (SceneObject* object = GetSceneObject().Get()) object->scene_ = nullptr;
}

void Transform::Watch() noexcept {
  // Stops at the first one already marked, since the call that marked it went on to its parents.
  for (Transform* t = this; t != nullptr && !t->isWatched_; t = t->parent_) t->isWatched_ = true;
}

void Transform::ListAsMoved() noexcept {
  // Only its own mark goes; watched children keep theirs until TakeMoved reaches them.
  isWatched_ = false;
  const std::lock_guard lock(movedMutex);
  movedTransforms.emplace_back(this);
}

// Without the lock: the main thread waits for jobs that move transforms.
std::vector<Transform*> Transform::TakeMoved() {
  std::vector<Transform*> moved;
  for (const Ref<Transform>& listed : movedTransforms) {
    if (listed) moved.push_back(listed.Get());
  }
  movedTransforms.clear();
  // The list grows while it is walked, so an index is used where an iterator would become invalid.
  // Children of a moved transform have moved too; clearing the mark as they are added keeps them
  // from being added twice.
  for (size_t i = 0; i < moved.size(); ++i) {
    for (Transform* child : moved[i]->children_) {
      if (std::exchange(child->isWatched_, false)) moved.push_back(child);
    }
  }
  return moved;
}

Ref<Transform> Transform::GetChild(size_t index) const {
  // The index is unsigned, so a -1 passed in becomes huge and is refused as well.
  if (index >= children_.size()) {
    throw Error(Format("{0} has {1} children, none at {2}", GetName(), children_.size(), index));
  }
  return children_[index];
}

int Transform::GetSiblingIndex() const noexcept {
  const auto* siblings = Siblings();
  if (siblings == nullptr) return 0;
  return static_cast<int>(std::find(siblings->begin(), siblings->end(), this) - siblings->begin());
}

void Transform::SetSiblingIndex(int index) {
  auto* siblings = Siblings();
  if (siblings == nullptr) return;
  const auto from = std::find(siblings->begin(), siblings->end(), this);
  if (from == siblings->end()) return;  // its scene is ending
  // An index past either end means the first or last place. The list holds at least this
  // transform, so the upper bound is never below 0.
  const auto to = siblings->begin() + std::clamp(index, 0, static_cast<int>(siblings->size()) - 1);
  // Rotating shifts only what lies between. In A B C D, moving B to 3 gives A C D B, and moving D
  // to 0 gives D A B C.
  if (from < to)
    std::rotate(from, from + 1, to + 1);
  else
    std::rotate(to, from, from + 1);
}

Ref<Transform> Transform::Find(std::string_view path) const noexcept {
  return Find(path, Include::Inactive);
}

const Transform* Transform::Find(std::string_view path, Include include) const noexcept {
  // Ends the recursion, and makes "a/" find the same as "a".
  if (path.empty()) return this;
  const std::string_view name = path.substr(0, path.find('/'));
  // Without a slash the name is the whole path and name.size() + 1 lies past its end; the minimum
  // keeps substr from throwing.
  const std::string_view rest = path.substr(std::min(path.size(), name.size() + 1));
  for (const Transform* child : children_) {
    const SceneObject& object = *child->GetSceneObject();
    if (object.GetName() != name) continue;
    if (include == Include::ActiveOnly && !object.IsActiveSelf()) continue;
    // If this child lacks the rest of the path, the search goes on to later siblings of the same
    // name.
    if (const Transform* found = child->Find(rest, include)) return found;
  }
  return nullptr;
}

// A place and its object are one: who ends the one ends the other.
void Transform::OnEnd() {
  DestroyImmediate(GetSceneObject());
  Component::OnEnd();
}

// Entries with a getter alone can only be read. Find has two forms, so Overload picks the one that
// takes just a path.
const auto kTransform =
    Register<Transform, Component>()
        .Property<&Transform::GetLocalPosition, &Transform::SetLocalPosition>("localPosition")
        .Property<&Transform::GetLocalRotation, &Transform::SetLocalRotation>("localRotation")
        .Property<&Transform::GetLocalScale, &Transform::SetLocalScale>("localScale")
        .Property<&Transform::GetPosition, &Transform::SetPosition>("position")
        .Property<&Transform::GetRotation, &Transform::SetRotation>("rotation")
        .Property<&Transform::GetLossyScale>("lossyScale")
        .Property<&Transform::GetEulerAngles, &Transform::SetEulerAngles>("eulerAngles")
        .Property<&Transform::GetLocalEulerAngles, &Transform::SetLocalEulerAngles>(
            "localEulerAngles")
        .Property<&Transform::GetForward>("forward")
        .Property<&Transform::GetUp>("up")
        .Property<&Transform::GetRight>("right")
        .Property<&Transform::GetParent>("parent")
        .Property<&Transform::GetChildCount>("childCount")
        .Method<&Transform::TransformPoint>()
        .Method<&Transform::InverseTransformPoint>()
        .Method<&Transform::SetParent>(true)
        .Method<&Transform::GetChild>()
        .Method<&Transform::GetSiblingIndex>()
        .Method<&Transform::SetSiblingIndex>()
        .Method<&Transform::SetAsFirstSibling>()
        .Method<&Transform::SetAsLastSibling>()
        .Method<Overload<Ref<Transform>(std::string_view) const noexcept>(&Transform::Find)>();

}  // namespace scenix
