/*
 * Puts sprites from a component's own list on the object it sits on. SpritePools only hands them
 * out, SpriteSwitcher shows a chosen one on the image or the sprite renderer, and SpriteChange
 * counts a position and maps it onto a ring. The first two let a miss pass quietly, while the
 * ring's lookup throws.
 */
#include "ui/sprites/sprite_switcher.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/object/register.h"
#include "ui/util/item_at.h"

namespace Druv::UI {

using namespace scenix;

SpriteRef SpritePools::GetByIndex(int index) const {
  return HasItemAt(m_SpriteList, index) ? m_SpriteList[index] : nullptr;
}

SpriteRef SpritePools::GetByName(const std::string& name) const {
  return FindSprite(m_SpriteList, name);
}

void SpriteSwitcher::Switch(int nIndex) {
  if (!HasItemAt(SpriteList, nIndex)) return;
  // Stored before the image is looked up, so the choice is kept even on an object without one.
  UseIndex = nIndex;
  if (const auto image = GetSceneObject()->GetComponent<UIImage>()) {
    image->SetSprite(SpriteList[nIndex]);
  }
}

void SpriteSwitcher::SwitchSpriteRenderer(int nIndex) {
  if (!HasItemAt(SpriteList, nIndex)) return;
  UseIndex = nIndex;
  if (const auto renderer = GetSceneObject()->GetComponent<SpriteRenderer>()) {
    renderer->sprite = SpriteList[nIndex];
  }
}

void SpriteSwitcher::SwitchSpriteByName(const std::string& name) {
  const SpriteRef sprite = FindSprite(SpriteList, name);
  const auto image = GetSceneObject()->GetComponent<UIImage>();
  if (sprite && image) image->SetSprite(sprite);
}

void SpriteSwitcher::Awake() {
  // With the default `UseIndex` of -1 this does nothing, and the image keeps the sprite it has.
  Switch(UseIndex);
}

void SpriteChange::Change(int i) {
  m_Current = static_cast<int>(int64_t{m_Current} + i);
  const int64_t sum = int64_t{m_Current} + offset;
  // Only a positive sum wraps. With 3 sprites and an offset of 2, position 1 gives 3 and so index
  // 0, but position -3 gives -1, which reaches ItemAt as it is and throws.
  const int64_t index = sum > 0 && m_SpriteListLength > 0 ? sum % m_SpriteListLength : sum;
  const SpriteRef sprite = ItemAt(spriteList, index, *this);
  m_Image->SetSprite(sprite);
}

void SpriteChange::Start() {
  // Change needs both the length and the image, so they are set before the first call below.
  m_SpriteListLength = static_cast<int>(spriteList.size());
  m_Image = GetSceneObject()->GetComponent<UIImage>();
  m_Current = 0;
  // Shows the sprite that `offset` selects; an empty list has none, and the lookup would throw.
  if (!spriteList.empty()) Change(0);
}

namespace {
const auto kPools = Register<SpritePools, Component>()
                        .Field<&SpritePools::m_SpriteList>()
                        .Method<&SpritePools::GetByIndex>()
                        .Method<&SpritePools::GetByName>();
const auto kSwitcher = Register<SpriteSwitcher, Component>()
                           .Field<&SpriteSwitcher::SpriteList>()
                           .Field<&SpriteSwitcher::UseIndex>()
                           .Method<&SpriteSwitcher::Switch>()
                           .Method<&SpriteSwitcher::SwitchSpriteRenderer>()
                           .Method<&SpriteSwitcher::SwitchSpriteByName>();
const auto kChange = Register<SpriteChange, Component>()
                         .Field<&SpriteChange::spriteList>()
                         .Field<&SpriteChange::offset>()
                         .Field<&SpriteChange::m_Image>()
                         .Field<&SpriteChange::m_SpriteListLength>()
                         .Field<&SpriteChange::m_Current>()
                         .Method<&SpriteChange::Change>();
}  // namespace

}  // namespace Druv::UI
