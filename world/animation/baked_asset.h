#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/draw/renderer.h"
#include "engine/entity/components.h"
#include "world/animation/playback.h"

namespace Wexel {
class ScriptConnector;
}

namespace GPUAnimationBaker::Engine {

// The states of a model as the baking tool writes them.
struct BakedTable {
  // The last one named "Attack"; 0 without any.
  int FindAttack() const noexcept;
  // Makes the states named "Attack" loop, and those named "Dead" lead nowhere.
  void ApplyStateNames() noexcept;

  int32_t totalNbrOfFrames = 0;
  std::vector<GpuAnimationData> animations;
  std::vector<std::string> stateNames;  // one for each of those
  int32_t animatorDataGuid = 0;
};

class GpuAnimatorBehvAsset : public scenix::DataAsset, public BakedTable {
 public:
  // What a connector holds as "gpuAniAsset", of whatever class. Its logic isn't made by this.
  static scenix::Ref<scenix::Object> HeldBy(Wexel::ScriptConnector& connector);
};

// What a shader needs to play an entity's state by itself; see GetEncodeState.
using GpuAnimatorState = scenix::ShaderValue<"_AnimationState", scenix::Vector4>;

struct GpuAnimatorPlayComponent {
  static constexpr uint32_t kMostFrames = 1023;

  // A state and the one that follows it, from now on. None for one that the table doesn't have.
  static std::optional<GpuAnimatorPlayComponent> Begin(StateTable table, int id);

  // The start's time; then the bits of two floats, with 10 for each number and 1 for `loop`.
  GpuAnimatorState GetEncodeState() const;

  float startPlayTime = 0;
  uint32_t startFrameIndex = 0;
  uint32_t nbrOfFramesPerSample = 0;
  uint32_t intervalNbrOfFrames = 0;  // from one start of a timed attack to the next
  uint32_t nextStartFrameIndex = 0;
  uint32_t nextNbrOfFramesPerSample = 0;
  uint8_t loop = 0;
};

struct ShaderIDs {
  static inline const int32_t SelfLightColor = scenix::ShaderProperty("_SelfLightColor").id;
  static inline const int32_t SelfLightness = scenix::ShaderProperty("_SelfLightness").id;
};

// The colour that a model shines in by itself. Scripts give it as one number: red, green, blue and
// the lightness from the highest of four bytes down, 128 for 1.
uint32_t SelfLightBits(double value) noexcept;
void SetSelfLight(scenix::PropertyBlock& block, double value);

// What the baking tool leaves beside the table.
struct AnimationMatricesTexture {
  scenix::Ref<scenix::SkinnedMeshRenderer> skinnedMeshRenderer;
  scenix::Ref<scenix::Texture> texture;
};
struct EcsGpuMaterial {
  scenix::Ref<scenix::SkinnedMeshRenderer> skinnedMeshRenderer;
  scenix::Ref<scenix::Material> material;
};

}  // namespace GPUAnimationBaker::Engine
