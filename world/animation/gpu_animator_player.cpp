/*
 * Plays baked states by writing the current frame into a property block that all renderers of the
 * object share. A routine on the host calls PlayOneFrame each frame; that steps control_ and
 * state_ through PlayFrame and applies the block if anything in it changed. The setters just edit
 * control_, state_ or the block, and the running routine picks that up. Attach must come before
 * StartUpdate and ShowFirstFrame, which use the host and the block. Dissolving swaps in cloned
 * materials, which ReleaseMaterials takes back and destroys.
 */
#include "world/animation/gpu_animator_player.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/entity/entity_world.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"
#include "world/animation/baked_members.h"
#include "world/ecs/systems/render_systems.h"

namespace GPUAnimationBaker::Engine {

using scenix::InOut;
using scenix::Ref;
using Player = GpuAnimatorPlayer;

namespace {

// The shadow's alpha while the object is whole; SetDissolve scales it down.
constexpr float kShadowAlpha = 0.4f;

const scenix::ShaderProperty kAnimationState("_AnimationState");
const scenix::ShaderProperty kDissolve("_SliceAmount");
const scenix::ShaderProperty kShadowColor("_Shadow_Color");

}  // namespace

// Play is a coroutine on this object, so it must not resume once the object is gone.
Player::~GpuAnimatorPlayer() {
  routine_.Stop();
}

// Until the block exists, EditBlock gives null and the property setters do nothing.
void Player::Attach(Ref<scenix::Component> host) {
  host_ = host;
  block_.emplace();
  renderers_ = host->GetSceneObject()->GetComponentsInChildren<scenix::MeshRenderer>();
}

// PlayFrame and MayLoop compare with the attackID stored here. A table assigned later keeps the
// old one until this runs again.
void Player::PrepareTable() {
  ApplyStateNames();
  control_.attackID = FindAttack();
}

// The zero vector stands for frame 0, which is also where shownFrame_ starts.
void Player::ShowFirstFrame() {
  block_->SetVector(kAnimationState, {});
  ApplyBlock();
}

void Player::StartUpdate() {
  // A second routine would advance state_ twice a frame.
  if (!routine_.IsRunning()) routine_ = host_->StartRoutine(Play());
}

// control_ and state_ stay as they are, so a later StartUpdate goes on from the same place.
void Player::StopUpdate() {
  routine_.Stop();
}

scenix::Routine Player::Play() {
  while (true) {
    try {
      PlayOneFrame();
    } catch (const std::exception& error) {
      const std::string line =
          scenix::Format("gpu animator {0} 动画错误. {1} {2}\n {3}  ", host_->GetName(),
                         control_.animationID, animations.size(), error.what());
      scenix::Log::WriteLine(scenix::LogLevel::Error, line, {}, host_.Get());
      // Ending here keeps a broken table from logging the same error every frame. StartUpdate can
      // begin again once the table is mended.
      co_return;
    }
    co_await scenix::NextFrame();
  }
}

void Player::PlayOneFrame() {
  // Called for its exception alone: PlayFrame would pass over a missing state in silence.
  PresentState();
  const auto parameter = PlayFrame(animations, control_, state_, scenix::Time::Delta());
  // The shader's transition changes only with the frame.
  if (parameter && parameter->z != std::exchange(shownFrame_, parameter->z)) {
    EditBlock()->SetVector(kAnimationState, *parameter);
  }
  // Also reached while the animation stands still, so that a dissolve or a property set by a
  // caller still gets to the renderers.
  if (isBlockChanged_) ApplyBlock();
}

const GpuAnimationData& Player::PresentState() const {
  if (const GpuAnimationData* data = FindState(animations, control_.animationID)) return *data;
  throw scenix::Error("the table has no such state");
}

void Player::ApplyBlock() {
  isBlockChanged_ = false;
  for (const auto& renderer : renderers_) renderer->SetPropertyBlock(*block_);
}

// Marks the block as changed when the pointer is handed out, before the caller has written. That
// works because ApplyBlock runs later on the same thread.
scenix::PropertyBlock* Player::EditBlock() noexcept {
  isBlockChanged_ = block_.has_value();
  return block_ ? &*block_ : nullptr;
}

void Player::SetAnimatorState(int id) {
  SelectState(id, animations, control_, state_);
}

void Player::SetAttackLoopInterval(bool useLoopInterval, float attackInterval) {
  control_.useAttackLoopInterval = useLoopInterval;
  control_.attackLoopInterval = attackInterval;
  // An attackID that the table doesn't have is ignored by SelectState, and the present state goes
  // on.
  SetAnimatorState(useLoopInterval ? control_.attackID : 0);
}

float Player::GetSpeedFactor() {
  return control_.speedFactor;
}

void Player::SetSpeedFactor(float value) {
  control_.speedFactor = value;
}

void Player::SetRenderPropertiesFloat(const std::string& propertie, float value) {
  if (auto* block = EditBlock()) block->SetFloat(propertie, value);
}

void Player::SetRenderPropertiesColor(const std::string& propertie, const scenix::Color& color) {
  if (auto* block = EditBlock()) block->SetColor(propertie, color);
}

// Steps the caller's time and flag, not state_. The frame comes back relative and is made absolute
// at the end: 15 in a state that starts at 10 gives 25.
void Player::UpdateAnimatorState(InOut<float> normalizedTime, InOut<bool> stopped,
                                 float& primaryBlendFactor, float& primaryTransitionToNextFrame,
                                 int& primaryFrameIndex, bool forPrevious, float deltaTime) {
  UpdateAnimationNormalizedTime(normalizedTime, stopped, control_.speedFactor, PresentState(),
                                primaryTransitionToNextFrame, primaryFrameIndex, forPrevious,
                                deltaTime);
  primaryBlendFactor = 1;
  primaryFrameIndex += PresentState().startFrameIndex;
}

void Player::UpdateAnimationNormalizedTime(InOut<float> normalizedTime, InOut<bool> stopped,
                                           float speedFactor, const GpuAnimationData& animationData,
                                           float& transitionToNextFrame, int& relativeFrameIndex,
                                           bool forPrevious, float deltaTime) {
  // MayLoop looks at the player's control_, not at animationData: while a timed attack is the
  // present state, no table entry passed in loops. With 31 frames, half a second at speed 1 gives
  // relative frame 15.
  const FramePosition at = AdvanceTime(animationData, !forPrevious && MayLoop(control_),
                                       speedFactor * deltaTime, normalizedTime, stopped);
  transitionToNextFrame = at.transition;
  relativeFrameIndex = at.relativeFrame;
}

std::vector<RuntimeEcsMaterial> Player::GenRuntimeECSMaterial(const Materials& mats) {
  std::vector<RuntimeEcsMaterial> copies;
  for (const auto& material : mats) {
    const Ref<scenix::Shader> shader = material ? material->GetShader() : nullptr;
    // A null material still gets an entry, so the copies keep the order and number of the slots.
    copies.push_back({material ? material->Clone() : nullptr,
                      shader && shader->GetName().find("Shadow") != std::string::npos});
  }
  return copies;
}

void Player::InitMaterials() {
  if (!looks_.empty()) return;
  for (const auto& renderer : scenix::Walk(renderers_)) {
    const Materials original = renderer ? renderer->sharedMaterials : Materials();
    // A missing renderer gets an empty entry, as SetDissolve uses one index for looks_ and
    // renderers_.
    looks_.push_back({original, GenRuntimeECSMaterial(original), {}});
  }
}

void Player::InitModifiedMats() {
  InitMaterials();
  for (Looks& looks : looks_) {
    if (!looks.dissolving.empty()) continue;
    for (const auto& [material, isShadow] : looks.copies) {
      looks.dissolving.push_back(material ? material->Clone() : nullptr);
      // Shadow materials are cloned without the keyword; they fade through the shadow colour
      // instead.
      if (material && !isShadow) looks.dissolving.back()->SetKeyword("DISSOLVE_ON", true);
    }
  }
}

void Player::SetDissolve(float dissolve) {
  scenix::PropertyBlock* block = EditBlock();
  if (block == nullptr) return;
  InitModifiedMats();
  // The materials are swapped only when the value crosses zero. Going from 0.3 to 0.6 changes just
  // the block.
  if (std::exchange(isDissolving_, dissolve > 0) != (dissolve > 0)) {
    for (size_t i = 0; i < looks_.size(); ++i) {
      if (!renderers_[i]) continue;
      renderers_[i]->sharedMaterials = isDissolving_ ? looks_[i].dissolving : looks_[i].original;
    }
  }
  const float amount = isDissolving_ ? dissolve : 0;
  block->SetFloat(kDissolve, amount);
  // At 0.5 the alpha is (1 - 0.5) * 0.4 = 0.2. A negative dissolve counts as 0 and gives the full
  // 0.4.
  block->SetColor(kShadowColor, {0, 0, 0, (1 - amount) * kShadowAlpha});
}

void Player::ReleaseMaterials() {
  // The renderers get their originals back first, or they would be left holding destroyed
  // materials.
  if (isDissolving_) SetDissolve(0);
  // Emptying looks_ makes a second call harmless and lets InitMaterials build new copies.
  for (const Looks& looks : std::exchange(looks_, {})) {
    for (const RuntimeEcsMaterial& copy : looks.copies) Destroy(copy.material);
    for (const auto& material : looks.dissolving) Destroy(material);
  }
}

void GpuAnimatorBehaviour::Awake() {
  Attach(this);
  PrepareTable();
  const auto world = scenix::EntityWorld::GetDefault();
  // Where a SkinMeshSystem exists, the block isn't applied until the routine has a change to show.
  if (!world || !world->Find<Scenix::Entities::SkinMeshSystem>()) ShowFirstFrame();
}

void GpuAnimatorBehaviour::OnEnable() {
  StartUpdate();
}

void GpuAnimatorBehaviour::OnDisable() {
  StopUpdate();
}

void GpuAnimatorBehaviour::OnDestroy() {
  ReleaseMaterials();
}

namespace {

const auto kCopy = scenix::Register<RuntimeEcsMaterial>()
                       .Field<&RuntimeEcsMaterial::material>()
                       .Field<&RuntimeEcsMaterial::isShadow>();

// Both types go through the same WithPlayer, so the component and the plain player are registered
// alike.
const auto kPlayer = WithPlayer(scenix::Register<Player>());
const auto kBehaviour = WithPlayer(scenix::Register<GpuAnimatorBehaviour, scenix::Component>());

}  // namespace

}  // namespace GPUAnimationBaker::Engine
