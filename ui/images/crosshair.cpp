/*
 * Lays copies of one sprite in a circle around its object and moves them outward and back as the
 * weapon spreads and fires. CreateImgs makes the arms and appends them to the images, so
 * DestroyImgs has to come before a second call. The methods for weapon events only write targets
 * and offsets. Update eases m_NowSpead, m_Alpha and m_AdditionalFireSpace towards them and hands
 * the results to SetAlphaColor and SetPosOfAllImages. Until Show sets m_bEnabled, Update keeps
 * everything at alpha 0.
 */
#include "ui/images/crosshair.h"

#include "engine/base/limits.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/math/rotation.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

namespace {
// Easing by a share of what is left creeps up on its target, so alphas this near to 0 or 1 count
// as having arrived.
constexpr float kInvisible = 0.01f;
constexpr float kOpaque = 0.99f;
}  // namespace

// Starts hidden, as m_bEnabled waits for Show. The list is emptied without destroying the objects
// in it; that is left to DestroyImgs.
void Crosshair::Awake() {
  Instance = this;
  images.clear();
  if (m_CrosshairCount <= 1) m_AdditionalFireSpace = 0;
  m_Alpha = 0;
  m_bEnabled = false;
  targetCrosshairStartSpace = crosshairStartSpace;
}

