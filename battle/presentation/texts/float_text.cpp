/*
 * Dresses a display object with texts, styles and icons, then moves it through its life frame by
 * frame. Bind fills the labels and leaves the object hidden; Update counts timeElapsed up through
 * the wait, the clip and the hold, and answers true at the end. The caller then takes the display
 * object back with Unbind. Since display objects are used again, Bind has to undo what an earlier
 * text left on them, such as a faded group, surplus labels or enabled icons.
 */
#include "battle/presentation/texts/float_text.h"

#include "battle/presentation/hud/canvas_point.h"
#include "battle/presentation/texts/float_text_manager.h"
#include "engine/animation/animation_clip.h"
#include "engine/base/text.h"
#include "engine/draw/camera.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/label.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr float kOutlineWidth = 0.4f;
constexpr auto kFixedTime = BattleFloatTextStyle::AnimationDuration::FixedTime;
constexpr float kForEver = -1;
constexpr const char* kIcon = "imgType";
constexpr const char* kIconBackground = "imagebg";
constexpr Vector2 kBackgroundMargin{80, 31};

// Reads eight digits if there are that many, else six, and ignores the rest: "ff8800c" is read as
// "#ff8800". Fewer than six give no colour.
std::optional<Color> ReadHex(const std::string& hex) {
  if (hex.size() < 6) return std::nullopt;
  return ParseColor("#" + hex.substr(0, hex.size() < 8 ? 6 : 8));
}

// A style's colours take the way through Pixel that the hex colours of SetTextColor take, so both
// come out with the same precision.
Color AsPixelHoldsIt(const Color& color) {
  return ToColor(ToPixel(color));
}

void SetGradient(UILabel& label, const Color& top, const Color& bottom) {
  label.SetGradientEnabled(true);
  label.SetGradientTop(top);
  label.SetGradientBottom(bottom);
}

std::vector<Ref<UIImage>> ImagesNamed(const SceneObject& parent, std::string_view name) {
  auto images = parent.GetComponentsInChildren<UIImage>(Include::Inactive);
  std::erase_if(images, [&](const auto& image) { return image->GetName() != name; });
  return images;
}

// A band behind the text, as wide as that and a margin.
void AddBackground(const SceneObject& parent, Ref<Sprite> sprite) {
  const auto object = SceneObject::Create(kIconBackground);
  object->GetTransform()->SetParent(parent.GetTransform(), false);
  object->GetTransform()->SetAsFirstSibling();
  object->AddComponent<UIImage>()->SetSprite(sprite);
  // Keeps a layout on the parent from placing the band like another segment.
  object->AddComponent<UILayoutElement>()->ignoreLayout = true;
  const auto area = UIRectangle::GetOrAdd(object);
  // The anchors span the parent's width at half its height, and the offsets add the margin on both
  // sides: a parent 200 wide gets a band of 360 by 62.
  area->SetAnchors({0, 0.5f}, {1, 0.5f});
  area->SetOffsetMin(-kBackgroundMargin);
  area->SetOffsetMax(kBackgroundMargin);
}

}  // namespace

void BattleFloatText::Bind(const std::vector<Style>& newStyles, Ref<SceneObject> go,
                           Ref<Transform> followed, Texts textStrs, float delay, bool,
                           const Vector2& newOffset, Style newMultiStyle, Texts colorInfos,
                           const Icon& identifying) {
  styles = newStyles;
  // Throws on an empty list. The first style must not be null either, since its scale is read
  // below and it stands in for missing ones.
  style = styles.at(0);
  multiStyle = newMultiStyle;
  root = go;
  rect = go->GetComponent<UIRectangle>();
  animated = go->GetTransform()->GetChild(0)->GetSceneObject();
  // The group's alpha may still be what the last text's clip faded it to.
  const auto group = animated->GetComponent<UICanvasGroup>();
  (group ? group : animated->AddComponent<UICanvasGroup>())->alpha = 1;
  ShowSegments(textStrs, colorInfos);

  localScale = GetMovingStyle()->GetScale();
  // While this is off, Play leaves the scale that the clip gives as it is.
  if (!NearlyEqual(style->GetScale(), Vector3(1))) needScale = true;
  animated->GetTransform()->SetLocalScale(localScale);
  HideIcons(identifying != nullptr);

  offset = newOffset;
  binded = followed;
  timeElapsed = delay == 0 ? 0 : -delay;
  root->SetActive(false);
  // Makes Follow place the text at least once, even if the node stands where prePosition says.
  hasSyncPosition = false;
}

