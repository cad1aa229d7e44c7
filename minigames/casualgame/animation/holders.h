/*
 * Declares data holders for animation: clips with a position and rotation under names, one state
 * transition, and a list of objects. Only the clip holder has methods of its own, as its
 * dictionary needs a step after loading.
 */
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/animation/states.h"
#include "minigames/casualgame/collections/u_dictionary.h"

// Components that only hold what a scene has set, for scripts.
namespace CasualGame::lib_Pelvar::Helper {

struct ClipWithRootMotion {
  scenix::ClipTransition clip;
  scenix::Vector3 localPosition{0};
  scenix::Vector3 localEulerAngles{0};
};

class TulmClipTransition : public scenix::Component {
 public:
  using Clips = TulmG::UDictionary<std::string, ClipWithRootMotion>;
  // Starts as an empty dictionary but may be replaced, even by null, so both methods check it.
  scenix::SharedRef<Clips> clipDict = std::make_shared<Clips>();

  std::optional<ClipWithRootMotion> GetByName(const std::string& clipName) const;
  void OnLoaded() override;
};

class TulmITransition : public scenix::Component {
 public:
  scenix::Ref<scenix::StateTransition> transition;
};

class TulmListRefer : public scenix::Component {
 public:
  std::vector<scenix::Ref<scenix::Object>> refers;
};

}  // namespace CasualGame::lib_Pelvar::Helper
