/*
 * Fills the card about a hero and leads it through its states. The manager sets `manager` on a
 * card from the pool and calls SetData, which writes the texts, the star and the camp and ends in
 * SwitchState; taps reach the SwitchState without an argument. Only the introduction starts
 * DetermineFrameSize, which measures the two texts a frame later and enlarges the frames from the
 * sizes that Awake recorded. Reset takes all this back, so that the next hero starts from
 * STATE_UNKNOWN and unchanged frames.
 */
#include "battle/presentation/bubbles/introduction_bubble.h"

#include "battle/playback/actors/role_data.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "core/config/utility_tool.h"
#include "engine/base/walk.h"
#include "engine/draw/sprite.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {

using namespace scenix;
using Bubble = BattleIntroductionBubble;
using enum Bubble::BubbleState;

namespace {

// Takes channels from 0 to 255 and gives them from 0 to 1 with full alpha: 255 becomes 1, and 100
// about 0.39.
constexpr Color Rgb(float red, float green, float blue) {
  return {red / 255, green / 255, blue / 255, 1};
}

// The color has to be a key of bubbleColor, since the result of Find is dereferenced at once.
Bubble::BubbleStarInfo Star(std::string_view color, int32_t langKey) {
  return {langKey, *Bubble::bubbleColor.Find(color)};
}

// Writes `part` even when the path leads nowhere, so a missing child leaves null there; that is
// why the setters below test their parts before they use them.
template <class T>
void FindPart(const Transform& root, std::string_view path, Ref<T>& part) {
  const auto found = root.Find(path);
  part = found ? found->GetSceneObject()->GetComponent<T>() : nullptr;
}

// Takes components of differing types by their common base and switches the object that each one
// sits on.
void SetShown(std::initializer_list<Ref<Component>> parts, bool shown) {
  for (const Ref<Component>& part : Walk(parts)) {
    if (part) part->GetSceneObject()->SetActive(shown);
  }
}

void SetText(const Bubble::Label& label, const std::string& text) {
  if (label) label->SetText(text);
}

}  // namespace

// Has to stay above kStars: Star looks the colors up while that table is built, and within one
// source file such tables are built in the order of their definitions.
const OrderedMap<std::string, Color> Bubble::bubbleColor = {
    {"white", Rgb(225, 223, 246)},  {"red", Rgb(255, 100, 100)}, {"yellow", Rgb(255, 220, 44)},
    {"purple", Rgb(243, 141, 255)}, {"blue", Rgb(91, 180, 255)}, {"green", Rgb(111, 238, 101)}};

// The keys are the values of Hero_Star, 1 to 15. This is the default of `starDesc`, which is what
// SetStar reads.
const OrderedMap<int32_t, Bubble::BubbleStarInfo> Bubble::kStars = {
    {1, Star("green", 60110)},  {2, Star("blue", 60042)},   {3, Star("blue", 60043)},
    {4, Star("purple", 60044)}, {5, Star("purple", 60112)}, {6, Star("yellow", 60045)},
    {7, Star("yellow", 60046)}, {8, Star("red", 60047)},    {9, Star("red", 60048)},
    {10, Star("white", 60049)}, {11, Star("white", 60055)}, {12, Star("white", 60056)},
    {13, Star("white", 60057)}, {14, Star("white", 60058)}, {15, Star("white", 60059)}};

void Bubble::Awake() {
  const Transform& root = *GetTransform();
  FindPart(root, "BubbleFrame", bubbleFrame);
  FindPart(root, "BubbleFrame/TextFrame1", textFrame1);
  FindPart(root, "BubbleFrame/TextFrame1/Text", info1);
  FindPart(root, "BubbleFrame/TextFrame1/Text/Text", _info1);
  FindPart(root, "BubbleFrame/TextFrame2", textFrame2);
  FindPart(root, "BubbleFrame/TextFrame2/Text", info2);
  FindPart(root, "BubbleFrame/TextFrame2/Text/Text", _info2);
  FindPart(root, "BubbleFrame/Camp", camp);
  FindPart(root, "BubbleFrame/Star", stars);
  FindPart(root, "BubbleFrame/Name", heroName);
  FindPart(root, "BubbleFrame/Words", words);
  FindPart(root, "BubbleFrame/TipsWord", tipsWord);
  FindPart(root, "BubbleFrame/superStar", superStar);
  // Recorded only once, so that a later Awake can't take frames already enlarged by Grow for the
  // original ones.
  if (!defaultBubbleInfo.Empty()) return;
  for (const Frame& frame : {bubbleFrame, textFrame1, textFrame2}) {
    // A missing frame gets no record, and Grow then passes over it.
    if (!frame) continue;
    defaultBubbleInfo.Set(frame,
                          {frame->GetSizeDelta(), frame->GetTransform()->GetLocalPosition()});
  }
}

