// The sources of what test battles load.
#include "battle/playback/test_battle.h"
#include "engine/base/text.h"

namespace Druv::Battle {

using scenix::Join;
using scenix::Replace;
using scenix::ToText;

namespace {

// `text` with "$0", "$1" and so on filled in.
template <class... A>
std::string Fill(std::string text, const A&... parts) {
  // The fold fills the markers from left to right in text that already holds the earlier parts, so
  // a "$1" inside the part for "$0" is filled too. Parts with markers of their own must therefore
  // be filled beforehand. Ten markers are the limit, as filling "$1" would also hit the start of
  // "$10".
  int index = 0;
  ((text = Replace(text, "$" + ToText(index++), scenix::Format("{0}", parts))), ...);
  return text;
}

// One for each position: "$0" is that, "$1" and "$2" are its place.
std::string ForPositions(const std::string& text) {
  // Indexed by n / 3, three positions to a row. Position 7 has column 7 % 3 = 1, so x = 1 * 2 - 2
  // = 0, and row 2, so y = 1.5.
  constexpr float kRows[] = {-1.5f, -4, 1.5f, 4};
  std::vector<std::string> all;
  // Text may leave out the place: "$0" alone gives the numbers 0 to 11, separated by commas.
  for (int n = 0; n < 12; ++n) all.push_back(Fill(text, n, n % 3 * 2 - 2, kRows[n / 3]));
  return Join(all, ",");
}

// An object with a rectangle and one component of `type`. `size` is the inside of a JSON array,
// such as "200, 10", and `children` is a list that is already joined with commas.
std::string Element(std::string_view name, std::string_view type, std::string_view size,
                    std::string_view children = "", std::string_view id = "") {
  // The id brings its own comma, and without an id nothing is put in, so the JSON is valid in both
  // cases.
  return Fill(R"({"name": "$0", $4 "children": [$3], "components": [
      {"class": "UIRectangle", "fields": {"sizeDelta": [$2]}}, {"class": "$1"}]})",
              name, type, size, children, id.empty() ? "" : Fill(R"("id": "$0",)", id));
}

// The name is the id too, which is how the hub in LayoutText refers to a canvas, as in
// "#CanvasHud".
std::string Canvas(std::string_view name, std::string_view manager, std::string_view children) {
  // "#camera" is the id of the camera in LayoutText, so a canvas works only inside such a layout.
  // The manager's text comes without a comma and gets its leading one here, if there is a manager.
  return Fill(R"({"name": "$0", "id": "$0", "children": [$2], "components": [
      {"class": "UIRectangle"}, {"class": "UICanvas", "fields": {"mode": "Camera", "camera": "#camera"}},
      {"class": "UICanvasScaler", "fields": {"referenceResolution": [720, 1280]}} $1]})",
              name, manager.empty() ? "" : "," + std::string(manager), children);
}

std::string Bars(const TestBattle::Additions& more) {
  // The parts of a bar are written once, with "@" where the position belongs. "$" wouldn't do,
  // since Fill still has to work on the text around them.
  std::vector<std::string> parts = {Element("Level", "UIText", "20, 20", "", "level@")};
  for (const std::string name :
       {"hp_bg", "hp_di", "hp_bar", "mp_bg", "mp_bar", "sp_bg", "sp_bar"}) {
    parts.push_back(Element(name, "UIImage", "200, 10", "", name + "@"));
  }
  // Every reference here has to match an id given above. The bar's own object also serves as its
  // root and as its list of buffs.
  const std::string bar = R"({"name": "Hud@", "id": "hud@", "children": [$0], "components": [
      {"class": "UIRectangle"},
      {"class": "$1", "fields": {$2 "root": "#hud@", "buffList": "#hud@", "level": "#level@",
       "hp_bg": "#hp_bg@", "hp_di": "#hp_di@", "hp_bar": "#hp_bar@", "mp_bg": "#mp_bg@",
       "mp_bar": "#mp_bar@", "sp_bg": "#sp_bg@", "sp_bar": "#sp_bar@"}}]})";
  // What the boss's bar has beyond the others: lists of layers, here with one image each. The text
  // ends with a comma because "root" follows it.
  const std::string layers = R"("bar": ["#hp_bar@"], "bar_di": ["#hp_di@"],)";
  std::vector<std::string> all;
  for (int n = 0; n < 12; ++n) {
    // The default bossPosition of -1 equals no n, so all twelve bars are then plain ones.
    const std::string filled = n == more.bossPosition
                                   ? Fill(bar, Join(parts, ","), "BattleHudBoss", layers)
                                   : Fill(bar, Join(parts, ","), "BattleHud", "");
    // Comes last, so that ids and the references to them change together: for n = 3, "hp_bar@" and
    // "#hp_bar@" become "hp_bar3" and "#hp_bar3".
    all.push_back(Replace(filled, "@", ToText(n)));
  }
  return Join(all, ",");
}

