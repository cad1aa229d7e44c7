/*
 * Plays one spoken line as a routine that ends by destroying the bubble. Play enters the bubble in
 * the manager's `dynamicBubbles`, spends one frame unseen, fits the picture around the text and
 * then follows the manager's curves for scale and alpha. The manager's Clear uses the same list to
 * end lines early, so a bubble has to be on it for as long as it plays. `manager` must be set
 * before Show.
 */
#include "battle/presentation/bubbles/talking_bubble.h"

#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "engine/draw/sprite.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {

using namespace scenix;

void BattleTalkingBubble::Awake() {
  const auto object = GetSceneObject();
  manager = object->GetComponentInParent<BattleTalkingBubbleManager>();
  image = object->GetComponent<UIImage>();
  text = object->GetComponentInChildren<UIText>();
}

void BattleTalkingBubble::Show(const std::string& t) {
  StartRoutine(Play(t));
}

// Takes the text by value, because the routine goes on after the string given to Show may be gone.
Routine BattleTalkingBubble::Play(std::string content) {
  manager->dynamicBubbles.emplace_back(this);
  text->SetText(content);  // unseen for a frame, in which the font makes its glyphs
  SetAlpha(0);
  co_await NextFrame();

  FitAround(content);
  // Set a second time, because DeterminSize has emptied the label.
  text->SetText(content);
  // Each step scales from this one value; multiplying the current scale instead would compound
  // from frame to frame.
  const Vector3 snapshot = GetTransform()->GetLocalScale();
  const auto curves = manager->style;
  // The longer curve decides. If the scale ends at 0.3 and the alpha at 2, the line lasts 2 and
  // the scale is still evaluated after its end.
  const float duration = std::max(curves->scale.GetEndTime(), curves->alpha.GetEndTime());
  for (float time = 0; time < duration;) {
    SetScale(curves->scale.Evaluate(time), snapshot);
    SetAlpha(curves->alpha.Evaluate(time));
    time += Time::Delta();
    co_await NextFrame();
  }
  std::erase(manager->dynamicBubbles, Ref(this));
  Destroy(GetSceneObject());
}

void BattleTalkingBubble::FitAround(const std::string& content) {
  const UIRectangle& inner = *text->GetRectangle();
  // Offsets of (10, 8) and (-12, -6) give margins of (22, 14), the sum of both sides.
  const Vector2 margins = inner.GetOffsetMin() - inner.GetOffsetMax();
  const Vector2 picture = image->GetSprite() ? image->GetSprite()->rect.Size() : Vector2(0);
  // The maximum is taken for each axis: a picture of 80 by 60 and a need of 150 by 40 give 150 by
  // 60.
  image->GetRectangle()->SetSizeDelta(glm::max(picture, DeterminSize(content) + margins));
}

Vector2 BattleTalkingBubble::DeterminSize(const std::string& content) {
  text->SetText("");
  TextSettings settings = text->GetSettings();
  settings.box = {0, 0, maxWidth, 0};
  settings.wrap = true;
  // The box has no height, so cutting or shrinking the text to fit would spoil the measurement.
  settings.truncate = settings.bestFit = false;
  TextGenerator lines;
  lines.Generate(content, settings);
  const float width = TextGenerator::GetPreferredWidth(content, settings);
  const auto gaps = static_cast<float>(lines.GetLineCount() - 1);
  // With a maxWidth of 200, a text 260 wide counts as 200 and one 90 wide as 90. Three lines add
  // two gaps to the height.
  return {std::min(width, maxWidth), lines.GetBounds().height + text->GetLineSpacing() * gaps};
}

void BattleTalkingBubble::SetAlpha(float alpha) {
  if (image) image->SetColor(SetAlpha(image->GetColor(), alpha));
  if (text) text->SetColor(SetAlpha(text->GetColor(), alpha));
}

Color BattleTalkingBubble::SetAlpha(const Color& color, float alpha) {
  return WithAlpha(color, alpha);
}

void BattleTalkingBubble::SetScale(float scale, const Vector3& snapshot) {
  GetTransform()->SetLocalScale(snapshot * scale);
}

namespace {
using Talking = BattleTalkingBubble;
const auto kBattleTalkingBubble =
    Register<Talking, Component>()
        .Method<&Talking::Awake>()
        .Method<&Talking::Show>()
        .Method<&Talking::Play>()
        .Method<&Talking::DeterminSize>()
        .Method<Overload<void(float)>(&Talking::SetAlpha)>()
        .Method<Overload<Color(const Color&, float)>(&Talking::SetAlpha)>()
        .Method<&Talking::SetScale>()
        .Field<&Talking::maxWidth>()
        .Field<&Talking::style>()
        .Field<&Talking::manager>()
        .Field<&Talking::image>()
        .Field<&Talking::text>();
}  // namespace

}  // namespace Druv::Battle
