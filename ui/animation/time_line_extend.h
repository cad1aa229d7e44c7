#pragma once

#include <string>

#include "engine/animation/animator.h"
#include "engine/base/ordered_map.h"
#include "engine/timeline/director.h"

namespace Druv::UI {

// Lets one authored timeline move objects that scripts made: they name an animator for each of its
// outputs, and hear its events. It stands beside the director.
class TimeLineExtend : public scenix::Component {
 public:
  using EventCallback = scenix::Delegate<void(const std::string& param)>;

  // Without a name or a transform it adds nothing, and without a callback the former one stays.
  // Throws Error for a name that it has already.
  void AddAssetOutPutAnimatorParam(const std::string& streamName,
                                   scenix::Ref<scenix::Transform> animatorTr,
                                   const EventCallback& callback);
  void ClearAssetOutPutParam();
  void SetPlayableOutPut();
  void Play();
  void OnTimeLineEvent(const std::string& Param);

  scenix::Ref<scenix::Director> m_TimelineDirector;

 private:
  scenix::OrderedMap<std::string, scenix::Ref<scenix::Animator>> m_BaseDic;
  bool m_IsSetPlayableOutPut = false;
  EventCallback m_EventCallBack;
};

}  // namespace Druv::UI
