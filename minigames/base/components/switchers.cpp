/*
 * Puts a sprite or material, picked from a component's list by index or name, onto the things that
 * draw it. A switch method asks for the asset through Check, which is run on the list before each
 * look-up in an AssetChoice. What comes back, null included, goes to the sprite targets, while a
 * material is set only when one was found.
 */
#include "minigames/base/components/switchers.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/graphics/image.h"

namespace zerk::MiniGameBase {

using namespace scenix;

namespace {

// Goes into the error for an unknown name, so the material "lead" is reported as a Sprite too.
constexpr std::string_view kKind = "Sprite";  // also for materials

}  // namespace

void SpriteChooser::Check() {
  spriteDic.Check(spriteList);
}

// Check is virtual, so a derived class can get itself ready here before the look-up.
Ref<Sprite> SpriteChooser::GetSpriteByIndex(int32_t index) {
  Check();
  return spriteDic.ByIndex(spriteList, index);
}

Ref<Sprite> SpriteChooser::GetSpriteByName(const std::string& clipName) {
  Check();
  return spriteDic.ByName(clipName, kKind);
}

// Targets that the scene has set stay. One that is still null afterwards is passed over by the
// switch methods.
void SpriteSwitcher::Awake() {
  if (!image) image = GetSceneObject()->GetComponent<UIImage>();
  if (!sp) sp = GetSceneObject()->GetComponent<SpriteRenderer>();
}

// Looks up once for each target present, so a bad index with both set is logged twice and clears
// both.
void SpriteSwitcher::SwitchByIndex(int32_t index) {
  if (image) image->SetSprite(GetSpriteByIndex(index));
  if (sp) sp->sprite = GetSpriteByIndex(index);
}

void SpriteSwitcher::SwitchByName(const std::string& spriteName) {
  if (image) image->SetSprite(GetSpriteByName(spriteName));
  if (sp) sp->sprite = GetSpriteByName(spriteName);
}

// Runs at every look-up, so the renderer is found at the first one without an Awake.
void SpriteRendererSwitcher::Check() {
  if (!image) image = GetSceneObject()->GetComponent<SpriteRenderer>();
  SpriteChooser::Check();
}

void SpriteRendererSwitcher::SwitchByIndex(int32_t index) {
  // Comes before the use of image, which the Check inside the getter may only now fill.
  const Ref<Sprite> sprite = GetSpriteByIndex(index);
  image->sprite = sprite;
}

void SpriteRendererSwitcher::SwitchByName(const std::string& spriteName) {
  const Ref<Sprite> sprite = GetSpriteByName(spriteName);
  image->sprite = sprite;
}

void MaterialSwitcher::Check() {
  materialDic.Check(materials);
}

void MaterialSwitcher::SwitchByIndex(int32_t index) {
  Check();
  if (const auto material = materialDic.ByIndex(materials, index)) SwitchAllRender(material);
}

void MaterialSwitcher::SwitchByName(const std::string& matName) {
  Check();
  if (const auto material = materialDic.ByName(matName, kKind)) SwitchAllRender(material);
}

// Passes over empty entries and renderers that have been destroyed, so a lost one doesn't stop the
// rest.
void MaterialSwitcher::SwitchAllRender(Ref<Material> material) {
  for (const Ref<Renderer>& renderer : renderers) {
    if (renderer) renderer->SetSharedMaterial(material);
  }
}

namespace {

const auto kChooser = Register<SpriteChooser, Component>()
                          .Field<&SpriteChooser::spriteList>()
                          .Method<&SpriteChooser::Check>()
                          .Method<&SpriteChooser::GetSpriteByIndex>()
                          .Method<&SpriteChooser::GetSpriteByName>();

// Naming SpriteChooser as the base brings in its list and getters, so only the new members are
// listed.
const auto kSprites = Register<SpriteSwitcher, SpriteChooser>()
                          .Field<&SpriteSwitcher::image>()
                          .Field<&SpriteSwitcher::sp>()
                          .Method<&SpriteSwitcher::SwitchByIndex>()
                          .Method<&SpriteSwitcher::SwitchByName>();

const auto kRenderer = Register<SpriteRendererSwitcher, SpriteChooser>()
                           .Field<&SpriteRendererSwitcher::image>()
                           .Method<&SpriteRendererSwitcher::SwitchByIndex>()
                           .Method<&SpriteRendererSwitcher::SwitchByName>();

const auto kMaterials = Register<MaterialSwitcher, Component>()
                            .Field<&MaterialSwitcher::renderers>()
                            .Field<&MaterialSwitcher::materials>()
                            .Method<&MaterialSwitcher::Check>()
                            .Method<&MaterialSwitcher::SwitchByIndex>()
                            .Method<&MaterialSwitcher::SwitchByName>()
                            .Method<&MaterialSwitcher::SwitchAllRender>();

}  // namespace

}  // namespace zerk::MiniGameBase
