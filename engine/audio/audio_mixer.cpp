/*
 * Makes the groups of a mixer when a search first matches their names, and keeps them in made_ so
 * that later searches give the same objects. Levels are looked up by name and changed in place.
 */
#include "engine/audio/audio_mixer.h"

#include "engine/object/register.h"

namespace scenix {

namespace {
const auto kGroup = Register<AudioGroup, Asset>().Field<&AudioGroup::mixer>();
const auto kMixer = Register<AudioMixer, DataAsset>()
                        .Field<&AudioMixer::groups>()
                        .Field<&AudioMixer::levels>()
                        .Method<&AudioMixer::FindGroups>()
                        .Method<&AudioMixer::SetLevel>()
                        .Method<&AudioMixer::GetLevel>();
}  // namespace

std::vector<Ref<AudioGroup>> AudioMixer::FindGroups(std::string_view path) {
  std::vector<Ref<AudioGroup>> found;
  for (const std::string& name : groups) {
    // Any part of the name may match, so an empty path finds every group.
    if (name.find(path) == std::string::npos) continue;
    Ref<AudioGroup>& group = made_[name];
    if (!group) {
      group = Create<AudioGroup>();
      group->SetName(name);
      group->mixer = this;
    }
    // With "Master/SFX/CV" before "Master/SFX" in the list, a search for "Master/SFX" still puts
    // the latter first, which FindGroup relies on.
    found.insert(name == path ? found.begin() : found.end(), group);
  }
  return found;
}

Ref<AudioGroup> AudioMixer::FindGroup(std::string_view path) {
  const std::vector<Ref<AudioGroup>> found = FindGroups(path);
  return found.empty() ? nullptr : found.front();
}

// Never adds a level: an unknown name changes nothing.
bool AudioMixer::SetLevel(const std::string& name, float decibels) {
  float* level = levels.Find(name);
  if (level != nullptr) *level = decibels;
  return level != nullptr;
}

float AudioMixer::GetLevel(const std::string& name) const {
  const float* level = levels.Find(name);
  if (level == nullptr) throw Error("mixer \"" + GetName() + "\" has no level \"" + name + "\"");
  return *level;
}

Event<bool>& AudioMixer::OutputChanged() {
  static Event<bool> event;
  return event;
}

void AudioMixer::OnEnd() {
  for (const auto& [name, group] : made_) DestroyImmediate(group);
}

}  // namespace scenix
