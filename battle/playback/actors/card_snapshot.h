#pragma once

#include <string>
#include <vector>

#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_config.h"
#include "battle/presentation/effects/look_snapshot.h"

namespace Druv::Battle {

// All that skills and scripts change of a model, at one moment: its place, its materials' values,
// its points and its CardState. A card keeps one of how it was made, and a role one of how loading
// left its model. Nobody has to know what happened in between.
class CardSnapshot {
 public:
  explicit CardSnapshot(Card& card);  // gives its meshes materials of their own
  // The animator begins anew. Does nothing when the card has ended.
  void Restore() const;

 private:
  struct MaterialValues {
    scenix::Ref<scenix::Material> material;
    scenix::PropertyBlock values;
    std::vector<std::string> keywords;
    int renderQueue;
  };

  static std::vector<MaterialValues> ValuesOf(const Card& card);

  scenix::Ref<Card> card_;
  std::vector<MaterialValues> materials_;  // before `look_`, which has to find the own ones
  LookSnapshot look_;
  CardState state_;
  CardOffsets offsets_;
  float speed_;
};

}  // namespace Druv::Battle
