/*
 * Plays a single clip on its object: Begin makes a clip the current one, and each frame Advance
 * moves the time on and lets the clip set its values and send its events. A search by name tries
 * the main clip before the others. Disabling forgets the current clip and its time.
 */
#include "engine/animation/animation.h"

#include <utility>

#include "engine/animation/animation_clip.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

bool Animation::Play() {
  return Begin(clip);
}

bool Animation::Play(std::string_view name) {
  if (clip && clip->GetName() == name) return Begin(clip);
  for (const Ref<AnimationClip>& each : clips) {
    if (each && each->GetName() == name) return Begin(each);
  }
  return false;
}

bool Animation::Begin(const Ref<AnimationClip>& next) {
  if (!next) return false;
  // The exchange yields the clip played before. After Stop that is null, so the same clip starts
  // at 0 again.
  if (std::exchange(playing_, next) != next) time_ = 0;
  return true;
}

void Animation::Stop() noexcept {
  playing_ = nullptr;
  time_ = 0;
}

void Animation::OnEnable() {
  Animated::OnEnable();
  // A clip that Play was given before the component was enabled is kept.
  if (playAutomatically && !playing_) Play();
}

void Animation::OnDisable() {
  Animated::OnDisable();
  Stop();
}

void Animation::Advance() {
  const AnimationClip* current = playing_.Get();
  if (current == nullptr) return;
  const double from = time_;
  const double to = time_ += Time::Delta();
  // Stop clears playing_ and time_, so the clip and both times are held in locals. At length 1, a
  // step from 0.9 to 1.15 still sets the last pose and sends the last events.
  if (!current->loop && to >= current->GetLength()) Stop();  // first: an event may play the next
  current->Play(GetSceneObject(), from, to);
}

static const auto kAnimation = Register<Animation, Component>()
                                   .Field<&Animation::clip>()
                                   .Field<&Animation::clips>()
                                   .Field<&Animation::playAutomatically>()
                                   .Property<&Animation::IsPlaying>("isPlaying")
                                   .Method<Overload<bool()>(&Animation::Play)>()
                                   .Method<Overload<bool(std::string_view)>(&Animation::Play)>()
                                   .Method<&Animation::Stop>()
                                   .Method<&Animation::Rewind>();

}  // namespace scenix
