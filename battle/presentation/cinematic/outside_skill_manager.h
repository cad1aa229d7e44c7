#pragma once

#include <memory>
#include <string>
#include <vector>

#include "battle/presentation/cinematic/cinematic_player.h"
#include "battle/presentation/cinematic/skill_name.h"
#include "engine/base/ordered_map.h"

namespace Druv::UI {
class PrefabAssets;
class SpriteAssets;
}  // namespace Druv::UI

namespace Druv::Battle {

// What the two managers of ultimate skills share: the cinematic, and a banner with the skill's name
// while which all but the caster are grey. What banners show is set before the battle and kept by
// the class until any of its managers is cleared; the first data for a key stays.
class OutsideSkillManagerBase : public CinematicPlayer {
 public:
  using Info = scenix::SharedRef<SkillNameInfo>;
  using Text = const std::string&;
  using Colors = const std::vector<scenix::Color>&;

  static constexpr uint32_t kNoEditor = 100;
  static constexpr char kSmallBanner[] = "skillinfo_small";  // it follows the caster's bar

  void SetHighLight(const scenix::SharedRef<Role>& targetRole, bool isActive) const;

  uint32_t skillEditorCaster = kNoEditor;  // the attacker, in the scene where skills are tried
  scenix::Ref<UI::SpriteAssets> backgrounds;
  scenix::Ref<UI::PrefabAssets> skillNamePrefabs;

 protected:
  static Info MakeInfo(uint32_t casterID, Text name, Colors keyColor, Text imageName);
  // Gives `info` its banner, not yet started, and answers the caster. Null when there is none.
  scenix::SharedRef<Role> PlaceBanner(SkillNameInfo& info, Text objectName) const;
  static void RemoveBanner(SkillNameInfo& info);
  void EndHighLight(uint32_t casterID) const;
  template <class Cache>
  void EndShows(const Cache& cache);  // its banners with their highlight, and the cinematic
};

// The one that timelines drive. It has one banner for each caster.
class BattleOutsideSkillManager : public OutsideSkillManagerBase {
 public:
  static void SetSkillInfoData(uint32_t casterID, Text name, Colors keyColor, Text imageName);
  // A caster without data is reported; where skills are tried, a sample is shown.
  void ShowSkillInfo(uint32_t casterID, Text objectName);
  void RemoveSkillInfoData(uint32_t casterID);  // the banner; its data stays

  void Reset() override;
  void Clear() override;

  static inline scenix::OrderedMap<uint32_t, Info> skillInfoCache;
};

// Has a banner for each skill of each caster. The scripts drive its cinematic.
class BattleOutsideSkillManagerNew : public OutsideSkillManagerBase {
 public:
  static void SetSkillInfoData(uint32_t casterID, Text res, Text name, Colors keyColor,
                               Text imageName);
  void ShowSkillInfo(uint32_t casterID, Text res, Text objectName);  // nothing without data
  void RemoveSkillInfoData(uint32_t casterID, Text res);             // the banner; its data stays

  void Reset() override;
  void Clear() override;

  static inline scenix::OrderedMap<std::string, Info> skillInfoCache;  // by "res_caster"
};

}  // namespace Druv::Battle
