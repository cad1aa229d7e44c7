/*
 * Turns a request for a floating text into a bound BattleFloatText on a display object, and drives
 * it until it is over. FloatText takes both from their pools, parents the display object to the
 * canvas or to a caster's bar, resolves styles and icons by name, and binds. Update advances the
 * texts in textList and Remove returns finished ones to the pools. A text must therefore be in
 * textList while it is bound and in textPools while it is not.
 */
#include "battle/presentation/texts/float_text_manager.h"

#include <algorithm>

#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;
using Manager = BattleFloatTextManager;

namespace {

constexpr std::string_view kLabelPath = "Tween/Text";

bool Contains(const std::string& text, std::string_view word) {
  return text.find(word) != std::string::npos;
}

void TurnLabel(const SceneObject& display, const Quaternion& rotation) {
  if (const auto label = display.GetTransform()->Find(kLabelPath))
    label->SetLocalRotation(rotation);
}

}  // namespace

void Manager::Awake() {
  BattleComponent::Awake();
  JoinScalers();
  template_ = GetTransform()->Find("FloatText")->GetSceneObject();
  template_->SetActive(false);
}

void Manager::Start() {
  const auto parent = GetSceneObject()->GetParent();
  const auto owner = parent ? parent->GetComponent<BattlePlayer>() : nullptr;
  // Other parts of the battle can reach the texts through the hub. Without a BattlePlayer on the
  // parent, nothing is entered.
  if (owner && owner->hub) owner->hub->textManager = this;
}

void Manager::Update() {
  const auto camera = hub ? hub->battleCamera : nullptr;
  // Remove erases from textList during the loop, which Walk has to allow for; a plain loop over
  // the vector would go on with invalid iterators.
  for (const Live& text : Walk(textList)) {
    if (text->Update(Time::Delta(), camera)) Remove(text);
  }
}

void Manager::Reset() {
  for (const Live& text : Walk(textList)) {
    if (text->IsEndless()) Remove(text);
  }
}

// Unbind comes before the text goes into the pool, as it gives up the display object and clears
// the id and styles that the next user must not find.
void Manager::Remove(const Live& text) {
  std::erase(textList, text);
  DestryTextGO(text->Unbind());
  DestryFloatText(text);
}

int32_t Manager::FloatText(Text style, Text text, Node space, float delay, bool revert,
                           const Vector2& offset, const SharedRef<Role>& caster, Text colors) {
  return FloatText(style, text, space, delay, revert, offset, caster, nullptr, {}, -1, colors);
}

int32_t Manager::FloatText(Text style, Text text, Node space, float delay, bool revert,
                           const Vector2& offset, const SharedRef<Role>& caster,
                           const Live& floatText, Text multiSegmentStyle, int32_t, Text colors) {
  // Looks at the whole joined string, so "skill" in the name of a later segment's style counts
  // too.
  const bool isSkill = Contains(style, "skill");
  const auto hud = isSkill && caster ? caster->GetHud() : nullptr;
  const Node bar = hud ? hud->root : nullptr;
  const Live shown = floatText ? floatText : CreateFloatText();
  const int32_t uuid = shown->uuid;
  // A text that is passed in must still be bound, since its display object is moved and filled
  // again.
  Display display = shown->root;
  if (!floatText)
    display = bar ? CreateTextRoleGO(bar) : CreateTextGO();
  else if (bar)
    SetTextRoleGO(display, bar);
  else
    SetGO(display);

  const auto multiStyle =
      multiSegmentStyle.empty() ? nullptr : styles->GetStyleByName(multiSegmentStyle);
  std::vector<std::string> segments = Split(text, '\t');
  // The code below relies on a first segment, even an empty one.
  if (segments.empty()) segments.emplace_back();
  // Comes before the numbers are formatted, so that the icon's name is neither shown nor taken for
  // one.
  const auto icon = Contains(style, "buff") ? SplitOffIcon(segments[0]) : nullptr;
  std::vector<BattleFloatText::Style> looks;
  for (const std::string& name : Split(style, '\t')) looks.push_back(styles->GetStyleByName(name));
  if (looks.empty() || !looks[0]) {
    // A text that was passed in keeps what it showed. A new one goes back to the pools, and
    // FindFloatText won't find the id that is answered.
    if (floatText) return uuid;
    DestryTextGO(display);
    DestryFloatText(shown);
    return uuid;
  }

  // FormatByUnits appends, so the last text's numbers have to go first.
  numberSet.clear();
  segments[0] = FormatByUnits(segments[0], numberSet);
  // The style is shared by the texts that use it and may carry a scale set for another. Bind reads
  // the scale, so this has to come before it.
  looks[0]->SetScale(Vector3(1));
  // With an offset of (10, 20) and a LayerOffset of (0, 5), a text is bound with (10, 25), but a
  // skill's with (0, 5).
  shown->Bind(looks, display, space, segments, delay, revert,
              (isSkill ? Vector2(0) : offset) + LayerOffset, multiStyle, Split(colors, '\t'), icon);
  // Has to follow Bind, which turns the icons off.
  ShowStyleIcon(*shown);
  // One that was passed in is in the list already; a second entry would advance it twice a frame.
  if (!floatText) textList.push_back(shown);
  return uuid;
}

