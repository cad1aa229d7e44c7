#pragma once

#include "battle/playback/layout/battle_component.h"
#include "battle/presentation/texts/float_text.h"
#include "engine/object/method_shape.h"

namespace Druv::Battle {

// The numbers and words that rise over actors. Its object is their canvas, and its child
// "FloatText" the model of their display objects. Texts run out by themselves; they and their
// objects are used again.
class BattleFloatTextManager : public BattleComponent {
 public:
  using Text = const std::string&;
  using Display = scenix::Ref<scenix::SceneObject>;
  using Node = scenix::Ref<scenix::Transform>;
  using Live = scenix::SharedRef<BattleFloatText>;
  using Numbers = std::vector<double>;

  void Awake() override;
  void Start() override;
  void Update() override;
  void Reset() override;  // ends the endless texts: the hit that they wait for won't come

  // Floats a text over `space` and answers its id. `style`, `text` and `colors` have an entry for
  // each segment, joined by tabs. Signed numbers in the first segment are shortened. With "skill"
  // in `style` it stands at the caster's bar, without `offset`; with "buff", "#" and an icon's name
  // may follow the first segment. Nothing shows when the first style is unknown.
  int32_t FloatText(Text style, Text text, Node space, float delay, bool revert,
                    const scenix::Vector2& offset, const scenix::SharedRef<Role>& caster,
                    Text colors);
  // The same into `floatText`, unless that is null; it keeps its id.
  int32_t FloatText(Text style, Text text, Node space, float delay, bool revert,
                    const scenix::Vector2& offset, const scenix::SharedRef<Role>& caster,
                    const Live& floatText, Text multiSegmentStyle, int32_t segment, Text colors);
  Live FindFloatText(int32_t uuid) const;  // null once it is over

  static std::string Number2UnitsFormat(int64_t number);  // "99999", "100k", "1000k", "1m"
  // Shortens each number that has a sign, and appends its value to `numbers`.
  std::string FormatByUnits(Text textstr, scenix::InOut<Numbers> numbers) const;
  // For the scripts: sets the style's scale by its `scaleInfos`.
  void CalculateTextScale(BattleFloatText::Style style, const Numbers& numbers,
                          const scenix::SharedRef<Role>& caster, int32_t segment) const;

  Live CreateFloatText();  // with a new id
  void DestryFloatText(const Live& text);
  Display CreateTextGO();
  Display CreateTextRoleGO(Node role);
  void SetGO(Display go);
  void SetTextRoleGO(Display go, Node role);
  void DestryTextGO(Display go);

  static inline bool isEnableFloatTextOutline = false;
  static inline int32_t floatTextId = 0;

  scenix::Ref<BattleFloatTextStyleCollection> styles;
  scenix::Ref<BattleAssetIdentifyCollection> identifySet;
  scenix::Vector2 LayerOffset{0};  // of every text

  Display template_;
  std::vector<Display> goPools;
  std::vector<Live> textPools;
  std::vector<Live> textList;  // the live ones, the oldest first
  Numbers numberSet;           // of the last text

 private:
  void Remove(const Live& text);
  Display TakeDisplay();
  BattleFloatText::Icon FindIcon(Text name) const;
  BattleFloatText::Icon SplitOffIcon(std::string& segment) const;
  void ShowStyleIcon(BattleFloatText& text) const;
};

}  // namespace Druv::Battle