std::string Nodes() {
  // Node n refers to bar n by "#hud$0", an id that Bars gives out. Both have to cover the same
  // positions.
  const std::string actors = ForPositions(R"({"name": "Node$0", "id": "node$0",
      "position": [$1, $2, 0], "components": [{"class": "Director"}, {"class": "AudioSource"},
      {"class": "BattleActorNode", "fields": {"order": $0, "Hud": "#hud$0"}}]})");
  // The same places as the actors', but at z = 1 instead of 0, while the camera stands at z = -10.
  // These nodes have neither an order nor a bar.
  const std::string summons = ForPositions(R"({"name": "Summon$0", "id": "summon$0",
      "position": [$1, $2, 1], "components": [{"class": "Director"}, {"class": "BattleActorNode"}]})");
  // The three lists run over the positions in the same order, so that an index is a position:
  // nodeMap is 0 to 11, and the node lists hold "#node0" to "#node11" and "#summon0" to
  // "#summon11". The nodes for summons are children of the weapons' object, next to the left and
  // the right weapon.
  return Fill(R"(
    {"name": "Actors", "id": "actors", "children": [$0], "components": [
      {"class": "BattleLayoutDescriptor", "fields": {"nodeMap": [$1], "descriptor": "F3B3"}},
      {"class": "BattleActorManager", "fields": {"nodeList": [$2], "center": "#actors"}}]},
    {"name": "Weapons", "id": "weapons", "components": [{"class": "BattleWeaponManager", "fields": {
        "nodeList": [$3], "leftWeapon": "#left", "rightWeapon": "#right"}}], "children": [$4,
      {"name": "Left", "id": "left", "components": [{"class": "Director"}, {"class": "BattleActorNode"}]},
      {"name": "Right", "id": "right", "components": [{"class": "Director"}, {"class": "BattleActorNode"}]}]})",
              actors, ForPositions("$0"), ForPositions(R"("#node$0")"),
              ForPositions(R"("#summon$0")"), summons);
}

std::string Canvases(const TestBattle::Additions& more) {
  const std::string text = Element("Text", "UILabel", "200, 40");
  const std::string icon = Element("imgType", "UIImage", "20, 20");
  // Two groups, one inside the other, around the label and the icon: FloatText holds Tween, and
  // Tween holds Text and imgType.
  const std::string display =
      Element("FloatText", "UICanvasGroup", "200, 40",
              Element("Tween", "UICanvasGroup", "200, 40", text + "," + icon));
  // Three of the canvases have a manager that the hub refers to. CanvasBuff has none, just the
  // rows "Row_0" to "Row_11". The managers' styles are named by bundle path and have their sources
  // in Content().
  return Join(
      {Canvas("CanvasHud", R"({"class": "BattleHudManager", "fields": {"style": "styles/hud"}})",
              Bars(more)),
       Canvas("CanvasBuff", "", ForPositions(R"({"name": "Row_$0"})")),
       Canvas("CanvasFloatText",
              R"({"class": "BattleFloatTextManager", "fields": {"styles": "styles/texts"}})",
              display),
       Canvas("CanvasTalkingBubble",
              Fill(R"({"class": "BattleTalkingBubbleManager", "fields": {$0
           "style": "styles/talk", "collection": "styles/bubbles"}})",
                   more.bubbleFields),
              more.bubbles)},
      ",");
}

std::string LayoutText(const TestBattle::Additions& more) {
  // The hub, the input, the effects' manager and an animator share the root object, hence
  // "#layout" for several fields. The animator has to be there, because BindingCameraShakeTrack
  // looks for it on the hub's object. The camera has no CameraBrain of its own, so camera shots
  // stay unbound unless cameraComponents brings one. Where a part goes decides its commas: "$2"
  // stands before other fields and ends with one, "$3" and "$4" follow other items and begin with
  // one.
  return Fill(R"({"name": "Layout", "id": "layout", "components": [
      {"class": "BattleComponentHub", "fields": {$2 "battleCamera": "#camera", "input": "#layout",
       "BackGroundRoot": "#background", "actorManager": "#actors", "weaponManager": "#weapons",
       "hudManager": "#CanvasHud", "textManager": "#CanvasFloatText", "fxManager": "#layout",
       "bubbleManager": "#CanvasTalkingBubble", "jumpoutManager": "#jumpout"}},
      {"class": "BattleInput", "fields": {"hub": "#layout"}}, {"class": "BattleFxManager"},
      {"class": "Animator", "fields": {$5}}],
    "children": [
      {"name": "Camera", "id": "camera", "position": [0, 0, -10],
       "components": [{"class": "Camera", "fields": {"orthographic": true}} $3]},
      {"name": "Background", "id": "background"},
      {"name": "Jumpout", "id": "jumpout", "components": [{"class": "BattleJumpoutManager"}]},
      $0, $1 $4]})",
              Nodes(), Canvases(more), more.hubFields, more.cameraComponents, more.children,
              more.animatorFields);
}

