/*
 * Connects components to the LevelDetailManager, so that they follow the map's zoom distance.
 * Start binds the virtual UpdateLod as a handler through OnSpawn; from then on a dispatch of the
 * manager runs the subclass's override, until OnDespawn takes the handler out again. The overrides
 * read the distance through ClientUtils and either evaluate curves, for a scale or a shader value,
 * or compare levels and raise an event. Levels come from the ascending thresholds in m_lod_array.
 */
#include "world/lod/level_detail.h"

#include <algorithm>
#include <utility>

#include "engine/draw/shader.h"
#include "engine/object/register.h"
#include "world/camera/world_camera.h"
#include "world/lod/client_utils.h"

namespace Druv::Script {

using scenix::Ref;

void LevelDetailBase::OnEnable() {
  // The manager calls its handlers only when it dispatches, so a component enabled between two
  // zooms catches up with the present distance here.
  UpdateLod();
}

void LevelDetailBase::Start() {
  Base::StaticVariableCleanupManager::RegisterCleanupTarget(this);
  OnSpawn();
}

void LevelDetailBase::OnDestroy() {
  Base::StaticVariableCleanupManager::UnregisterCleanupTarget(this);
  OnDespawn();
}

void LevelDetailBase::UpdateLod() {}

void LevelDetailBase::OnSpawn() {
  // Start comes here too, so a pooled object that was spawned before its start does not register
  // twice.
  if (std::exchange(hasRegistered_, true)) return;
  ClientUtils::GetLodManager()->AddHandler(scenix::Bind<&LevelDetailBase::UpdateLod>(Ref(this)));
}

void LevelDetailBase::OnDespawn() {
  hasRegistered_ = false;
  // Existing is asked and not GetLodManager, because a component that leaves must not bring a new
  // manager into being.
  if (const auto manager = LevelDetailManager::Existing()) {
    // The delegate bound here is a new one; it finds the stored handler because the two compare
    // equal for the same method and object.
    manager->RemoveHandler(scenix::Bind<&LevelDetailBase::UpdateLod>(Ref(this)));
  }
}

bool LevelDetailBase::IsLodChanged() {
  const float current = ClientUtils::GetLodDistance();
  const float previous = ClientUtils::GetLodManager()->GetPreviousLodDistance();
  // A threshold is crossed when the two distances lie on different sides of it. From 1000 to 1300
  // with {300, 600, 1200} this is true, though the level is 2 both times. A distance equal to a
  // threshold still counts as below it, as in LevelOf.
  return m_lod_array && std::ranges::any_of(*m_lod_array, [&](float threshold) {
           return (current > threshold) != (previous > threshold);
         });
}

int LevelDetailBase::GetCurrentLodLevel() {
  return LevelOf(ClientUtils::GetLodDistance());
}

int LevelDetailBase::GetPreviousLodLevel() {
  return LevelOf(ClientUtils::GetLodManager()->GetPreviousLodDistance());
}

int LevelDetailBase::LevelOf(float distance) const noexcept {
  if (!m_lod_array) return 0;
  // Takes the first threshold that is not below the distance: with {300, 600, 1200}, 300 gives 0
  // and 300.5 gives 1.
  const auto level =
      std::ranges::find_if(*m_lod_array, [&](float threshold) { return distance <= threshold; });
  // Beyond the last of three thresholds the search ends at index 3, which is cut to 2. With an
  // empty list the index 0 is cut to -1, so the result is not always a valid index.
  return static_cast<int>(std::min(level - m_lod_array->begin(), std::ssize(*m_lod_array) - 1));
}

void LevelDetailBase::CleanupStaticVariables() {
  // Also resets hasRegistered_, so a later OnSpawn can register anew.
  OnDespawn();
}

int LevelDetailBase::GetCleanupPriority() {
  return 601;
}

std::string LevelDetailBase::GetCleanupTargetName() {
  return "LevelDetailManager";
}

void LevelDetailCamera::Awake() {
  instance = this;
}

void LevelDetailCamera::UpdateLod() {
  // The previous level is that of the last frame's end, so two zooms within one frame can both
  // raise with the same first argument.
  if (IsLodChanged()) lodChange_.Raise(GetPreviousLodLevel(), GetCurrentLodLevel());
}

void LevelDetailCamera::AddLodChange(LodChange lodChange) {
  lodChange_.native.Add(std::move(lodChange));
}

void LevelDetailCamera::RemoveLodChange(LodChange lodChange) {
  lodChange_.native.Remove(lodChange);
}

void LevelDetailCamera::SetLuaLodChange(LodChange lua_lodChange) {
  // There is one place for a script's listener: setting another replaces it, while native ones add
  // up.
  lodChange_.script = std::move(lua_lodChange);
}

int LevelDetailCamera::GetLodLevelByDxf(float dxf) {
  return LevelOf(dxf);
}

Ref<scenix::Camera> LevelDetailCamera::GetMainCamera() {
  return GetSceneObject()->GetComponent<scenix::Camera>();
}

Ref<WorldCamera> LevelDetailCamera::GetWorldCamera() {
  return GetSceneObject()->GetComponent<WorldCamera>();
}

void LevelDetailScale::UpdateLod() {
  const scenix::Curve& curve = IsExplore ? m_scale_explore_curve : m_scale_curve;
  GetTransform()->SetLocalScale(scenix::Vector3(curve.Evaluate(ClientUtils::GetLodDistance())));
}

void LevelDetailScalerManager::Awake() {
  instance = this;
}

void LevelDetailScalerManager::UpdateLod() {
  static const scenix::ShaderProperty kTreeScale("_TreeScale");
  static const scenix::ShaderProperty kFogShade("_FogShade");
  const float distance = ClientUtils::GetLodDistance();
  scenix::Shader::Globals().SetFloat(kTreeScale, m_tree_scale_curve.Evaluate(distance));
  unitScale = m_unit_scale_curve.Evaluate(distance);
  unitModelScale = m_unitModel_scale_curve.Evaluate(distance);
  scenix::Shader::Globals().SetFloat(kFogShade, m_fog_shade_curve.Evaluate(distance));
}

void LevelDetailScalerManager::SynSquresNumInScreen(int num, int threshold) {
  squaresInScreen_ = num;
  manySquares_ = threshold;
}

bool LevelDetailScalerManager::isGreatManySqureInScreen() {
  // Strictly more: with the default of 20, it takes 21 squares to make this true.
  return squaresInScreen_ > manySquares_;
}

namespace {

// Constants of one file are initialised from top to bottom, so the base is registered before the
// three classes that name it as theirs.
const auto kBase = scenix::Register<LevelDetailBase, scenix::Component>()
                       .Field<&LevelDetailBase::m_lod_array>()
                       .Method<&LevelDetailBase::UpdateLod>()
                       .Method<&LevelDetailBase::OnSpawn>()
                       .Method<&LevelDetailBase::OnDespawn>()
                       .Method<&LevelDetailBase::IsLodChanged>()
                       .Method<&LevelDetailBase::GetCurrentLodLevel>()
                       .Method<&LevelDetailBase::GetPreviousLodLevel>()
                       .Method<&LevelDetailBase::CleanupStaticVariables>()
                       .Method<&LevelDetailBase::GetCleanupPriority>()
                       .Method<&LevelDetailBase::GetCleanupTargetName>();

const auto kCamera = scenix::Register<LevelDetailCamera, LevelDetailBase>()
                         .Field<&LevelDetailCamera::instance>()
                         .Field<&LevelDetailCamera::m_current_lod_distance>()
                         .Property<&LevelDetailCamera::GetMainCamera>("m_mainCamera")
                         .Property<&LevelDetailCamera::GetWorldCamera>("worldCamera")
                         .Method<&LevelDetailCamera::UpdateLod>()
                         .Method<&LevelDetailCamera::AddLodChange>()
                         .Method<&LevelDetailCamera::RemoveLodChange>()
                         .Method<&LevelDetailCamera::SetLuaLodChange>()
                         .Method<&LevelDetailCamera::GetLodLevelByDxf>();

const auto kScale = scenix::Register<LevelDetailScale, LevelDetailBase>()
                        .Field<&LevelDetailScale::IsExplore>()
                        .Field<&LevelDetailScale::m_scale_curve>()
                        .Field<&LevelDetailScale::m_scale_explore_curve>()
                        .Method<&LevelDetailScale::UpdateLod>();

using Scaler = LevelDetailScalerManager;
const auto kScaler = scenix::Register<Scaler, LevelDetailBase>()
                         .Field<&Scaler::instance>()
                         .Field<&Scaler::m_tree_scale_curve>()
                         .Field<&Scaler::m_unit_scale_curve>()
                         .Field<&Scaler::m_unitModel_scale_curve>()
                         .Field<&Scaler::m_fog_shade_curve>()
                         .Field<&Scaler::unitScale>()
                         .Field<&Scaler::unitModelScale>()
                         .Method<&Scaler::UpdateLod>()
                         .Method<&Scaler::SynSquresNumInScreen>()
                         .Method<&Scaler::isGreatManySqureInScreen>();

}  // namespace

}  // namespace Druv::Script
