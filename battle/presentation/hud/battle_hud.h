#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "battle/playback/actors/role_data.h"
#include "battle/presentation/hud/hud_style.h"
#include "engine/base/ordered_map.h"
#include "engine/scene/component.h"

namespace scenix {
class Camera;
class Material;
class UIGraphic;
class UIImage;
class UIRectangle;
class UIText;
enum class Axis;
}  // namespace scenix

namespace GenericObjectPool {
class GameObjectInfo;
}

namespace Druv::UI {
class SpriteSwitcher;
}

namespace Druv::Battle {

class BattleActorNode;
class BattleHudManager;
class Role;

// The bar of one slot of the layout, which follows its actor on screen: health with a second bar
// that lags behind, energy (mp), shield (sp), level, faction and buff icons.
//
// It keeps the shown values itself; hits leave `data` as it is, and ResetHud shows that again.
// What changes a value throws NullReference while it has no data.
class BattleHud : public scenix::Component {
 public:
  using Direction = BattleHudStyle::Direction;
  using Image = scenix::Ref<scenix::UIImage>;
  using Rectangle = scenix::Ref<scenix::UIRectangle>;
  using Pooled = scenix::SharedRef<GenericObjectPool::GameObjectInfo>;
  using Text = const std::string&;

  enum class ShowModel { Unknown = 0, Always = 1, Trigger = 2 };  // Trigger: only while it blinks

  // A graphic that blinks at low health; without a `material`, with a copy of its own one.
  struct GraphicShowType {
    ShowModel showModel = ShowModel::Unknown;
    scenix::Ref<scenix::UIGraphic> graphic;
    scenix::Ref<scenix::Material> defMaterial;
    scenix::Ref<scenix::Material> material;
  };

  // Moves the shield's image in the direction Fill. While health and shield fit into the bar, it
  // lies behind the health and sticks out; else it covers the far end.
  struct ImageFillHelp {
    void UpdateFill();

    float animateMaxLimit = 2;
    float horizontalChangeOriginLimit = 1;  // the health's share
    float fillTarget = 0;                   // the shares of both
    float curFillAmount = 0;
    float fillAmount = 0;  // as last given to the image
    float animateSpeed = 1;
    Image image;
  };

  struct BuffIcon {
    Pooled icon;
    int32_t count = 0;
  };

  void Start() override;
  void Update() override;
  void OnDisable() override;
  virtual void Init();

  void SetData(const scenix::SharedRef<BattleHudData>& hudData);  // null takes it away
  bool HasData() const;
  void SetIsSkipResetHud(bool value);
  bool GetIsSkipResetHud() const;
  void NotifyDead();  // removes the icons
  void Clear();       // gives back all that it has from pools

  virtual void SetScale(const scenix::Vector3& scale);
  void SetBarColor(const scenix::Color& color);
  void SetAlpha(float alpha);
  void UpdateLevel(int32_t text);
  void UpdateFaction(Text faction);
  void UpdateHudPosition();
  void SetActorTrans();  // has no effect

  // ---- The bars (hud_bars.cpp) ----

  Direction GetDirection() const;
  virtual void ResetHud();  // shows `data`
  void ResetHudHorizontal();
  void ResetHudVertical();
  void ResetHudFill();
  void ResetSp();

  // Health arrives in single points, also when the bar holds it in thousands.
  virtual void AnimateHp(int32_t deltaHp, uint32_t from, uint32_t caster, int32_t dmg);
  virtual void AnimateMp(int32_t deltaMp);
  virtual void AnimateSp(int32_t deltaSp);
  // These two also change `data`. A higher maximum raises the health by the same amount; a lower
  // one takes only what lies above it.
  void ModifyHp(uint32_t caster, double newHp);
  void ModifyMaxHp(uint32_t caster, double newMaxHp);
  void UpdateSpActive();

  static double Clamp(double value, double min, double max);
  float MoveTowards(float current, float target, float delta) const;
  // One frame's step each.
  void AnimateWidth(Rectangle bar, float fullWidth, float target);
  void AnimateHeight(Rectangle bar, float fullHeight, float target);
  void AnimateFill(Image image, float target);
  void UpdateSpFill();
  void SetWidth(Rectangle bar, float target);
  void SetHeight(Rectangle bar, float target);
  void UpdateBgFill(Image img);
  scenix::Routine DelaySetImageFill(Image img);

