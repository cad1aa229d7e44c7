/*
 * Fills a panel with a hero's texts and picture and then lets a routine run its life. Play slides
 * it from OriginPos to an offset of zero, waits as long as the manager's collection says, and
 * calls UnloadObject. Show sends incomplete input straight to UnloadObject, so both ways end in
 * the one place that also clears the manager's reference. `manager` has to be set before Show.
 */
#include "battle/presentation/bubbles/skill_detail_bubble.h"

#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "engine/base/log.h"
#include "engine/draw/sprite.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {

using scenix::Time;

namespace {
// Only the number counts, not the keys: "name", "skill" and "image" pass, and the description is
// then shown empty.
constexpr size_t kFewestEntries = 3;
constexpr float kSlideRate = 10;  // of the way that is left, in a second
constexpr float kNearEnough = 0.01f;
}  // namespace

void BattleSkillDetailBubble::Show(const scenix::OrderedMap<std::string, std::string>& strArr,
                                   scenix::Ref<scenix::Sprite> sp2) {
  // When both are lacking, only the texts are reported.
  if (strArr.Size() < kFewestEntries || !sp2) {
    scenix::Log::Error(strArr.Size() < kFewestEntries ? "技能详情文本信息缺失！"
                                                      : "技能详情图片信息缺失！");
    return UnloadObject();
  }
  // Returns the text for the char_ fields as well. A missing key gives an empty text, which also
  // replaces what the label held before.
  const auto show = [&](std::string_view key, const scenix::Ref<scenix::UIText>& field) {
    const std::string* entry = strArr.Find(key);
    const std::string text = entry == nullptr ? "" : *entry;
    if (field) field->SetText(text);
    return text;
  };
  char_name = show("name", Name);
  char_skill = show("skill", SkillName);
  char_desc = show("desc", SkillDescription);
  if (CharImg) CharImg->SetSprite(sp2);
  ThisRect = scenix::UIRectangle::GetOrAdd(GetSceneObject());
  // Has to precede Play, whose slide runs only while the lower edge is below -0.01.
  ThisRect->SetOffsetMin(OriginPos);
  StartRoutine(Play());
}

scenix::Routine BattleSkillDetailBubble::Play() {
  // Each frame covers a share of the way that is left. At 0.02 seconds a frame that is a fifth, so
  // -500 becomes -400 and then -320. Such steps only approach zero, which is why the loop ends at
  // kNearEnough.
  while (ThisRect->GetOffsetMin().y < -kNearEnough) {
    ThisRect->SetOffsetMin(
        scenix::Lerp(ThisRect->GetOffsetMin(), scenix::Vector2(0), Time::Delta() * kSlideRate));
    co_await scenix::NextFrame();
  }
  // Without a manager or a collection the panel goes as soon as it has arrived.
  const float stay = manager && manager->collection ? manager->collection->ShowDuring : 0;
  for (float elapsed = 0; elapsed < stay;) {
    elapsed += Time::Delta();
    co_await scenix::NextFrame();
  }
  UnloadObject();
}

void BattleSkillDetailBubble::UnloadObject() {
  // The manager may have opened a newer one meanwhile.
  if (manager && manager->skillDetailBubble == scenix::Ref(this))
    manager->skillDetailBubble = nullptr;
  scenix::Destroy(GetSceneObject());
}

namespace {
using Detail = BattleSkillDetailBubble;
const auto kBattleSkillDetailBubble = scenix::Register<Detail, scenix::Component>()
                                          .Field<&Detail::CharImg>()
                                          .Field<&Detail::Name>()
                                          .Field<&Detail::SkillName>()
                                          .Field<&Detail::SkillDescription>()
                                          .Field<&Detail::OriginPos>()
                                          .Field<&Detail::manager>()
                                          .Field<&Detail::ThisRect>()
                                          .Field<&Detail::char_name>()
                                          .Field<&Detail::char_skill>()
                                          .Field<&Detail::char_desc>()
                                          .Method<&Detail::Show>()
                                          .Method<&Detail::UnloadObject>()
                                          .Method<&Detail::Play>();
}  // namespace

}  // namespace Druv::Battle