void BattleFloatText::ShowSegments(Texts textStrs, Texts colorInfos) {
  // Copies made for an earlier text stay on the display object, perhaps turned off, so inactive
  // labels count too. Three texts on a single label add "Text1" and "Text2"; one text after that
  // turns those two off.
  auto labels = animated->GetComponentsInChildren<UILabel>(Include::Inactive);
  if (labels.empty()) throw Error("the floating text " + root->GetName() + " has no label");
  while (labels.size() < textStrs.size()) {
    const auto copy =
        SceneObject::Instantiate(labels[0]->GetSceneObject(), animated->GetTransform());
    copy->SetName("Text" + ToText(labels.size()));
    labels.push_back(copy->GetComponent<UILabel>());
  }
  for (size_t i = 0; i < labels.size(); ++i) {
    labels[i]->GetSceneObject()->SetActive(i < textStrs.size());
    if (i >= textStrs.size()) continue;
    labels[i]->SetText(textStrs[i]);
    // A segment without a style of its own, or with an unknown one, looks like the first.
    ShowSegment(labels[i], i < styles.size() && styles[i] ? *styles[i] : *style,
                i < colorInfos.size() ? colorInfos[i] : "");
  }
}

void BattleFloatText::ShowSegment(Ref<UILabel> label, const BattleFloatTextStyle& look,
                                  const std::string& colorInfo) {
  label->SetFont(look.font);
  label->SetFontStyle(look.fontStyle);
  // A size of zero or less keeps the one that the label has.
  if (look.fontSize > 0) label->SetFontSize(look.fontSize);
  if (look.type == TextType::number)
    SetGradient(*label, AsPixelHoldsIt(look.color), AsPixelHoldsIt(look.color2));
  else
    SetTextColor(!colorInfo.empty(), label, colorInfo);
}

void BattleFloatText::SetTextColor(bool needColor, Ref<UILabel> textObj,
                                   const std::string& colorInfo) {
  // "ffffff-ff0000-000000" gives white above, red below and a black outline. Without two usable
  // colours, as in "ffffff" alone, both gradient and outline go off, which also clears what an
  // earlier text set.
  const std::vector<std::string> parts = Split(colorInfo, '-');
  // One that is only too short is clear black.
  const auto isColor = [&](size_t i) {
    return i < parts.size() && (parts[i].size() < 6 || ReadHex(parts[i]));
  };
  if (!needColor || !isColor(0) || !isColor(1)) {
    textObj->SetGradientEnabled(false);
    textObj->SetOutlineWidth(0);
    return;
  }
  // With the switch off, the outline stays as the label had it.
  if (BattleFloatTextManager::isEnableFloatTextOutline) {
    textObj->SetOutlineWidth(isColor(2) ? kOutlineWidth : 0);
    if (isColor(2)) textObj->SetOutlineColor(ToColor(HexToColor(parts[2])));
  }
  SetGradient(*textObj, ToColor(HexToColor(parts[0])), ToColor(HexToColor(parts[1])));
}

Pixel BattleFloatText::HexToColor(const std::string& hex) const {
  return ToPixel(ReadHex(hex).value_or(kClear));
}

void BattleFloatText::HideIcons(bool keepsIcon) {
  for (const auto& icon : ImagesNamed(*animated, kIcon)) {
    // Takes away a tint that an earlier clip may have left.
    icon->SetColor(kWhite);
    if (!keepsIcon) icon->SetEnabled(false);
  }
  for (const auto& band : ImagesNamed(*animated, kIconBackground)) band->SetEnabled(false);
}

void BattleFloatText::SetIdentifying(const Icon& identifyingInfo) {
  const auto& info = *identifyingInfo;
  for (const auto& icon : ImagesNamed(*animated, kIcon)) {
    icon->SetEnabled(true);
    icon->SetSprite(info.sprite);
  }
  // A band that was added once stays with the display object and is found here the next time, so a
  // second isn't made. A display object without one gets it just for the two names below.
  const auto bands = ImagesNamed(*animated, kIconBackground);
  if (!bands.empty())
    bands.back()->SetEnabled(static_cast<bool>(info.bgsprite));
  else if (info.bgsprite && (info.name == "breakTrend_critical" || info.name == "breakTrend"))
    AddBackground(*animated, info.bgsprite);
}