void Bubble::Reset() {
  // Comes first, because a DetermineFrameSize that still waits for its frame would otherwise
  // enlarge the card after it was put back.
  StopAllRoutines();
  // A height of 0 restores the recorded size, and for textFrame2 the recorded place as well.
  for (const Frame& frame : {bubbleFrame, textFrame1, textFrame2}) Grow(frame, 0);
  manager = nullptr;
  // SwitchState ignores a state that is already current. Without this, the next hero shown in the
  // same state would get no measuring and no change of the visible parts.
  curState = STATE_UNKNOWN;
}

// ---- What it says ----

void Bubble::SetData(const SharedRef<BattleBubbleData>& data, BubbleState state, Text tipStr) {
  const BattleBubbleData& hero = *data;
  SetHeroName(hero.heroName);
  SetStar(hero.starLv);
  // `manager` has to be set before SetData is called. Without a collection the camp gets a null
  // picture.
  SetCamp(manager->collection ? manager->collection->GetSpriteByCampID(hero.campID) : nullptr);
  SetIntroduction1(hero.info1);
  SetIntroduction2(hero.info2);
  SetWords(hero.words);
  SetTipWords(tipStr);
  // Comes last, so that the texts are in place when the routine that it may start measures them.
  SwitchState(state);
}

void Bubble::SetHeroName(Text text) {
  SetText(heroName, text);
}

void Bubble::SetWords(Text text) {
  SetText(words, text);
}

void Bubble::SetTipWords(Text text) {
  SetText(tipsWord, text);
}

void Bubble::SetIntroduction1(Text text) {
  ShowIntroduction(info1, _info1, text);
}

void Bubble::SetIntroduction2(Text text) {
  ShowIntroduction(info2, _info2, text);
}

// DetermineFrameSize measures only the outer label, so both must hold the same text in the same
// size. Without a player the labels keep the font size that they have.
void Bubble::ShowIntroduction(Label outer, Label inner, Text text) {
  for (const Label& label : {outer, inner}) {
    SetText(label, text);
    if (label && manager && manager->player) label->SetFontSize(manager->player->fontSize);
  }
}

void Bubble::SetCamp(Ref<Sprite> sprite) {
  if (camp) camp->SetSprite(sprite);
}

void Bubble::SetStar(int32_t starLv) {
  const auto translate = Base::UtilityTool::GetLanguage;
  // `stars` is held as a rectangle, so the label that shows the grade is fetched from the same
  // object.
  const auto grade = stars ? stars->GetSceneObject()->GetComponent<UIText>() : nullptr;
  if (!translate || !grade) return;
  const auto star = static_cast<Hero_Star>(starLv);
  // Grades 2 to 5 are written in blue, grade 1 and those from 6 on in black. Below 1 the label
  // keeps its color.
  const bool isBlue = star >= Hero_Star::Blue && star <= Hero_Star::PurplePlus;
  if (star >= Hero_Star::Green) grade->SetColor(isBlue ? Color{0, 0, 1, 1} : kBlack);
  if (const BubbleStarInfo* info = starDesc.Find(starLv)) grade->SetText(translate(info->langKey));
}

// ---- Its states ----

void Bubble::SwitchState(BubbleState state) {
  // The exchange stores the new state and yields the old one, so a call with the current state
  // ends here and starts no second routine.
  if (std::exchange(curState, state) == state) return;
  const bool introduces = state == STATE_INTRADUCTION;
  // STATE_UNKNOWN, or a number outside the enum that the manager has cast, is stored but changes
  // nothing on the screen.
  if (!introduces && state != STATE_TALKING && state != STATE_TIPS_CLICK) return;
  SetShown({textFrame1, info1, _info1, textFrame2, info2, _info2, camp, heroName, stars},
           introduces);
  SetShown({words}, state == STATE_TALKING);
  SetShown({tipsWord}, state == STATE_TIPS_CLICK);
  if (introduces)
    StartRoutine(DetermineFrameSize(0));
  else
    SetShown({superStar}, false);
}

// The last step goes to the manager, which calls Reset on this very card and releases it, so code
// added after that call could no longer count on `manager` or `curState`. In STATE_UNKNOWN nothing
// happens.
void Bubble::SwitchState() {
  if (curState == STATE_TIPS_CLICK)
    SwitchState(STATE_INTRADUCTION);
  else if (curState == STATE_INTRADUCTION)
    SwitchState(STATE_TALKING);
  else if (curState == STATE_TALKING)
    manager->DestroyBattleIntroductionBubble();
}

void Bubble::onClick() {
  SwitchState();
}