std::string Introduction() {
  // A text within a text, used by both text frames.
  const std::string line =
      Element("Text", "UIText", "200, 30", Element("Text", "UIText", "200, 30"));
  std::vector<std::string> parts = {Element("TextFrame1", "UIImage", "220, 40", line),
                                    Element("TextFrame2", "UIImage", "220, 40", line),
                                    Element("Camp", "UIImage", "20, 20")};
  for (const char* name : {"Star", "Name", "Words", "TipsWord", "superStar"}) {
    parts.push_back(Element(name, "UIText", "100, 30"));
  }
  // The result nests as Introduction, BubbleFrame, TextFrame1, Text, Text. The other parts are
  // direct children of BubbleFrame.
  return Element("Introduction", "BattleIntroductionBubble", "240, 200",
                 Element("BubbleFrame", "UIImage", "240, 200", Join(parts, ",")));
}

// The styles differ in name and type only. They share their two colours and the clip
// "styles/rise", which moves a text from 0 to 50 in a second.
std::string TextStyle(std::string_view name, std::string_view type) {
  return Fill(R"({"class": "BattleFloatTextStyle", "fields": {"styleName": "$0", "type": "$1",
      "animation": "styles/rise", "color": [1, 0, 0, 1], "color2": [1, 1, 0, 1]}})",
              name, type);
}

// The controller and the materials are named by bundle path. Their sources stand in Content(), and
// a renamed path has to change in both places.
constexpr const char* kHero = R"({"name": "Hero", "components": [
    {"class": "Card", "fields": {"isOffline": true}},
    {"class": "CardConfig", "fields": {"size": 2, "anchor": [0, 1, 0], "AttackRangeFixed": 1}},
    {"class": "Animator", "fields": {"controller": "models/moves"}}],
  "children": [{"name": "Body", "components": [{"class": "SkinnedMeshRenderer", "fields": {
    "sharedMaterials": ["models/Skin", "models/Shadow"]}}]}]})";

// "Move" takes it to its target in a second, "Return" back.
constexpr const char* kMoves = R"({"class": "AnimatorController", "fields": {
  "parameters": [{"name": "Move"}, {"name": "Return"}, {"name": "Born"}, {"name": "SkillStart"},
                 {"name": "ShowTrigger"}, {"name": "Show", "type": "Bool"},
                 {"name": "Skill", "type": "Int"}],
  "transitions": [{"to": "Forward", "conditions": [{"parameter": "Move"}]},
                  {"to": "Back", "conditions": [{"parameter": "Return"}]}],
  "states": [{"name": "Idle"}, $0, $1]}})";
// "$0" is the state's name and "$1" the moveState of its behaviour. Both slopes are 1 between (0,
// 0) and (1, 1), so the curve is a straight line: after 0.25 s a quarter of the way is done. At
// exit time 1 the state goes back to Idle.
constexpr const char* kMoveState = R"({"name": "$0", "transitions": [{"to": "Idle", "exitTime": 1}],
  "behaviours": [{"class": "ControlBattleBehaviour", "fields": {"moveState": "$1", "moveCurve": {
    "keys": [{"time": 0, "value": 0, "outSlope": 1}, {"time": 1, "value": 1, "inSlope": 1}]}}}]})";

}  // namespace

TestBattle::File TestBattle::Skill(const std::string& name, double duration,
                                   const std::vector<TimelineEvent>& events) {
  std::vector<std::string> tracks;
  for (const TimelineEvent& event : events) {
    // The segment belongs to the track and not to the clip, so events of different segments can't
    // share one. A clip lasts 0.0625 s, which is four frames of kFrame: a hit at 0.5 s has its
    // clip from 0.5 to 0.5625 s.
    tracks.push_back(Fill(R"({"class": "EventTrack", "fields": {"segment": $0, "clips": [
        {"start": $1, "duration": 0.0625, "asset": {"class": "EventClip", "fields": {
          "template": {"eventName": "$2", "param": "$3"}}}}]}})",
                          event.segment, event.time, event.name, event.param));
  }
  // "strike" becomes "bundles/strike.data.json". The duration is written out, so that a timeline
  // without events, such as "opening", has a length too.
  return {"bundles/" + name + ".data.json",
          Fill(R"({"class": "Timeline", "fields": {"fixedDuration": $0, "tracks": [$1]}})",
               duration, Join(tracks, ","))};
}