void Crosshair::CreateImgs() {
  if (!m_CrosshairSprite) return;
  if (m_CrosshairCount > 0) CheckedCount(m_CrosshairCount, "arms of a crosshair", 10'000);
  for (int i = 0; i < m_CrosshairCount; ++i) {
    const auto arm = SceneObject::Create(Format("Crosshair:{0}", i));
    arm->GetTransform()->SetParent(GetTransform(), false);
    const auto image = images.emplace_back(arm->AddComponent<UIImage>());
    image->SetSprite(m_CrosshairSprite);
    image->raycastTarget = false;
    SetPivot(image->GetRectangle(), i);
    SetPosOfImg(arm->GetTransform(), i);
    image->SetNativeSize();
  }
  if (!middleImage) return;
  middleImage->SetNativeSize();
  middleImage->GetSceneObject()->SetActive(true);
}

void Crosshair::DestroyImgs() {
  // The list is emptied before the first Destroy, so it never holds an arm that is going away. The
  // middle image is only switched off, because CreateImgs switches it on again.
  for (const Ref<UIImage>& image : std::exchange(images, {})) {
    if (image) Destroy(image->GetSceneObject());
  }
  if (middleImage) middleImage->GetSceneObject()->SetActive(false);
}

void Crosshair::Show() {
  m_bEnabled = true;
  m_AlphaTarget = 1;
}

// Clearing m_bEnabled makes the next Update set the images to alpha 0 at once. m_Alpha keeps its
// value, so a later Show goes on fading from there.
void Crosshair::Hide() {
  m_bEnabled = false;
  m_AdditionalFireSpace = 0;
  m_AlphaTarget = 0;
}

void Crosshair::OnWeaponAim() {
  m_AdditionalFireSpace = 0;
  Show();
}

// Shots add up while Update closes the gap between them: by default each adds 0.2 * 0.5 = 0.1. A
// single arm has nothing to open away from and stays at 0.
void Crosshair::OnWeaponFire() {
  m_AdditionalFireSpace =
      m_CrosshairCount > 1 ? m_AdditionalFireSpace + spaceMultiplierPerShot * 0.5f : 0;
}

void Crosshair::SpreadChange(float spread) {
  m_ImmutedSpread = spread;
}

void Crosshair::Update() {
  if (const Ref<Camera> camera = Camera::GetMain()) {
    // A screen 1080 pixels high with a field of view of 60 gives 18 pixels for a degree. Without a
    // main camera the last value stays.
    immutedSpaceMultiplier = Screen::GetSize().y / camera->fieldOfView;
  }
  if (!m_CrosshairSprite || !m_bEnabled) return SetAlphaColor(0);
  if (m_Alpha < kInvisible && m_AlphaTarget == 0) {
    m_bEnabled = false;
    return;
  }
  const float seconds = Time::Delta();
  const float fadeSpeed = m_AlphaTarget > 0.5f ? fadeInSpeed : fadeOutSpeed;
  // The speeds are shares of the remaining way per second. At the defaults and a frame of 0.02 s,
  // m_NowSpead covers 10 * 0.02 = 0.2 of its way, from 0 to 0.1 for a target of 0.5.
  const float closingSpeed = std::min(m_GunRecoverSpeed * spaceDecreaseSpeedMultiplier, maxSpace);
  m_NowSpead = Lerp(m_NowSpead, m_ImmutedSpread, crossHairChangeRate * seconds);
  m_Alpha = Lerp(m_Alpha, m_AlphaTarget, fadeSpeed * seconds);
  m_AdditionalFireSpace = Lerp(m_AdditionalFireSpace, 0.0f, closingSpeed * seconds);
  SetAlphaColor(m_Alpha > maxFadeInAlpha ? maxFadeInAlpha : m_Alpha > kOpaque ? 1 : m_Alpha);
  SetPosOfAllImages();
}

// SetPosOfImg turns an arm's y axis outward, so a pivot at y 0 puts the inner edge at the computed
// distance. A pistol's arm 0 is turned by another 90 degrees and points its x axis outward, hence
// the pivot at x 0.
void Crosshair::SetPivot(Ref<UIRectangle> arm, int i) const {
  arm->SetPivot(!isPistol ? pivot : i == 0 ? Vector2(0, 0.5f) : Vector2(0.5f, 0));
}

void Crosshair::SetPosOfImg(Ref<Transform> imgTransform, int i) const {
  // Four arms stand at 90, 180, 270 and 360 degrees from up: arm 0 towards negative x, arm 1 down.
  // The max avoids a division by zero.
  const int degrees = i * 360 / std::max(m_CrosshairCount, 1) + 90;
  const Quaternion rotation = FromEuler({0, 0, degrees});
  imgTransform->SetLocalRotation(isPistol && i == 0 ? rotation * FromEuler({0, 0, 90}) : rotation);
  const Transform& own = *GetTransform();
  // The direction leaves out the pistol's extra turn, which changes how arm 0 lies but not where
  // it stands. The object's own rotation is included, so the circle turns with it.
  const Vector3 direction = own.GetRotation() * (rotation * Vector3(0, 1, 0));
  const float distance =
      m_AdditionalFireSpace + crosshairStartSpace + m_NowSpead * immutedSpaceMultiplier;
  imgTransform->SetPosition(own.GetPosition() + direction * distance);
}

void Crosshair::SetPosOfAllImages() const {
  // Both bounds are needed, since m_CrosshairCount can be changed after the arms were made. A
  // missing arm is skipped without shifting the angles of the others.
  for (int i = 0; i < m_CrosshairCount && i < std::ssize(images); ++i) {
    if (images[i]) SetPosOfImg(images[i]->GetTransform(), i);
  }
}

void Crosshair::SetAlphaColor(float alpha) const {
  for (const Ref<UIImage>& image : images) {
    if (image) image->SetAlpha(alpha);
  }
  if (middleImage) middleImage->SetAlpha(alpha);
}

namespace {
const auto kCrosshair = Register<Crosshair, Component>()
                            .Field<&Crosshair::Instance>()
                            .Field<&Crosshair::middleImage>()
                            .Field<&Crosshair::maxSpace>()
                            .Field<&Crosshair::pivot>()
                            .Field<&Crosshair::spaceMultiplierPerShot>()
                            .Field<&Crosshair::spaceDecreaseSpeedMultiplier>()
                            .Field<&Crosshair::fadeInSpeed>()
                            .Field<&Crosshair::fadeOutSpeed>()
                            .Field<&Crosshair::maxFadeInAlpha>()
                            .Field<&Crosshair::crosshairScaleWidth>()
                            .Field<&Crosshair::crosshairScaleHeight>()
                            .Field<&Crosshair::crosshairStartSpace>()
                            .Field<&Crosshair::immutedSpaceMultiplier>()
                            .Field<&Crosshair::m_CrosshairSprite>()
                            .Field<&Crosshair::m_AlphaTarget>()
                            .Field<&Crosshair::m_Alpha>()
                            .Field<&Crosshair::m_bEnabled>()
                            .Field<&Crosshair::images>()
                            .Field<&Crosshair::m_CrosshairCount>()
                            .Field<&Crosshair::m_AdditionalFireSpace>()
                            .Field<&Crosshair::m_ImmutedSpread>()
                            .Field<&Crosshair::m_NowSpead>()
                            .Field<&Crosshair::m_GunRecoverSpeed>()
                            .Field<&Crosshair::targetCrosshairStartSpace>()
                            .Field<&Crosshair::isPistol>()
                            .Field<&Crosshair::crossHairChangeRate>()
                            .Method<&Crosshair::CreateImgs>()
                            .Method<&Crosshair::DestroyImgs>()
                            .Method<&Crosshair::Show>()
                            .Method<&Crosshair::Hide>()
                            .Method<&Crosshair::OnWeaponAim>()
                            .Method<&Crosshair::OnWeaponFire>()
                            .Method<&Crosshair::SpreadChange>();
}  // namespace

// This is a member because the steps are private and can't be named from the namespace above.
const bool Crosshair::kSteps = Extend<Crosshair>()
                                   .Step<&Crosshair::SetPivot>()
                                   .Step<&Crosshair::SetPosOfImg>()
                                   .Step<&Crosshair::SetPosOfAllImages>()
                                   .Step<&Crosshair::SetAlphaColor>();

}  // namespace Druv::UI