  // ---- Full energy and low health (hud_effects.cpp) ----

  void RefreshMpEffect();  // raises OnBattleMpMaxCallback when the effect appears
  void RefreshHpEffect();
  void RefreshHPWarningEffect();
  void RefreshHPWarningBlink();

  // ---- Buff icons, each with a count that shows from 2 on (hud_buffs.cpp) ----

  void AddBuff(const scenix::SharedRef<Role>& role, int32_t buffID, Text icon);
  void RemoveBuff(uint32_t roleID, int32_t buffID);
  void ClearAllBuff();
  void AddBuffArray(const scenix::SharedRef<Role>& role, int32_t buffID, Text icon);
  void RemoveBuffArray(uint32_t roleID, int32_t buffID, Text icon);
  void ClearAllBuffArray();
  // An empty `icon` leaves the sprite as it is.
  void UpdateBuffGo(scenix::Ref<scenix::SceneObject> buff, Text icon, int32_t count);
  void UpdateBuffGoArray(scenix::Ref<scenix::SceneObject> buff, Text icon, int32_t count);

  static inline int32_t BattleHudVersion = 1;

  // Authored. A background's size is that of the full bar. The shield and what follows may be
  // absent.
  Direction directionOverride = Direction::Default;
  scenix::Ref<scenix::Transform> root;  // of effects and skill texts
  Image hp_bg, hp_di, hp_bar, mp_bg, mp_bar, sp_bg, sp_bar;
  scenix::Ref<scenix::UIText> level;
  scenix::Ref<UI::SpriteSwitcher> Race;
  scenix::Ref<scenix::Transform> buffList;  // when the manager has no row for the position
  std::vector<GraphicShowType> hpBlinkGraphics;
  float waitHpShowTime = 0.5f;               // before the lagging bar follows, in Fill
  scenix::Ref<BattleHudManager> manager;     // else the hub's
  scenix::Ref<scenix::Camera> BattleCamera;  // likewise

  scenix::SharedRef<BattleHudData> data;
  scenix::Ref<BattleActorNode> actorNode;
  double hp = 0;
  float mp = 0, sp = 0;
  float hp_size = 0, mp_size = 0, sp_size = 0;  // where the bars go: canvas units, or shares
  bool isSkipResetHud = false;                  // the manager's reset leaves the bars as they are
  scenix::OrderedMap<uint32_t, scenix::OrderedMap<int32_t, BuffIcon>> buffs;  // by role and buff
  scenix::OrderedMap<int32_t, scenix::OrderedMap<std::string, BuffIcon>> buffsArray;
  Pooled effect;
  Pooled hpWarningEffect;

 protected:
  const BattleHudStyle& Style() const;
  BattleHudData& Data() const;
  double ToBarUnits(double points) const;

  bool isBoss = false;  // it stays where it is

 private:
  using Redraw = void (BattleHud::*)(scenix::Ref<scenix::SceneObject>, Text, int32_t);

  // The remembered materials of a blinking graphic.
  struct Blink {
    scenix::Ref<scenix::Material> defMaterial;
    scenix::Ref<scenix::Material> material;
    bool isCopy = false;
  };

  void ResetSizes(scenix::Axis axis);
  float SizeFor(float share, Image background) const;
  void FollowShares();
  void MoveBars();
  void MoveBar(Image bar, Image background, float target);

  bool IsHpLow() const;
  void BeginBlink(const GraphicShowType& entry);
  void EndBlink();
  void ClearEffects();

  template <class Key>
  void AddIcon(scenix::OrderedMap<Key, BuffIcon>& icons, const Key& key, const Role& role,
               Text icon, Text iconOfRepeat, Redraw redraw);
  template <class Key>
  void RemoveIcon(scenix::OrderedMap<Key, BuffIcon>* icons, const Key& key, Redraw redraw);

  Rectangle rect;
  ImageFillHelp spFillHelp;
  bool isRefresh = true;  // false while the lagging bar's routine runs
  bool isHpBlinking = false;
  scenix::OrderedMap<scenix::Ref<scenix::UIGraphic>, Blink> hpBlinkDefSetting;
  bool isDeltaInBarUnits_ = false;  // during the AnimateHp of ModifyMaxHp
};

}  // namespace Druv::Battle