// Lets go of the styles and the node and hands the display object to the caller, who now has to
// hide or reuse it. With `root` null, a further Update answers true at once.
Ref<SceneObject> BattleFloatText::Unbind() {
  multiStyle = style = nullptr;
  styles.clear();
  rect = nullptr;
  binded = nullptr;
  needScale = false;
  uuid = -1;
  localScale = Vector3(1);
  return std::exchange(root, nullptr);
}

BattleFloatText::Style BattleFloatText::GetMovingStyle() const {
  return multiStyle ? multiStyle : style;
}

bool BattleFloatText::IsEndless() const {
  const Style moving = GetMovingStyle();
  return moving && moving->animationInfo.durationType == kFixedTime &&
         moving->animationInfo.duration == kForEver;
}

bool BattleFloatText::Update(float deltaTime, Ref<Camera> camera) {
  const Style moving = GetMovingStyle();
  if (!root || !moving) return true;
  // The frame that ends the wait doesn't play yet, but what it overshoots counts for the clip: a
  // delay of 0.1 in frames of 0.04 goes -0.1, -0.06, -0.02, 0.02, and the clip starts at 0.02.
  if (timeElapsed < 0) {
    timeElapsed += deltaTime;
    if (timeElapsed < 0) return false;
    prePosition = Vector3(0);
    root->SetActive(true);
    return false;
  }
  if (timeElapsed <= (moving->animation ? moving->animation->GetLength() : 0)) {
    Play(*moving);
    Follow(camera);
    timeElapsed += deltaTime;
    return false;
  }
  if (IsEndless()) return false;
  // The duration counts from the start of the clip, not from its end: a clip of 0.5 with a
  // duration of 2 holds for about 1.5 more. Follow isn't called in the hold, so the text stays
  // where it was last placed.
  const auto [durationType, duration] = moving->animationInfo;
  if (durationType == kFixedTime && timeElapsed <= duration) {
    timeElapsed += deltaTime;
    return false;
  }
  root->SetActive(false);
  return true;
}

void BattleFloatText::Play(const BattleFloatTextStyle& moving) {
  const auto place = animated->GetTransform();
  if (needScale) place->SetLocalScale(Vector3(1));  // a clip without a scale would let it grow
  if (moving.animation) moving.animation->Sample(animated, timeElapsed);
  if (!needScale) return;
  // The clip's scale and the style's multiply: 1.2 from the clip and 1.5 from the style show as
  // 1.8.
  tmpLocalScale = place->GetLocalScale();
  place->SetLocalScale(tmpLocalScale * localScale);
}

void BattleFloatText::Follow(Ref<Camera> camera) {
  if (!binded) return;
  const Vector3 position = binded->GetPosition();
  // Compares the node alone, so a camera that moves while the node rests doesn't place the text
  // anew.
  if (hasSyncPosition && NearlyEqual(position, prePosition)) return;
  PinToWorld(rect, position, camera, offset);
  prePosition = position;
  hasSyncPosition = true;
  // A text without a delay first appears here, once it has its place.
  root->SetActive(true);
}

namespace {
const auto kText = Register<BattleFloatText>()
                       .Method<&BattleFloatText::Bind>()
                       .Method<&BattleFloatText::Unbind>()
                       .Method<&BattleFloatText::Update>()
                       .Method<&BattleFloatText::SetTextColor>()
                       .Method<&BattleFloatText::HexToColor>()
                       .Method<&BattleFloatText::SetIdentifying>()
                       .Field<&BattleFloatText::uuid>()
                       .Field<&BattleFloatText::style>()
                       .Field<&BattleFloatText::styles>()
                       .Field<&BattleFloatText::multiStyle>()
                       .Field<&BattleFloatText::root>()
                       .Field<&BattleFloatText::animated>()
                       .Field<&BattleFloatText::rect>()
                       .Field<&BattleFloatText::binded>()
                       .Field<&BattleFloatText::offset>()
                       .Field<&BattleFloatText::timeElapsed>()
                       .Field<&BattleFloatText::prePosition>()
                       .Field<&BattleFloatText::hasSyncPosition>()
                       .Field<&BattleFloatText::localScale>()
                       .Field<&BattleFloatText::tmpLocalScale>()
                       .Field<&BattleFloatText::needScale>();
}  // namespace

}  // namespace Druv::Battle
