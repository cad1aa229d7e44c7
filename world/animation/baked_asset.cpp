/*
 * Turns baked animation states into compact values from which a shader can play them, and sets the
 * light a model gives off itself. Begin looks a state and its successor up in the table and notes
 * their frames with the current time; GetEncodeState then packs that into one vector. The table's
 * own helpers pick and adjust states by name, and the registrations at the end open the types to
 * scripts.
 */
#include "world/animation/baked_asset.h"

#include <bit>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "luahost/bridge/script_connector.h"
#include "world/animation/baked_members.h"

namespace GPUAnimationBaker::Engine {

int BakedTable::FindAttack() const noexcept {
  const auto last = std::find(stateNames.rbegin(), stateNames.rend(), "Attack");
  // The distance from the match to rend() counts the names up to and including it, so one less is
  // its index: in Idle, Attack, Dead the distance is 2 and the index 1. A result of 0 may also
  // mean that the first state is the match.
  return last == stateNames.rend() ? 0 : static_cast<int>(stateNames.rend() - last) - 1;
}

void BakedTable::ApplyStateNames() noexcept {
  // The lists can differ in length, so the shorter one sets the limit.
  for (size_t i = 0; i < std::min(stateNames.size(), animations.size()); ++i) {
    if (stateNames[i] == "Attack") animations[i].loop = true;
    if (stateNames[i] == "Dead") animations[i].nextStateIndex = -1;
  }
}

scenix::Ref<scenix::Object> GpuAnimatorBehvAsset::HeldBy(Wexel::ScriptConnector& connector) {
  // The field list is filled on demand, so without this step a connector that wasn't used yet
  // would seem to hold nothing.
  if (connector.GetLength() == 0) connector.PrepareFieldData();
  for (const auto& field : connector.GetListFieldData()) {
    if (field->fieldName == "gpuAniAsset") return field->obj;
  }
  return nullptr;
}

std::optional<GpuAnimatorPlayComponent> GpuAnimatorPlayComponent::Begin(StateTable table, int id) {
  const GpuAnimationData* state = FindState(table, id);
  if (state == nullptr) return std::nullopt;
  GpuAnimatorPlayComponent play{
      .startPlayTime = static_cast<float>(scenix::Time::Now()),
      .startFrameIndex = static_cast<uint32_t>(state->startFrameIndex),
      .nbrOfFramesPerSample = static_cast<uint32_t>(state->nbrOfFramesPerSample),
      .loop = state->loop};
  // Without a successor both fields stay 0.
  if (const GpuAnimationData* next = FindState(table, state->nextStateIndex)) {
    play.nextStartFrameIndex = static_cast<uint32_t>(next->startFrameIndex);
    play.nextNbrOfFramesPerSample = static_cast<uint32_t>(next->nbrOfFramesPerSample);
  }
  return play;
}

GpuAnimatorState GpuAnimatorPlayComponent::GetEncodeState() const {
  // From the lowest bit: 10 for the start frame, 10 for the frames per sample, 10 for the
  // interval, then loop at bit 30. Start 5 with 20 frames and loop gives 5 + 20480 + 1073741824.
  // Nothing is masked, so each number must stay within kMostFrames and loop must be 0 or 1, or it
  // spills into its neighbour.
  const uint32_t present = startFrameIndex | nbrOfFramesPerSample << 10 |
                           intervalNbrOfFrames << 20 | uint32_t{loop} << 30;
  const uint32_t next = nextStartFrameIndex | nextNbrOfFramesPerSample << 10;
  // bit_cast keeps the bits as they are, where a conversion to float would round them.
  return {{startPlayTime, std::bit_cast<float>(present), std::bit_cast<float>(next), 0}};
}

uint32_t SelfLightBits(double value) noexcept {
  // Casting a double beyond the 64-bit range is undefined, so such values give 0, and so does NaN,
  // which fails the comparison. The way through int64_t lets negative numbers keep their low 32
  // bits: -1 becomes 0xFFFFFFFF.
  return std::abs(value) < 0x1p63 ? static_cast<uint32_t>(static_cast<int64_t>(value)) : 0;
}

void SetSelfLight(scenix::PropertyBlock& block, double value) {
  const uint32_t bits = SelfLightBits(value);
  // 0x80400080 gives red 1, green 0.5, blue 0 and lightness 1; a byte of 255 goes up to almost 2.
  const auto light =
      scenix::Vector4(bits >> 24, bits >> 16 & 255, bits >> 8 & 255, bits & 255) / 128.f;
  block.SetVector(ShaderIDs::SelfLightColor, light);
  block.SetFloat(ShaderIDs::SelfLightness, light.w);
}

namespace {

using scenix::Register;

const auto kAsset = WithBakedTable(Register<GpuAnimatorBehvAsset, scenix::DataAsset>());

const auto kGpuAnimatorState =
    Register<GpuAnimatorState>("GPUAnimationBaker.Engine.GpuAnimatorState")
        .Field<&GpuAnimatorState::Value>("Value");

using Play = GpuAnimatorPlayComponent;
const auto kPlay = Register<Play>()
                       .Field<&Play::startPlayTime>()
                       .Field<&Play::startFrameIndex>()
                       .Field<&Play::nbrOfFramesPerSample>()
                       .Field<&Play::intervalNbrOfFrames>()
                       .Field<&Play::nextStartFrameIndex>()
                       .Field<&Play::nextNbrOfFramesPerSample>()
                       .Field<&Play::loop>()
                       .Method<&Play::GetEncodeState>();

const auto kIds =
    Register<ShaderIDs>().Field<&ShaderIDs::SelfLightColor>().Field<&ShaderIDs::SelfLightness>();

const auto kTexture = Register<AnimationMatricesTexture>()
                          .Field<&AnimationMatricesTexture::skinnedMeshRenderer>()
                          .Field<&AnimationMatricesTexture::texture>();

const auto kMaterial = Register<EcsGpuMaterial>()
                           .Field<&EcsGpuMaterial::skinnedMeshRenderer>()
                           .Field<&EcsGpuMaterial::material>();

}  // namespace

}  // namespace GPUAnimationBaker::Engine
