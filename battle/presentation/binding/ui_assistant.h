#pragma once

#include <string>

#include "engine/base/event.h"
#include "engine/base/ordered_map.h"
#include "engine/timeline/director.h"
#include "engine/timeline/timeline.h"

namespace scenix {
class AudioSource;
}

namespace Druv::Battle {

class BattleActorNode;

// Shows a skill outside of battles, on one node. There are no targets, so only the tracks that can
// act on the caster alone are bound; a track is known by its exact class.
class UIAssistant : public scenix::Component {
 public:
  using EventHandler = scenix::Delegate<void(const std::string& name)>;

  using BindingHandler =
      scenix::Delegate<void(const scenix::TimelineOutput& binding, scenix::Ref<UIAssistant> show)>;

  // Takes the place of a show that runs, which gets no "PlayEnd" of its own.
  void Play(scenix::Ref<scenix::Timeline> timeline);
  void Stop();  // without "PlayEnd"
  bool IsPlaying() const;
  void RegisterHandler(const EventHandler& handler);  // for good

  // On the component's own director, whichever is given.
  void Bind(scenix::Ref<scenix::Director> ignored, scenix::Ref<scenix::Timeline> timeline);
  scenix::Routine PlayWork();

  static const scenix::OrderedMap<const scenix::Class*, BindingHandler> bindings;

  scenix::Ref<scenix::Director> director;
  scenix::Ref<BattleActorNode> node;
  scenix::Ref<scenix::AudioSource> audioSource;
  scenix::EventOf<EventHandler> onEvent;  // "PlayBegin" and "PlayEnd"
  scenix::RoutineHandle routine;
};

}  // namespace Druv::Battle
