/*
 * Sets up a battle player in its scene, takes it down again, and puts the static state that
 * scripts change back to its defaults. The constructor makes the parts that last as long as the
 * player; Awake then gives both loaders their way back to it and looks up what the scene did not
 * assign. OnDestroy closes the battle, ends what still runs and releases what the steps hold.
 * Instance and activeList are shared by all players: Awake enters the player there and Close takes
 * it out. The registrations at namespace scope run during static initialization.
 */
#include "battle/playback/player/battle_player.h"

#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/loading/layout_directory.h"
#include "battle/playback/loading/layout_loader.h"
#include "battle/playback/player/battle_random.h"
#include "battle/playback/player/factory.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "battle/presentation/stage/light_controller.h"
#include "core/runtime/static_cleanup.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// What scripts leave in the static variables of battles.
class BattleStatics : public Base::IStaticCleanup {
 public:
  // A static that scripts can set has to be reset here, or its value outlives the cleanup. Unlike
  // Close, which clears one event, this clears the events of BattleEvent together.
  void CleanupStaticVariables() override {
    BattleEvent::ClearAll();
    Episode::CanExecuteBeforeResLoad = false;
    Episode::loadResourceTimeOut = Episode::kDefaultTimeOut;
    Episode::playEpisodeTimeOut = nullptr;
    Role::roleProto = nullptr;
    BattleInput::s_EnableInput = true;
  }
  int GetCleanupPriority() override { return 100; }
  std::string GetCleanupTargetName() override { return "BattlePlayer"; }
};

// From the start: scripts may listen long before there is a player.
const bool kIsCleanedUp =
    (Base::StaticVariableCleanupManager::RegisterCleanupTarget(std::make_shared<BattleStatics>()),
     true);

}  // namespace

// These five members are const, so they have to be made here and can't be replaced later. The
// loaders have no player until Awake sets it.
BattlePlayer::BattlePlayer()
    : battleEvent(std::make_shared<BattleEvent>()),
      factory(std::make_shared<Factory>()),
      layoutLoader(std::make_shared<BattleLayoutLoader>()),
      backgroundLoader(std::make_shared<BattleBackgroundLoader>()),
      lightTargetsSet(std::make_shared<RoleIdSet>()) {}

void BattlePlayer::Awake() {
  Instance = this;
  activeList.emplace_back(this);
  // A canvas that is already assigned wins over the search. If there is neither, the member stays
  // null, which ClearBattle allows for.
  if (!UICanvas) {
    if (const auto found = SceneObject::Find(kBelowHudCanvas)) {
      // The type needs its namespace here, because the member of the same name hides it inside the
      // class.
      UICanvas = found->GetComponent<scenix::UICanvas>();
    }
  }
  // Taken without a check, unlike the canvas and the lensrig: a director assigned earlier is
  // replaced by the one on this object.
  eventDirector = GetSceneObject()->GetComponent<Director>();
  layoutLoader->player = this;
  backgroundLoader->player = this;
  if (!lensrigController) {
    lensrigController = GetSceneObject()->GetComponentInChildren<LensrigController>();
  }
  EnterInternalHandlers();
  InitializeDimPlane();
}

// Empty, but Awake calls it and the registration below names it, so it can't simply be dropped.
void BattlePlayer::InitializeDimPlane() {}

void BattlePlayer::LateUpdate() {
  // Reaches the actors only; weapons and summons are in the other map and get no call from here.
  for (const auto& [id, role] : Walk(roles)) role->LateUpdate();
}

void BattlePlayer::OnDestroy() {
  Close();
  // Not covered by Close, which interrupts only a player that has played. One destroyed while it
  // still loads has its runs ended here.
  EndRoutines();
  // The layout and the models end with this object. The steps' bundles have to be given back.
  for (const auto& task : Walk(loadingTask)) {
    // The list holds other tasks too, roles among them; for those the cast gives null and they are
    // passed over.
    if (auto* step = dynamic_cast<Episode*>(task.get())) step->ClearLoader();
  }
}

namespace {

using P = BattlePlayer;

// Registered because lightTargetsSet is a registered field of this type. Count has a getter only.
const auto kIds = Register<RoleIdSet>()
                      .NoHotfix()
                      .Method<&RoleIdSet::Add>()
                      .Method<&RoleIdSet::Remove>()
                      .Method<&RoleIdSet::Contains>()
                      .Method<&RoleIdSet::Clear>()
                      .Property<&RoleIdSet::Count>();

// Lists the fields and the life-cycle methods; further methods join through Extend, as kPlay does.
// A new field has to be entered here by hand: battleStageType and startTime, for instance, are not
// in this list.
const auto kBattlePlayer = Register<BattlePlayer, Component>()
                               .Method<&P::Awake>()
                               .Method<&P::LateUpdate>()
                               .Method<&P::OnDestroy>()
                               .Method<&P::InitializeDimPlane>()
                               .Field<&P::activeList>()
                               .Field<&P::Instance>()
                               .Field<&P::lensrigController>()
                               .Field<&P::lightController>()
                               .Field<&P::layoutDirectory>()
                               .Field<&P::backgroundDirectory>()
                               .Field<&P::UICanvas>()
                               .Field<&P::mask>()
                               .Field<&P::eventDirector>()
                               .Field<&P::hub>()
                               .Field<&P::battleEvent>()
                               .Field<&P::factory>()
                               .Field<&P::layoutLoader>()
                               .Field<&P::backgroundLoader>()
                               .Field<&P::lightTargetsSet>()
                               .Field<&P::random>()
                               .Field<&P::internalHandlers>()
                               .Field<&P::roles>()
                               .Field<&P::weapons>()
                               .Field<&P::prelude>()
                               .Field<&P::episodes>()
                               .Field<&P::postlude>()
                               .Field<&P::resetEpisodes>()
                               .Field<&P::loadingTask>()
                               .Field<&P::concurrent>()
                               .Field<&P::currentAction>()
                               .Field<&P::playingAction>()
                               .Field<&P::canPlayNext>()
                               .Field<&P::PlayRoutine>()
                               .NotStored()
                               .Field<&P::CurrentRound>()
                               .Field<&P::fontSize>()
                               .Field<&P::bInterruptSkillBySelf>()
                               .Field<&P::isMaxSpeed>()
                               .Field<&P::isSimpleShadow>()
                               .Field<&P::useMeshSimplify>();

}  // namespace

}  // namespace Druv::Battle
