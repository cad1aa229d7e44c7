#pragma once

#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/draw/shader.h"
#include "engine/scene/component.h"

namespace Druv::Render {

// Holds the game's shaders, and prepares their variants before they are first drawn. Main thread.
class ShaderCollectionWarmUp : public scenix::Component {
 public:
  using Callback = scenix::Delegate<void()>;

  // Out of `m_Shaders`, else any that is loaded. Absent: there is none yet.
  static scenix::Ref<scenix::Shader> Find(const std::string& shader);

  void Warmup(const Callback& callback);
  // From the next frame on, with a pause after each collection that wasn't prepared.
  void Warmup_MultiFrame(const Callback& callback);
  scenix::Routine WarmupShader(Callback callback);

  void Awake() override;

  static inline scenix::Ref<ShaderCollectionWarmUp> instance;  // the one made last

  std::vector<scenix::Ref<scenix::ShaderVariants>> m_ShaderVariantCollections;
  std::vector<scenix::Ref<scenix::Shader>> m_Shaders;
  std::vector<std::string> m_ExtraShaderNames;
  float warmupInterval = 0.2f;  // read once, at its creation

 private:
  scenix::Seconds _waitForSec{0};
};

}  // namespace Druv::Render
