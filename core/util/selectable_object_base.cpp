/*
 * Plays a short swell when an object is touched and tells listeners at its start and end. Awake
 * records the resting scale, on which each animation is based. OnTouched keeps at most one routine
 * going through `_currentCoroutine`, and OnDisable stops it, so its closing report doesn't come.
 */
#include "core/util/selectable_object_base.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/transform.h"

namespace Druv::Common {

using scenix::Vector3;

void SelectableObjectBase::Awake() {
  _originScale = GetTransform()->GetLocalScale();
}

void SelectableObjectBase::OnDisable() {
  StopRoutine(_currentCoroutine);
  _currentCoroutine = {};
}

void SelectableObjectBase::OnTouched() {
  if (onTouchedDown) onTouchedDown(_objectId);
  // Without a listener for the end there is no animation either; `onTouchedDown` has been called
  // by then.
  if (!onTouch) return;
  StopRoutine(_currentCoroutine);
  // The peak is one size for all three axes, taken from x: a resting scale of 2 gives 2.4.
  _currentCoroutine = StartRoutine(ObjectTouched(0.2f, 1.2f * _originScale.x));
}

scenix::Routine SelectableObjectBase::ObjectTouched(float fTime, float scale) {
  scenix::Log::Info("0SelectableObject ObjectTouched:{0}", _objectId);
  const Vector3 peak(scale);
  const float half = fTime / 2;
  for (float t = scenix::Time::Delta(); t <= fTime; t += scenix::Time::Delta()) {
    // With `fTime` 0.2, half is 0.1. At t = 0.05 the part is 0.5 on the way up, at t = 0.15 it is
    // 0.5 on the way down.
    const float part = t <= half ? t / half : (t - half) / half;
    const Vector3 from = t <= half ? _originScale : peak;
    const Vector3 to = t <= half ? peak : _originScale;
    GetTransform()->SetLocalScale(glm::mix(from, to, std::clamp(part, 0.0f, 1.0f)));
    co_await scenix::NextFrame();
  }
  // Frames rarely land on `fTime` exactly, so the loop can end a little short of the resting size.
  GetTransform()->SetLocalScale(_originScale);
  scenix::Log::Info("SelectableObject ObjectTouched:{0}", _objectId);
  // Asked again, because the listener may have been taken away during the frames in between.
  if (onTouch) onTouch(_objectId);
}

static const auto kSelectableObjectBase =
    scenix::Register<SelectableObjectBase, scenix::Component>()
        .Field<&SelectableObjectBase::onTouch>()
        .Field<&SelectableObjectBase::onTouchedDown>()
        .Property<&SelectableObjectBase::GetObjectId, &SelectableObjectBase::SetObjectId>(
            "ObjectId")
        .Method<&SelectableObjectBase::OnTouched>()
        .Method<&SelectableObjectBase::ObjectTouched>();

}  // namespace Druv::Common
