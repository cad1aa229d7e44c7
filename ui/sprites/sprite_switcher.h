#pragma once

#include "engine/ui/graphics/image.h"
#include "ui/sprites/sprite_assets.h"

namespace Druv::UI {

// Sprites for the other components of its object. What it doesn't have is absent.
class SpritePools : public scenix::Component {
 public:
  SpriteRef GetByIndex(int index) const;
  SpriteRef GetByName(const std::string& name) const;

  std::vector<SpriteRef> m_SpriteList;
};

// Shows one of its sprites on its object. An index or name that it doesn't have changes nothing.
class SpriteSwitcher : public scenix::Component {
 public:
  void Switch(int nIndex);                           // on the image
  void SwitchSpriteRenderer(int nIndex);             // on the sprite renderer
  void SwitchSpriteByName(const std::string& name);  // on the image; `UseIndex` stays

  void Awake() override;

  std::vector<SpriteRef> SpriteList;
  int UseIndex = -1;
};

// Steps the image of its object through a ring of sprites.
class SpriteChange : public scenix::Component {
 public:
  // Throws Error for a step to before the first sprite; the position has moved all the same.
  void Change(int i);

  void Start() override;

  std::vector<SpriteRef> spriteList;
  int offset = 0;
  scenix::Ref<scenix::UIImage> m_Image;
  int m_SpriteListLength = 0;
  int m_Current = 0;
};

}  // namespace Druv::UI
