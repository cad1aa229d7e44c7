#pragma once

#include <vector>

#include "engine/tween/tween.h"

namespace global {

// Puts its active children on an arc, evenly to both sides of a direction. Angles are degrees.
class CircleLayoutGroup : public scenix::Component {
 public:
  enum class Dir { right, up, left, down };

  float GetAngle(int index, int count) const;
  scenix::Vector2 GetPositionByAngle(float angle) const;
  scenix::Vector2 GetPosition(int index, int count) const;

  void ResetTransformList();
  void RefreshPosition();
  // To where the entry begins.
  void ResetToOriginPos();
  void SetOriginPos(const scenix::Ref<scenix::Transform>& trans);

  // The children fly along the arc to their places, the last one first. `callback` comes when all
  // have arrived; not without children, and not after another call or ClearTweens.
  void PlayTween(const scenix::Delegate<void()>& callback);
  void ClearTweens();

  void OnDestroy() override;

  float radius = 2;
  float spacingAngle = 0.5f;
  scenix::Vector2 scale{1};
  float centerOffset = 0;  // toward the direction
  Dir direction = Dir::down;
  bool isFadeItem = true;
  float delay = 0.05f;  // real seconds from one child's start to the next
  float duration = 0.1f;

 private:
  static constexpr float ORIGIN_ANGLE = -90;

  void FlyIn(const scenix::Ref<scenix::Transform>& child, float angle,
             const scenix::Delegate<void()>& arrived);

  int completedTweens = 0;
  std::vector<scenix::Ref<scenix::Transform>> childTransforms;
  std::vector<scenix::Tween::Handle> tweens;
};

}  // namespace global
