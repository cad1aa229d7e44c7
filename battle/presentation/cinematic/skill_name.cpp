/*
 * Turns a skill's data into a banner that moves and fades for a set time and then reports its end.
 * `Init` copies the texts, sprite and colours into whichever UI parts are present, stores the two
 * callbacks, and starts `Play` as the component's one running routine. `Play` follows the two
 * curves frame by frame and calls back when the time is up. `Reset` stops it before that, so the
 * callbacks stay silent.
 */
#include "battle/presentation/cinematic/skill_name.h"

#include "engine/draw/sprite.h"
#include "engine/frame/time.h"
#include "engine/math/color.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/graphics/shadow.h"
#include "engine/ui/text/text.h"
#include "pools/game_object_info.h"
#include "ui/images/gradient.h"

namespace Druv::Battle {

// The size is checked before anything is assigned, so a list that is too short leaves the old
// colours whole. Entries after the third are ignored.
void SkillNameInfo::SetColor(const std::vector<scenix::Color>& colors) {
  if (colors.size() < 3) {
    throw scenix::Error(
        scenix::Format("the banner {0} needs 3 colours, got {1}", name, colors.size()));
  }
  outlineColor = colors[0];
  upColor = colors[1];
  downColor = colors[2];
}

void BattleSkillName::Init(const scenix::SharedRef<SkillNameInfo>& info,
                           const OnFinishedCallback& callback,
                           const OnFinishedNormalCallback& normalCallback) {
  const SkillNameInfo& shown = *info;
  if (text_Name) text_Name->SetText(shown.name);
  if (img_Background) {
    // Without a sprite the whole object is hidden, so a banner that is used again can't show the
    // picture of an earlier skill.
    img_Background->GetSceneObject()->SetActive(static_cast<bool>(shown.background));
    if (shown.background) img_Background->SetSprite(shown.background);
  }
  if (outline_Name) outline_Name->SetEffectColor(shown.outlineColor);
  if (gradient_Name) {
    gradient_Name->SetTopColor(scenix::ToPixel(shown.upColor));
    gradient_Name->SetBottomColor(scenix::ToPixel(shown.downColor));
  }
  GetTransform()->SetLocalPosition(startPos);
  GetTransform()->SetLocalEulerAngles(StartRote);
  onFinished = callback;
  onNormalFinished = normalCallback;
  // The callbacks and the caster have to be in place before the routine starts: with a negative
  // `showDuring` the loop in `Play` has no pass, and it goes straight on to calling them.
  casterID = shown.casterID;
  // A banner can be started again while it still moves. Two routines would both write its position
  // and alpha, and the callbacks would come twice.
  StopAllRoutines();
  StartRoutine(Play());
}

void BattleSkillName::Reset() {
  if (text_Name) text_Name->SetText("");
  if (bg_Alpha) bg_Alpha->alpha = 0;
  GetTransform()->SetLocalPosition(startPos);
  // `Play` makes its calls after its loop, so stopping it here drops them. The stored callbacks
  // stay until the next `Init` replaces them.
  StopAllRoutines();
}

scenix::Routine BattleSkillName::Play() {
  for (float elapsed = 0; elapsed <= showDuring;) {
    // Time is added before the first step, so the banner is already one frame along when first
    // placed. The last step can overshoot: with `showDuring` 1 and frames of 0.4 s, progress is
    // 0.4, 0.8 and 1.2. Hence the alpha is clamped to 0..1. A `showDuring` of 0 gives one step at
    // progress 1 instead of a division by zero.
    elapsed += scenix::Time::Delta();
    const float progress = showDuring > 0 ? elapsed / showDuring : 1;
    GetTransform()->SetLocalPosition(scenix::Lerp(startPos, endPos, moveCurve.Evaluate(progress)));
    if (bg_Alpha) bg_Alpha->alpha = scenix::Clamp01(alphaCurve.Evaluate(progress));
    co_await scenix::NextFrame();
  }
  const auto tag = GetSceneObject()->GetComponent<SkillOutsideRes>();
  // Copied before the calls, because the first callback may already give the object to its pool. A
  // banner without the tag reports an empty string.
  const std::string res = tag ? tag->res : "";
  if (onFinished) onFinished(casterID);
  if (onNormalFinished) onNormalFinished(casterID, res);
}

namespace {
const auto kInfo = scenix::Register<SkillNameInfo>()
                       .Field<&SkillNameInfo::casterID>()
                       .Field<&SkillNameInfo::name>()
                       .Field<&SkillNameInfo::imageStr>()
                       .Field<&SkillNameInfo::background>()
                       .Field<&SkillNameInfo::upColor>()
                       .Field<&SkillNameInfo::downColor>()
                       .Field<&SkillNameInfo::outlineColor>()
                       .Field<&SkillNameInfo::ui>()
                       .Field<&SkillNameInfo::objectInfo>()
                       .Method<&SkillNameInfo::SetColor>();
const auto kTag =
    scenix::Register<SkillOutsideRes, scenix::Component>().Field<&SkillOutsideRes::res>();
using Banner = BattleSkillName;
const auto kBanner = scenix::Register<Banner, scenix::Component>()
                         .Field<&Banner::text_Name>()
                         .Field<&Banner::img_Background>()
                         .Field<&Banner::outline_Name>()
                         .Field<&Banner::gradient_Name>()
                         .Field<&Banner::bg_Alpha>()
                         .Field<&Banner::StartRote>()
                         .Field<&Banner::startPos>()
                         .Field<&Banner::endPos>()
                         .Field<&Banner::showDuring>()
                         .Field<&Banner::moveCurve>()
                         .Field<&Banner::alphaCurve>()
                         .Field<&Banner::onFinished>()
                         .Field<&Banner::onNormalFinished>()
                         .Field<&Banner::casterID>()
                         .Method<&Banner::Init>()
                         .Method<&Banner::Reset>()
                         .Method<&Banner::Play>();
}  // namespace

}  // namespace Druv::Battle
