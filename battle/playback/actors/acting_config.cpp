/*
 * Registers the enums and settings types that skill tracks hand to a card's animator, with the
 * fields of each. It has no logic of its own: static constants do the work at program start, in
 * the order in which they stand.
 */
#include "battle/playback/actors/acting_config.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {
using MoveType = MoveAttackConfig::MoveType;
// All four goals are listed; a new one has to be added here as well.
const bool kGoals =
    RegisterEnum<e_MoveTo, e_MoveTo::Target, e_MoveTo::Row, e_MoveTo::Team, e_MoveTo::Center>();
const bool kMoves = RegisterEnum<MoveType, MoveType::Forward, MoveType::Backward>();
// Comes before the two types that name it as their base, since constants in one file are
// initialised from top to bottom.
const auto kAttach = Register<AnimAttachConfig>();
const auto kBool = Register<AttachBoolConfig, AnimAttachConfig>()
                       .Field<&AttachBoolConfig::animStr>()
                       .Field<&AttachBoolConfig::animBool>();
const auto kInt = Register<AttachIntConfig, AnimAttachConfig>()
                      .Field<&AttachIntConfig::animStr>()
                      .Field<&AttachIntConfig::value>();
const auto kActing = Register<ActingConfig>()
                         .Field<&ActingConfig::ActingNode>()
                         .Field<&ActingConfig::TargetNodes>()
                         .Field<&ActingConfig::moveFromOrigin>()
                         .Field<&ActingConfig::AttachBool>()
                         .Field<&ActingConfig::moveTo>();
// By default m_AnimStr pairs Forward, 0, with "Move" and Backward, 1, with "Return", so its order
// must follow the enum.
const auto kMove = Register<MoveAttackConfig>()
                       .Field<&MoveAttackConfig::m_AnimStr>()
                       .Field<&MoveAttackConfig::moveCurve>()
                       .Field<&MoveAttackConfig::moveType>()
                       .Field<&MoveAttackConfig::AnimTrigger>();
const auto kMoveOfActor = Register<BattleActorMoveAttackCfg>()
                              .Field<&BattleActorMoveAttackCfg::targetLayoutPos>()
                              .Field<&BattleActorMoveAttackCfg::moveAttackConfig>();
}  // namespace

}  // namespace Druv::Battle
