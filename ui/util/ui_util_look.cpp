/*
 * Sets the texts, sprites and colours of elements, measures text and feeds the count-down shader.
 * Most setters resolve a place, take one component from it and report whichever of the two is
 * missing, leaving the element unchanged. The colour setters for whole subtrees gather the
 * components first and then colour them in turn. The count-down pair shares one shader vector:
 * InitSpriteCountDown fills it, and ResetSpriteCountDown later renews only its start time.
 */
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/label.h"
#include "engine/ui/text/text_mesh.h"
#include "ui/sprites/sprite_switcher.h"
#include "ui/util/item_at.h"
#include "ui/util/ui_util.h"

namespace Common_Util {

using namespace scenix;

namespace {

const ShaderProperty _CycleParms("_CycleParms");

Color ColorNamed(const std::string& text) {
  return ParseColor(text).value_or(kWhite);
}

}  // namespace

template <class T>
void UIUtil::SetTextOf(Element obj, Text text, const std::optional<std::string>& path) {
  // No path counts as an empty one, which leads to the element itself. The report below still
  // tells the two apart through `!path`.
  const std::string way = path.value_or("");
  const Place place = GetTrans(obj, way);
  if (!place) {
    return PrintError(Format("SetText tf null,path is null?{0} {1}  str:{2}", !path, way, text));
  }
  const Ref<T> element = ComponentAt<T>(place);
  if (Check(element, "SetText 的 Text is null")) element->SetText(text);
}

void UIUtil::SetText(Element obj, Text text, const std::optional<std::string>& path) {
  // SetTextOf is defined in this source file alone, so the functions that instantiate it belong
  // here too.
  SetTextOf<UIText>(obj, text, path);
}

void UIUtil::SetGlyphon(Element obj, Text text, const std::optional<std::string>& path) {
  SetTextOf<UILabel>(obj, text, path);
}

void UIUtil::SetTextMesh(Element obj, Text text, Path path) {
  // A null element skips GetTrans, which would add reports of its own. A missing element, child or
  // mesh all end in the one report below.
  const auto mesh = ComponentAt<TextMesh>(obj ? GetTrans(obj, path) : nullptr);
  if (Check(mesh, "SetTextMesh component null")) mesh->text = text;
}

void UIUtil::SetImage(Element obj, const Ref<Sprite>& icon, Path path) {
  // Tested before anything is looked up, so a null sprite can't clear an image.
  if (!Check(icon, "SetImage 传入的icon == null ")) return;
  const Place place = Resolve(obj, path, "SetImage tf null,path is null? ");
  const auto image = ComponentAt<UIImage>(place);
  // A missing place has been reported by Resolve; testing it first avoids a second report about
  // the image.
  if (place && Check(image, "SetImage 的 sprite is null")) image->SetSprite(icon);
}

void UIUtil::SetColor(Element obj, Text color, Path path, float alpha) {
  const Place place =
      ResolveBoth(obj, path, "SetColor tf null", "SetColor get tf null,path is null? path =", path);
  const auto graphic = ComponentAt<UIGraphic>(place);
  if (place && Check(graphic, "SetColor PanelkitColor Graphic null")) {
    // The alpha is the argument's, 1 when a script gives none. SetAllChildrenColor and
    // SetSpriteRendersColor use the colour as parsed.
    graphic->SetColor(WithAlpha(ColorNamed(color), alpha));
  }
}

void UIUtil::SetAlpha(Element obj, float alpha, Path path) {
  const Place place = ResolveBoth(obj, path, "SetUIAlpha tf null",
                                  "SetAlpha get tf null,path is null? path =", path);
  const auto graphic = ComponentAt<UIGraphic>(place);
  if (place && Check(graphic, "SetPanelkitAlpha Graphic null")) graphic->SetAlpha(alpha);
}

void UIUtil::SetAllChildrenColor(Element obj, Text color) {
  const Place place = Require(obj, "SetAllChildrenColor component null");
  if (!place) return;
  const auto graphics = place->GetSceneObject()->GetComponentsInChildren<UIGraphic>();
  // This only reports; the loop below then has nothing to do.
  if (graphics.empty())
    PrintError("SetAllChildrenColor 时" + place->GetName() + "没有Graphic子组件");
  for (const Ref<UIGraphic>& graphic : graphics) {
    if (graphic) graphic->SetColor(ColorNamed(color));
  }
}

void UIUtil::SetSpriteRendersColor(Element parent, Text color) {
  const Place place = Require(parent, "SetSpriteRendersColor parent null");
  if (!place) return;
  const auto renderers = place->GetSceneObject()->GetComponentsInChildren<SpriteRenderer>();
  Check(!renderers.empty(), "SetSpriteRendersColor no sprite renderer below ", place->GetName());
  for (const Ref<SpriteRenderer>& renderer : renderers) renderer->color = ColorNamed(color);
}

void UIUtil::SwitchSpriteRenderer(const Ref<Druv::UI::SpriteSwitcher>& switcher, int index) {
  if (!Check(switcher, "SwitchSpriteRenderer null")) return;
  // The renderer has to sit on the switcher's own scene object. If it is missing, or the index has
  // no item in the list, the sprite stays as it is without a report.
  const auto renderer = ComponentAt<SpriteRenderer>(switcher->GetTransform());
  if (renderer && Druv::UI::HasItemAt(switcher->SpriteList, index)) {
    renderer->sprite = switcher->SpriteList[index];
  }
}

float UIUtil::CalculateWidth(Text text, const Ref<Font>& font, int fontSize) {
  if (!Check(font, "CalculateWidth font null")) return 0;
  float width = 0;
  // The width is the plain sum of the advances at this font size. A unit the font lacks is logged
  // and adds nothing: advances of 10 and 12 with a missing one between them give 22.
  for (const char16_t unit : ToUtf16(text)) {
    if (font->HasCharacter(unit))
      width += font->GetAdvance(unit, fontSize);
    else
      Log::Warning("Character '{0}' not found in the font.", FromUtf16({&unit, 1}));
  }
  return width;
}

void UIUtil::InitSpriteCountDown(const Ref<SpriteRenderer>& renderer, float lapTime) {
  // The renderer is tested before its sprite is read, so one check covers both.
  if (!Check(renderer && renderer->sprite, "InitSpriteCountDown sprite null")) return;
  // The vector holds the middle of the sprite's UV rectangle in x and y, the lap time in z and the
  // starting time in w.
  renderer->EditPropertyBlock().SetVector(
      _CycleParms, {renderer->sprite->GetOuterUv().Center(), lapTime, Scenes::GetTimeSinceLoad()});
}

void UIUtil::ResetSpriteCountDown(const Ref<SpriteRenderer>& renderer) {
  if (!Check(renderer, "ResetSpriteCountDown renderer null")) return;
  PropertyBlock& block = renderer->EditPropertyBlock();
  // Keeps the first three parts and replaces the fourth, so InitSpriteCountDown must have filled
  // them before. For example, (0.5, 0.5, 3, 10) reset at time 25 becomes (0.5, 0.5, 3, 25).
  block.SetVector(_CycleParms, {Vector3(block.GetVector(_CycleParms)), Scenes::GetTimeSinceLoad()});
}

namespace {
// For SetText and SetGlyphon a path left out arrives as an absent value, not as an empty string,
// which is what their report distinguishes.
const auto kUIUtilLook = Extend<UIUtil>()
                             .Method<&UIUtil::SetText>(Value())
                             .Method<&UIUtil::SetGlyphon>(Value())
                             .Method<&UIUtil::SetTextMesh>(UIUtil::kItself)
                             .Method<&UIUtil::SetImage>(UIUtil::kItself)
                             .Method<&UIUtil::SetColor>(UIUtil::kItself, 1.0f)
                             .Method<&UIUtil::SetAlpha>(UIUtil::kItself)
                             .Method<&UIUtil::SetAllChildrenColor>()
                             .Method<&UIUtil::SetSpriteRendersColor>()
                             .Method<&UIUtil::SwitchSpriteRenderer>()
                             .Method<&UIUtil::CalculateWidth>()
                             .Method<&UIUtil::InitSpriteCountDown>()
                             .Method<&UIUtil::ResetSpriteCountDown>();
}  // namespace

}  // namespace Common_Util
