/*
 * Holds the styles of floating texts and finds them by name. Loading a collection builds its name
 * map from its list, and lookups read the map alone, so a style put into the list later is found
 * only after OnLoaded has run again. A lookup hands out the shared style itself, and a change to
 * it reaches all who use that style. The constants at the end register the types and fields with
 * the engine's object system.
 */
#include "battle/presentation/texts/float_text_style.h"

#include "engine/animation/animation_clip.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

Vector3 BattleFloatTextStyle::GetScale() const {
  return scale;
}

void BattleFloatTextStyle::SetScale(const Vector3& value) {
  scale = value;
}

// Clearing first keeps names from an earlier load out of the map. Empty entries in the list are
// passed over, as they have no name to file them under.
void BattleFloatTextStyleCollection::OnLoaded() {
  stylesmap.Clear();
  for (const Style& style : styles) {
    if (style) stylesmap.Set(style->styleName, style);
  }
}

// A miss returns null after logging, so callers have to check the result.
Ref<BattleFloatTextStyle> BattleFloatTextStyleCollection::GetStyleByName(
    const std::string& name) const {
  if (const Style* style = stylesmap.Find(name)) return *style;
  Log::Error("Battle Float Text can not find style:{0}", name);
  return nullptr;
}

namespace {
using S = BattleFloatTextStyle;
using Collection = BattleFloatTextStyleCollection;
const bool kTypes = RegisterEnum<TextType, TextType::number, TextType::buff>();
const bool kProperties = RegisterEnum<S::PlayerProperty, S::PlayerProperty::Unknown,
                                      S::PlayerProperty::HP, S::PlayerProperty::Segment>();
const bool kDurations = RegisterEnum<S::AnimationDuration, S::AnimationDuration::Animation,
                                     S::AnimationDuration::FixedTime>();
const auto kRange =
    Register<S::ScaleRange>().Field<&S::ScaleRange::max>().Field<&S::ScaleRange::scale>();
const auto kScale = Register<S::ScaleInfo>()
                        .Field<&S::ScaleInfo::playerProperty>()
                        .Field<&S::ScaleInfo::enable>()
                        .Field<&S::ScaleInfo::scaleRanges>();
const auto kAnimation = Register<S::AnimationInfo>()
                            .Field<&S::AnimationInfo::durationType>()
                            .Field<&S::AnimationInfo::duration>();
// "Scale" goes through the getter and setter but reaches the same vector as the `scale` field.
const auto kStyle = Register<BattleFloatTextStyle, DataAsset>()
                        .Property<&S::GetScale, &S::SetScale>("Scale")
                        .Field<&S::styleName>()
                        .Field<&S::font>()
                        .Field<&S::animation>()
                        .Field<&S::fontSize>()
                        .Field<&S::fontStyle>()
                        .Field<&S::color>()
                        .Field<&S::color2>()
                        .Field<&S::type>()
                        .Field<&S::scaleInfos>()
                        .Field<&S::scale>()
                        .Field<&S::identifyingName>()
                        .Field<&S::animationInfo>();
// The map can always be rebuilt from the list in OnLoaded, so it need not be saved with the asset.
const auto kCollection = Register<Collection, DataAsset>()
                             .Method<&Collection::GetStyleByName>()
                             .Field<&Collection::styles>()
                             .Field<&Collection::stylesmap>()
                             .NotStored();
}  // namespace

}  // namespace Druv::Battle
