#pragma once

#include "engine/scene/component.h"
#include "minigames/base/components/asset_choice.h"

namespace scenix {
class Material;
class Renderer;
class Sprite;
class SpriteRenderer;
class UIImage;
}  // namespace scenix

// Components that show one of the assets that are listed on them.
namespace zerk::MiniGameBase {

// A failed look-up takes the picture away.
class SpriteChooser : public scenix::Component {
 public:
  std::vector<scenix::Ref<scenix::Sprite>> spriteList;

  virtual void Check();
  scenix::Ref<scenix::Sprite> GetSpriteByIndex(int32_t index);
  scenix::Ref<scenix::Sprite> GetSpriteByName(const std::string& clipName);

 private:
  AssetChoice<scenix::Sprite> spriteDic;
};

// On an image, a sprite renderer or both; by default those of its object.
class SpriteSwitcher : public SpriteChooser {
 public:
  scenix::Ref<scenix::UIImage> image;
  scenix::Ref<scenix::SpriteRenderer> sp;

  void SwitchByIndex(int32_t index);
  void SwitchByName(const std::string& spriteName);
  void Awake() override;
};

class SpriteRendererSwitcher : public SpriteChooser {
 public:
  scenix::Ref<scenix::SpriteRenderer> image;  // by default that of its object

  void Check() override;
  void SwitchByIndex(int32_t index);
  void SwitchByName(const std::string& spriteName);
};

// A failed look-up changes nothing.
class MaterialSwitcher : public scenix::Component {
 public:
  std::vector<scenix::Ref<scenix::Renderer>> renderers;
  std::vector<scenix::Ref<scenix::Material>> materials;

  void Check();
  void SwitchByIndex(int32_t index);
  void SwitchByName(const std::string& matName);
  void SwitchAllRender(scenix::Ref<scenix::Material> material);

 private:
  AssetChoice<scenix::Material> materialDic;
};

}  // namespace zerk::MiniGameBase