BattleFloatText::Icon Manager::FindIcon(Text name) const {
  return identifySet ? identifySet->GetAssetByName(name) : nullptr;
}

// "Burn#fire" leaves "Burn" in the segment and looks up "fire". The segment is cut even if there
// is no such icon, and without a "#" it stays whole.
BattleFloatText::Icon Manager::SplitOffIcon(std::string& segment) const {
  const std::vector<std::string> parts = Split(segment, '#');
  if (parts.size() < 2) return nullptr;
  segment = parts[0];
  return FindIcon(parts[1]);
}

void Manager::ShowStyleIcon(BattleFloatText& text) const {
  const std::string& name = text.style->identifyingName;
  if (name.empty()) return;
  if (const auto icon = FindIcon(name))
    text.SetIdentifying(icon);
  else
    Log::Error("标识图片资源中未配置:{0}", name);
}

Manager::Live Manager::FindFloatText(int32_t uuid) const {
  const auto found = std::ranges::find(textList, uuid, &BattleFloatText::uuid);
  return found == textList.end() ? nullptr : *found;
}

// ---- Texts and display objects ----

Manager::Live Manager::CreateFloatText() {
  if (textPools.empty()) textPools.push_back(std::make_shared<BattleFloatText>());
  const Live text = textPools.back();
  textPools.pop_back();
  text->uuid = floatTextId;
  // Adding in 64 bits avoids signed overflow: after 2147483647 the counter goes on at -2147483648.
  // It is static, so managers share one row of ids.
  floatTextId = static_cast<int32_t>(int64_t{floatTextId} + 1);
  return text;
}

void Manager::DestryFloatText(const Live& text) {
  if (text) textPools.push_back(text);
}

Manager::Display Manager::TakeDisplay() {
  // A display object in the pool stays a child of the bar where it last stood and can be destroyed
  // along with it. Such entries have to go before one is taken.
  std::erase(goPools, nullptr);
  if (goPools.empty()) return SceneObject::Instantiate(template_);
  const Display display = goPools.back();
  goPools.pop_back();
  return display;
}

Manager::Display Manager::CreateTextGO() {
  const Display display = TakeDisplay();
  SetGO(display);
  return display;
}

Manager::Display Manager::CreateTextRoleGO(Node role) {
  const Display display = TakeDisplay();
  SetTextRoleGO(display, role);
  return display;
}

// The display object may come from a bar, where SetTextRoleGO changed its parent, place and label
// rotation, so these are copied from the model again.
void Manager::SetGO(Display go) {
  const Transform& model = *template_->GetTransform();
  Transform& place = *go->GetTransform();
  place.SetParent(GetTransform(), false);
  place.SetLocalPosition(model.GetLocalPosition());
  place.SetLocalScale(model.GetLocalScale());
  if (const auto label = model.Find(kLabelPath)) TurnLabel(*go, label->GetLocalRotation());
}

void Manager::SetTextRoleGO(Display go, Node role) {
  Transform& place = *go->GetTransform();
  place.SetParent(role, false);
  place.SetLocalPosition(Vector3(0));
  place.SetLocalScale(template_->GetTransform()->GetLocalScale());
  // At a bar the label stands without the rotation that the model may give it on the canvas.
  TurnLabel(*go, kNoRotation);
}

void Manager::DestryTextGO(Display go) {
  if (!go) return;
  go->SetActive(false);
  goPools.push_back(go);
}

namespace {
using Text = Manager::Text;
// Both overloads of FloatText begin with the same seven parameters. `Rest` is what follows them,
// by which Overload picks one.
template <class... Rest>
using Floating = int32_t(Text, Text, Manager::Node, float, bool, const Vector2&,
                         const SharedRef<Role>&, Rest...);
const auto kManager = Register<Manager, BattleComponent>()
                          .Method<&Manager::Awake>()
                          .Method<&Manager::Start>()
                          .Method<&Manager::Update>()
                          .Method<&Manager::Reset>()
                          .Method<Overload<Floating<Text>>(&Manager::FloatText)>()
                          .Method<Overload<Floating<const Manager::Live&, Text, int32_t, Text>>(
                              &Manager::FloatText)>()
                          .Method<&Manager::FindFloatText>()
                          .Method<&Manager::CreateFloatText>()
                          .Method<&Manager::DestryFloatText>()
                          .Method<&Manager::CreateTextGO>()
                          .Method<&Manager::CreateTextRoleGO>()
                          .Method<&Manager::SetGO>()
                          .Method<&Manager::SetTextRoleGO>()
                          .Method<&Manager::DestryTextGO>()
                          .Field<&Manager::isEnableFloatTextOutline>()
                          .Field<&Manager::floatTextId>()
                          .Field<&Manager::styles>()
                          .Field<&Manager::identifySet>()
                          .Field<&Manager::LayerOffset>()
                          .Field<&Manager::template_>("template")
                          .Field<&Manager::goPools>()
                          .NotStored()
                          .Field<&Manager::textPools>()
                          .Field<&Manager::textList>()
                          .Field<&Manager::numberSet>();
}  // namespace

}  // namespace Druv::Battle
