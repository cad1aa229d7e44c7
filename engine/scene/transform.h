#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/math/math.h"
#include "engine/scene/component.h"
#include "engine/scene/sibling_list.h"

namespace scenix {

class Scene;

// Whether a query also looks at objects that are not active.
enum class Include { ActiveOnly, Inactive };

// Place of a scene object, relative to its parent, and its children. It is made and ended with its
// object. Reading a value twice without a change in between gives identical bits.
class Transform final : public Component {
 public:
  const Vector3& GetLocalPosition() const noexcept { return position_; }
  const Quaternion& GetLocalRotation() const noexcept { return rotation_; }
  const Vector3& GetLocalScale() const noexcept { return scale_; }
  void SetLocalPosition(const Vector3& position) noexcept {
    position_ = position;
    NoteMove();
  }
  void SetLocalRotation(const Quaternion& rotation) noexcept;  // brought to unit length
  void SetLocalScale(const Vector3& scale) noexcept {
    scale_ = scale;
    NoteMove();
  }

  Vector3 GetPosition() const noexcept;
  Quaternion GetRotation() const noexcept;
  Vector3 GetLossyScale() const noexcept;
  void SetPosition(const Vector3& position) noexcept;
  void SetRotation(const Quaternion& rotation) noexcept;

  // Degrees, applied z, then x, then y; read back within [0, 360).
  Vector3 GetEulerAngles() const noexcept;
  Vector3 GetLocalEulerAngles() const noexcept;
  void SetEulerAngles(const Vector3& degrees) noexcept;
  void SetLocalEulerAngles(const Vector3& degrees) noexcept;

  Vector3 GetForward() const noexcept;
  Vector3 GetUp() const noexcept;
  Vector3 GetRight() const noexcept;
  Matrix4 GetLocalToWorld() const noexcept;
  Matrix4 GetWorldToLocal() const noexcept;
  Vector3 TransformPoint(const Vector3& local) const noexcept;
  Vector3 InverseTransformPoint(const Vector3& world) const noexcept;

  Ref<Transform> GetParent() const noexcept { return parent_; }
  // An absent parent moves the object to the root of its scene. With `keepWorldPlacement` the local
  // values change so that the object stays where it is; else they stay as they are. Throws Error
  // for a parent below the object itself, and for a move between a template and a scene.
  void SetParent(Ref<Transform> parent, bool keepWorldPlacement = true);

  size_t GetChildCount() const noexcept { return children_.size(); }
  Ref<Transform> GetChild(size_t index) const;  // throws Error when there is none
  int GetSiblingIndex() const noexcept;
  void SetSiblingIndex(int index);  // cut to what there is
  void SetAsFirstSibling() { SetSiblingIndex(0); }
  void SetAsLastSibling() { SetSiblingIndex(INT32_MAX); }

  // A descendant by relative path ("a/b/c"), inactive ones included; itself for an empty path.
  Ref<Transform> Find(std::string_view path) const noexcept;

  // For the index of colliders, which keeps what follows from places in the world. TakeMoved gives
  // the watched transforms whose own values or parent have changed since, or those of one above;
  // and some of those above, too. They are watched no longer. Main thread.
  void Watch() noexcept;
  static std::vector<Transform*> TakeMoved();

 protected:
  void OnEnd() override;

 private:
  friend class Scene;
  friend class SceneObject;
  friend class TreeCopy;

  // The list that it stands in: its parent's children or its scene's roots. Null for a root that is
  // in no scene.
  SiblingList* Siblings() const noexcept;
  const Transform* Find(std::string_view path, Include include) const noexcept;
  // Puts it below `parent` or, without one, at the root of `scene`, which may be null.
  void Attach(Transform* parent, Scene* scene);
  void Detach() noexcept;
  void Move(Transform* parent, Scene* scene, bool keepWorldPlacement);
  void NoteMove() noexcept {
    if (isWatched_) [[unlikely]]
      ListAsMoved();
  }
  void ListAsMoved() noexcept;

  bool isWatched_ = false;  // then its parent is so, too, or is listed as moved
  Vector3 position_{0};
  Quaternion rotation_{1, 0, 0, 0};
  Vector3 scale_{1};
  Transform* parent_ = nullptr;
  SiblingList children_;
};

}  // namespace scenix
