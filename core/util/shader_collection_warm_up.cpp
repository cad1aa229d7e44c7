/*
 * Finds shaders by name and prepares shader variants ahead of use. Warmup does all the preparing
 * within the call, while Warmup_MultiFrame starts WarmupShader, which spreads it over time. Awake
 * must have run first: it sets the instance that Find searches and the pause between collections.
 */
#include "core/util/shader_collection_warm_up.h"

#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Render {

using scenix::Ref;
using scenix::Shader;
using scenix::ShaderVariants;
using scenix::Time;

Ref<Shader> ShaderCollectionWarmUp::Find(const std::string& shader) {
  if (instance) {
    for (const Ref<Shader>& own : instance->m_Shaders) {
      // Empty entries are passed over, and the name must match exactly, letter case included.
      if (own && own->GetName() == shader) return own;
    }
  }
  return Shader::Find(shader);
}

void ShaderCollectionWarmUp::Warmup(const Callback& callback) {
  for (const Ref<ShaderVariants>& collection : m_ShaderVariantCollections) {
    if (collection) collection->Prepare();
  }
  if (callback) callback();
}

void ShaderCollectionWarmUp::Warmup_MultiFrame(const Callback& callback) {
  StartRoutine(WarmupShader(callback));
}

// The callback is taken by value because the routine outlives the call that started it; a
// reference could dangle after the first wait.
scenix::Routine ShaderCollectionWarmUp::WarmupShader(Callback callback) {
  co_await scenix::NextFrame();
  // A copy, since the member may be changed while the routine waits, which would invalidate the
  // loop's iterators.
  const auto collections = m_ShaderVariantCollections;
  for (const Ref<ShaderVariants>& collection : collections) {
    const uint64_t begun = Time::SteadyMilliseconds();
    // A collection that is absent or already prepared takes no pause, so several of them can pass
    // in one frame.
    if (!collection || collection->IsPrepared()) continue;
    collection->Prepare();
    scenix::Log::Warning("{0},Warm up shader cost:{1}ms,current frame is {2}",
                         collection->GetName(), Time::SteadyMilliseconds() - begun,
                         Time::FrameCount());
    // The pause also follows the last collection prepared, so the callback comes after it.
    co_await _waitForSec;
  }
  if (callback) callback();
}

void ShaderCollectionWarmUp::Awake() {
  instance = this;
  _waitForSec = scenix::Seconds(warmupInterval);
}

namespace {
using Self = ShaderCollectionWarmUp;
const auto kWarmUp = scenix::Register<Self, scenix::Component>()
                         .Field<&Self::instance>()
                         .Field<&Self::m_ShaderVariantCollections>()
                         .Field<&Self::m_Shaders>()
                         .Field<&Self::m_ExtraShaderNames>()
                         .Field<&Self::warmupInterval>()
                         .Method<&Self::Find>()
                         .Method<&Self::Warmup>()
                         .Method<&Self::Warmup_MultiFrame>()
                         .Method<&Self::WarmupShader>()
                         .Method<&Self::Awake>();
}  // namespace

}  // namespace Druv::Render
