#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/base/event.h"
#include "engine/base/ordered_map.h"

namespace scenix {

class AudioMixer;

// Where sources send their sound. It is named by its path and ends with its mixer.
class AudioGroup final : public Asset {
 public:
  Ref<AudioMixer> mixer;
};

// Groups of sounds, and the levels that the game may set. Main thread.
class AudioMixer final : public DataAsset {
 public:
  // Those whose path has `path` in it; the one of exactly this path comes first.
  std::vector<Ref<AudioGroup>> FindGroups(std::string_view path);
  Ref<AudioGroup> FindGroup(std::string_view path);  // the first of them; may be absent

  bool SetLevel(const std::string& name, float decibels);  // false when it has no such level
  float GetLevel(const std::string& name) const;           // throws Error then

  // Raised when the phone's sound output is set up anew: with true for another device.
  static Event<bool>& OutputChanged();

  std::vector<std::string> groups;  // "Master", "Master/BGM"
  OrderedMap<std::string, float> levels;

 protected:
  void OnEnd() override;

 private:
  OrderedMap<std::string, Ref<AudioGroup>> made_;
};

}  // namespace scenix
