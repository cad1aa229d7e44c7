#pragma once

#include <string>
#include <vector>

#include "engine/animation/animation_event.h"
#include "engine/asset/asset.h"
#include "engine/math/curve.h"

namespace scenix {

struct FieldInfo;

// One value that a clip moves: a number, flag, vector or colour that is registered for a component.
//   {"path": "Body/Label", "property": "localPosition", "curves": [{}, {"keys": [...]}]}
struct AnimationChannel {
  std::string path;       // from the animated object down; empty for itself
  std::string component;  // a class name; empty for the transform
  std::string property;   // or "active", for the object's own flag
  // One for each number of the value. A number whose curve has no keys stays as it is.
  std::vector<Curve> curves;
};

// Values over time, and events. Many objects play one clip at once.
class AnimationClip : public DataAsset {
 public:
  std::vector<AnimationChannel> channels;
  std::vector<AnimationEvent> events;
  bool loop = false;
  float duration = 0;  // 0: up to the last key or event

  float GetLength() const;
  void AddEvent(const AnimationEvent& event) { events.push_back(event); }

  // Gives `root` and what is below it the values at `time`. What it lacks is passed over.
  void Sample(const Ref<SceneObject>& root, float time) const;

  // Samples at `to` and sends the events from `from` up to, but without, `to`; with the end of a
  // clip that doesn't loop also those at the end. The times count on through the loops.
  void Play(const Ref<SceneObject>& root, double from, double to) const;

 private:
  // What a channel's names stand for; both null when it is about the object's flag, or wrong.
  struct Target {
    const Class* component = nullptr;
    const FieldInfo* field = nullptr;
  };
  Target Resolve(const AnimationChannel& channel) const;

  mutable std::vector<Target> targets_;  // by channel, from its first sample on
};

}  // namespace scenix
