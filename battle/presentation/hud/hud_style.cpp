/*
 * Registers the style asset of the bars and the enum for their direction; there is no logic here,
 * only data. BattleHud reads speed, limits, prefabs and offsets from it while it draws and moves
 * its bars. The direction is the one value here that a bar can override for itself.
 */
#include "battle/presentation/hud/hud_style.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/sprites/sprite_assets.h"

namespace Druv::Battle {

using namespace scenix;

namespace {
using enum BattleHudStyle::Direction;
const bool kDirections =
    RegisterEnum<BattleHudStyle::Direction, Default, Horizontal, Vertical, Fill>();
// `animatSpeed` is in full bars per second, so 0.5 takes two seconds from empty to full.
// `hpWarningMinLimit` is a share of the full health, not a number of points.
const auto kStyle = Register<BattleHudStyle, DataAsset>()
                        .Field<&BattleHudStyle::direction>()
                        .Field<&BattleHudStyle::animatSpeed>()
                        .Field<&BattleHudStyle::animatHPSpeed>()
                        .Field<&BattleHudStyle::fadeSpeed>()
                        .Field<&BattleHudStyle::bossHpAnimSpeed>()
                        .Field<&BattleHudStyle::bossHpAnimMaxTime>()
                        .Field<&BattleHudStyle::bossMpAnimSpeed>()
                        .Field<&BattleHudStyle::bossMpAnimMaxTime>()
                        .Field<&BattleHudStyle::spAnimateMaxLimit>()
                        .Field<&BattleHudStyle::buffIcons>()
                        .Field<&BattleHudStyle::buffTemplate>()
                        .Field<&BattleHudStyle::mpEffect>()
                        .Field<&BattleHudStyle::mpEffectOffset>()
                        .Field<&BattleHudStyle::hpWarningEffect>()
                        .Field<&BattleHudStyle::hpWarningEffectOffset>()
                        .Field<&BattleHudStyle::hpWarningMinLimit>()
                        .Field<&BattleHudStyle::enableHpWarningBlink>();
}  // namespace

}  // namespace Druv::Battle
