#pragma once

#include <vector>

#include "engine/draw/sprite.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

// Arms in a circle around a middle image. They stand as far out as the weapon spreads, open with
// each shot and close again, and fade in.
class Crosshair : public scenix::Component {
 public:
  static inline scenix::Ref<Crosshair> Instance;  // the one made last

  void CreateImgs();
  void DestroyImgs();
  void Show();
  void Hide();
  void OnWeaponAim();
  void OnWeaponFire();
  void SpreadChange(float spread);

  void Awake() override;
  void Update() override;

  scenix::Ref<scenix::UIImage> middleImage;
  float maxSpace = 50;  // the fastest that the arms close
  scenix::Vector2 pivot{0};
  float spaceMultiplierPerShot = 0.2f;
  float spaceDecreaseSpeedMultiplier = 0.3f;
  float fadeInSpeed = 0.5f;
  float fadeOutSpeed = 0.5f;
  float maxFadeInAlpha = 1;
  float crosshairScaleWidth = 15;
  float crosshairScaleHeight = 4;
  float crosshairStartSpace = 5;     // of the arms from the middle, at rest
  float immutedSpaceMultiplier = 1;  // pixels for a degree of spread
  scenix::Ref<scenix::Sprite> m_CrosshairSprite;
  float m_AlphaTarget = 0;
  float m_Alpha = 0;
  bool m_bEnabled = false;
  std::vector<scenix::Ref<scenix::UIImage>> images;
  int m_CrosshairCount = 4;
  float m_AdditionalFireSpace = 0;
  float m_ImmutedSpread = 0.5f;  // what m_NowSpead follows
  float m_NowSpead = 0;
  float m_GunRecoverSpeed = 0.5f;
  float targetCrosshairStartSpace = 0;
  bool isPistol = false;
  float crossHairChangeRate = 10;

 private:
  static const bool kSteps;

  void SetPivot(scenix::Ref<scenix::UIRectangle> arm, int i) const;
  void SetPosOfImg(scenix::Ref<scenix::Transform> imgTransform, int i) const;
  void SetPosOfAllImages() const;
  void SetAlphaColor(float alpha) const;
};

}  // namespace Druv::UI