Routine Bubble::DetermineFrameSize(float) {
  co_await NextFrame();  // the texts are laid out meanwhile
  // How much taller than one line a text is. A shorter text and a missing label both count as 0.
  const auto excess = [&](const Label& label) {
    return label ? std::max(label->GetRectangle()->GetSize().y - defaultHeight, 0.0f) : 0;
  };
  // With a defaultHeight of 30.667, a first text 61.334 high and a second of one line give 30.667
  // and 0. Then textFrame1 and bubbleFrame grow by 30.667, while textFrame2 keeps its size and
  // moves by 30.667.
  const float first = excess(info1), second = excess(info2);
  if (first == 0 && second == 0) co_return;
  // A style that includes either bottom corner moves the second frame up, any other moves it down.
  const bool growsUp =
      Overlap(style, BubbleStyle::BottomLeft) || Overlap(style, BubbleStyle::BottomRight);
  // The second frame hangs in the bubble's, so it is put back before that grows.
  Grow(bubbleFrame, 0);
  Grow(textFrame2, second, growsUp ? first : -first);
  Grow(textFrame1, first);
  Grow(bubbleFrame, first + second);
}

// From its recorded size. Only the second text frame ever moves.
void Bubble::Grow(Frame frame, float height, float up) {
  const BubbleInfo* recorded = defaultBubbleInfo.Find(frame);
  if (!frame || recorded == nullptr) return;
  // Calls don't add up: two calls with 20 leave the recorded height plus 20, not plus 40.
  frame->SetSizeDelta(recorded->sizeDelta + Vector2(0, height));
  if (frame != textFrame2) return;
  frame->GetTransform()->SetLocalPosition(recorded->localPosition + Vector3(0, up, 0));
}

float Bubble::Clamp1(float value, float max) {
  return value / max;
}

namespace {
using enum Bubble::Hero_Star;
const bool kStates = RegisterEnum<Bubble::BubbleState, STATE_UNKNOWN, STATE_INTRADUCTION,
                                  STATE_TALKING, STATE_TIPS_CLICK>();
const bool kGrades =
    RegisterEnum<Bubble::Hero_Star, Green, Blue, BluePlus, Purple, PurplePlus, Yellow, YellowPlus,
                 Red, RedPlus, White, White_1, White_2, White_3, White_4, White_5>();
const auto kStar = Register<Bubble::BubbleStarInfo>()
                       .Field<&Bubble::BubbleStarInfo::langKey>()
                       .Field<&Bubble::BubbleStarInfo::color>();
const auto kFrame = Register<Bubble::BubbleInfo>()
                        .Field<&Bubble::BubbleInfo::sizeDelta>()
                        .Field<&Bubble::BubbleInfo::localPosition>();
// SwitchState has two overloads, so each is picked by its signature; the bare name would be
// ambiguous as a template argument.
const auto kBattleIntroductionBubble =
    Register<Bubble, Component>()
        .Method<&Bubble::Awake>()
        .Method<&Bubble::Reset>()
        .Method<&Bubble::SetData>()
        .MethodNamed<&Bubble::SetHeroName>("SetName")
        .Method<&Bubble::SetWords>()
        .Method<&Bubble::SetTipWords>()
        .Method<&Bubble::SetIntroduction1>()
        .Method<&Bubble::SetIntroduction2>()
        .Method<&Bubble::SetCamp>()
        .Method<&Bubble::SetStar>()
        .Method<Overload<void(Bubble::BubbleState)>(&Bubble::SwitchState)>()
        .Method<Overload<void()>(&Bubble::SwitchState)>()
        .Method<&Bubble::onClick>()
        .Method<&Bubble::DetermineFrameSize>()
        .Method<&Bubble::Clamp1>()
        .Field<&Bubble::bubbleColor>()
        .Field<&Bubble::style>()
        .Field<&Bubble::defaultHeight>()
        .Field<&Bubble::starDesc>()
        .NotStored()
        .Field<&Bubble::manager>()
        .NotStored()
        .Field<&Bubble::curState>()
        .NotStored()
        .Field<&Bubble::bubbleFrame>()
        .Field<&Bubble::textFrame1>()
        .Field<&Bubble::textFrame2>()
        .Field<&Bubble::stars>()
        .Field<&Bubble::superStar>()
        .Field<&Bubble::info1>()
        .Field<&Bubble::_info1>()
        .Field<&Bubble::info2>()
        .Field<&Bubble::_info2>()
        .Field<&Bubble::heroName>()
        .Field<&Bubble::words>()
        .Field<&Bubble::tipsWord>()
        .Field<&Bubble::camp>()
        .Field<&Bubble::defaultBubbleInfo>()
        .NotStored();
}  // namespace

}  // namespace Druv::Battle
