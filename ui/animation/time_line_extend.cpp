/*
 * Binds animators, named by scripts, to the outputs of a timeline before it plays.
 * AddAssetOutPutAnimatorParam finds the director and collects the animators in m_BaseDic; Play
 * then applies them through SetPlayableOutPut, once until another is added. OnTimeLineEvent passes
 * its text to the last callback given.
 */
#include "ui/animation/time_line_extend.h"

#include "core/logging/trace_log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::UI {

void TimeLineExtend::AddAssetOutPutAnimatorParam(const std::string& streamName,
                                                 scenix::Ref<scenix::Transform> animatorTr,
                                                 const EventCallback& callback) {
  if (streamName.empty()) return;
  // Done before the transform is checked, so a call with just a name already finds the director
  // that Play needs.
  if (!m_TimelineDirector) m_TimelineDirector = GetSceneObject()->GetComponent<scenix::Director>();
  if (!animatorTr) return;
  if (callback) m_EventCallBack = callback;
  if (m_BaseDic.Contains(streamName)) {
    throw scenix::Error("\"" + GetName() + "\" has an animator for \"" + streamName + "\" already");
  }
  m_BaseDic.Set(streamName, animatorTr->GetSceneObject()->GetComponent<scenix::Animator>());
  // Makes the next Play bind again, with the new animator included.
  m_IsSetPlayableOutPut = false;
}

// What the director has bound already stays bound; only the names and the callback are dropped.
void TimeLineExtend::ClearAssetOutPutParam() {
  m_EventCallBack = nullptr;
  m_BaseDic = {};
}

void TimeLineExtend::SetPlayableOutPut() {
  for (const scenix::TimelineOutput& output : m_TimelineDirector->GetTimeline()->GetOutputs()) {
    // An output whose name isn't in the map keeps the binding it has.
    if (const auto* animator = m_BaseDic.Find(output.streamName)) {
      m_TimelineDirector->SetBinding(output.sourceObject, *animator);
    }
  }
  m_IsSetPlayableOutPut = true;
}

void TimeLineExtend::Play() {
  if (!m_TimelineDirector) {
    Base::TraceLog::PrintError("m_TimelineDirector is null");
    return;
  }
  if (!m_IsSetPlayableOutPut) SetPlayableOutPut();
  m_TimelineDirector->Play();
}

void TimeLineExtend::OnTimeLineEvent(const std::string& Param) {
  if (m_EventCallBack) m_EventCallBack(Param);
}

namespace {
using Self = TimeLineExtend;
const auto kExtend = scenix::Register<Self, scenix::Component>()
                         .Field<&Self::m_TimelineDirector>()
                         .Method<&Self::AddAssetOutPutAnimatorParam>()
                         .Method<&Self::ClearAssetOutPutParam>()
                         .Method<&Self::SetPlayableOutPut>()
                         .Method<&Self::Play>()
                         .Method<&Self::OnTimeLineEvent>();
}  // namespace

}  // namespace Druv::UI
