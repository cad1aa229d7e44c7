#pragma once

#include <string_view>
#include <vector>

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {

// Place of a scene object, relative to its parent, and its children. Reading a value twice without
// a change in between gives identical bits.
class Transform final : public Component {
 public:
  const Vector3& GetLocalPosition() const noexcept { return position_; }
  const Quaternion& GetLocalRotation() const noexcept { return rotation_; }
  const Vector3& GetLocalScale() const noexcept { return scale_; }
  void SetLocalPosition(const Vector3& position);
  void SetLocalRotation(const Quaternion& rotation);  // brought to unit length
  void SetLocalScale(const Vector3& scale);

  Vector3 GetPosition() const;
  Quaternion GetRotation() const;
  Vector3 GetLossyScale() const;
  void SetPosition(const Vector3& position);
  void SetRotation(const Quaternion& rotation);

  // Degrees, applied z, then x, then y; read back within [0, 360).
  Vector3 GetEulerAngles() const;
  Vector3 GetLocalEulerAngles() const;
  void SetEulerAngles(const Vector3& degrees);
  void SetLocalEulerAngles(const Vector3& degrees);

  Vector3 GetForward() const;
  Vector3 GetUp() const;
  Vector3 GetRight() const;
  Matrix4 GetLocalToWorld() const;
  Matrix4 GetWorldToLocal() const;
  Vector3 TransformPoint(const Vector3& local) const;
  Vector3 InverseTransformPoint(const Vector3& world) const;

  Ref<Transform> GetParent() const noexcept { return parent_; }
  // An absent parent moves the object to the root of its scene. With `keepWorldPlacement` the local
  // values change so that the object stays where it is; else they stay as they are.
  void SetParent(Ref<Transform> parent, bool keepWorldPlacement = true);

  size_t GetChildCount() const noexcept { return children_.size(); }
  Ref<Transform> GetChild(size_t index) const;
  int GetSiblingIndex() const;
  void SetSiblingIndex(int index);
  void SetAsFirstSibling() { SetSiblingIndex(0); }
  void SetAsLastSibling() { SetSiblingIndex(INT32_MAX); }

  // A descendant by relative path ("a/b/c"), inactive ones included; itself for an empty path.
  Ref<Transform> Find(std::string_view path) const;

 private:
  friend class SceneObject;
  friend class Scene;

  Vector3 position_{0};
  Quaternion rotation_{1, 0, 0, 0};
  Vector3 scale_{1};
  Transform* parent_ = nullptr;
  std::vector<Transform*> children_;
};

}  // namespace scenix
