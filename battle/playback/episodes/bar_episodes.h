#pragma once

#include "battle/playback/episodes/buff_operation.h"
#include "battle/playback/episodes/episode.h"

// Steps that change the bar of the actor `caster` and are over at once. Without the actor or its
// bar they show nothing.
namespace Druv::Battle {

class EpisodeHud : public Episode {
 public:
  void Play(bool main) override;

  uint32_t from = 0;
  uint32_t caster = 0;
  int32_t deltaHP = 0;
  int32_t deltaMP = 0;
  int32_t deltaSP = 0;
  int32_t dmg = 0;
};

class EpisodeHp : public Episode {
 public:
  void Play(bool main) override;

  uint32_t caster = 0;
  double hp = 0;
};

class EpisodeMaxHp : public Episode {
 public:
  void Play(bool main) override;

  uint32_t caster = 0;
  double maxhp = 0;
};

// Adds or removes one count of an icon. A removal is told to the scripts as
// "removeBuff#caster#buffId", also when there is no such actor.
class EpisodeBuffIcon : public Episode {
 public:
  void Play(bool main) override;
  virtual void AddBuff() = 0;
  virtual void RemoveBuff() = 0;

  uint32_t caster = 0;
  int32_t buffId = 0;
  std::string icon;
  BuffOperation operation = BuffOperation::Default;

 protected:
  void ReportRemoval() const;
};

// One icon for each buff.
class EpisodeBuffHud : public EpisodeBuffIcon {
 public:
  void AddBuff() override;
  void RemoveBuff() override;
};

// One for each buff and icon name.
class EpisodeBuffArrayHud : public EpisodeBuffIcon {
 public:
  void AddBuff() override;
  void RemoveBuff() override;

  int32_t buffLevel = 0;  // only kept
};

}  // namespace Druv::Battle