// The name keeps its ".prefab", so kLayout ends in ".prefab.template.json".
TestBattle::File TestBattle::Layout(const std::string& name, const Additions& more) {
  return {"bundles/" + name + ".template.json", LayoutText(more)};
}

// Sources of objects end in ".template.json" and those of assets in ".data.json". References leave
// out "bundles/" and that ending: "styles/hud" means "bundles/styles/hud.data.json". A reference
// and its path have to be changed together.
std::vector<TestBattle::File> TestBattle::Content() {
  // The two states of the hero's moves are filled before they go into kMoves. Put in raw, the "$1"
  // within the first state would be taken for the second state's place. The script only has an
  // empty Update, so a test's own chunks decide what scripts do.
  return {
      {"bundles/luascript/init.lua", "function Update() end"},
      Layout(kLayout, {}),
      {"bundles/hero.prefab.template.json", kHero},
      {"bundles/models/moves.data.json",
       Fill(kMoves, Fill(kMoveState, "Forward", "forward"), Fill(kMoveState, "Back", "back"))},
      {"bundles/models/Skin.data.json", R"({"class": "Material", "fields": {"properties": {
          "floats": {"_EnableGray": 0, "_EnableDissolve": 0, "_EnableSelfLight": 0}}}})"},
      {"bundles/models/Shadow.data.json", R"({"class": "Material"})"},
      Skill("strike", 2, {{0.5, "OnHit"}, {1, "OnNext"}}),
      Skill("hurt", 0.5, {}),
      Skill("die", 0.5, {{0.25, "OnDie"}}),
      Skill("opening", 1, {}),
      {"bundles/spark.prefab.template.json", R"({"name": "Spark", "components": [
          {"class": "ParticleSystem", "fields": {"duration": 0.5}}, {"class": "ParticleBuff"}]})"},
      {"bundles/mask.prefab.template.json", R"({"name": "Mask", "children": [{"name": "Hole"}]})"},
      {"bundles/sky.prefab.template.json",
       R"({"name": "Sky", "components": [{"class": "SpriteRenderer"}]})"},

      {"bundles/styles/hud.data.json", R"({"class": "BattleHudStyle", "fields": {
          "buffIcons": "styles/icons", "buffTemplate": "styles/icon", "mpEffect": "styles/glow",
          "hpWarningEffect": "styles/glow"}})"},
      {"bundles/styles/icons.data.json", R"({"class": "SpriteAssets"})"},
      {"bundles/styles/icon.template.json",
       Element("Icon", "UIImage", "40, 40", Element("Count", "UIText", "20, 20"))},
      {"bundles/styles/glow.template.json", R"({"name": "Glow"})"},
      {"bundles/styles/texts.data.json", R"({"class": "BattleFloatTextStyleCollection", "fields": {
          "styles": ["styles/damage", "styles/buff", "styles/skill"]}})"},
      {"bundles/styles/damage.data.json", TextStyle("damage", "number")},
      {"bundles/styles/buff.data.json", TextStyle("buff", "buff")},
      {"bundles/styles/skill.data.json", TextStyle("skill", "number")},
      {"bundles/styles/rise.data.json", R"({"class": "AnimationClip", "fields": {"channels": [
          {"property": "localPosition",
           "curves": [{}, {"keys": [{"time": 0, "value": 0}, {"time": 1, "value": 50}]}]}]}})"},
      {"bundles/styles/talk.data.json", R"({"class": "BattleTalkingBubbleStyle", "fields": {
          "scale": {"keys": [{"time": 0, "value": 1}, {"time": 1.5, "value": 2}]},
          "alpha": {"keys": [{"time": 0, "value": 1}, {"time": 2, "value": 0}]}}})"},
      {"bundles/styles/bubbles.data.json", R"({"class": "BattleTalkingBubbleCollection", "fields": {
          "bubbles": ["styles/line"], "introductionBubbles": ["styles/introduction"]}})"},
      {"bundles/styles/line.template.json", R"({"name": "Line", "components": [
          {"class": "UIRectangle"}, {"class": "UIImage"}, {"class": "BattleTalkingBubble"}],
        "children": [{"name": "Text", "components": [
          {"class": "UIRectangle", "fields": {"anchorMin": [0, 0], "anchorMax": [1, 1],
                                              "sizeDelta": [-20, -10]}},
          {"class": "UIText", "fields": {"fontSize": 20}}]}]})"},
      {"bundles/styles/introduction.template.json", Introduction()}};
}

}  // namespace Druv::Battle
