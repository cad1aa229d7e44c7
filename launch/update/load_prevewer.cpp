/*
 * Asks a worker for the player's area while a routine on the main thread waits frame by frame,
 * then switches the children on or off. The two share one number, which is below zero until an
 * answer is there.
 */
#include "launch/update/load_prevewer.h"

#include <algorithm>
#include <atomic>

#include "core/config/game_config.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/log.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "platform/utility/utility.h"

namespace global {

using scenix::Time;

namespace {

constexpr double kPatience = 110.2;  // seconds
constexpr int32_t kLastVariant = 1;

const auto kChooser = scenix::Register<LoadPrevewer, scenix::Component>();

}  // namespace

void LoadPrevewer::Start() {
  StartRoutine(Choose());
}

scenix::Routine LoadPrevewer::Choose() {
  Druv::Base::GameConfig::GetCfg();  // the worker reads it, and only this thread may load it
  // Shared, because the worker may still write to it after the routine has given up waiting.
  const auto scope = std::make_shared<std::atomic<int32_t>>(-1);
  Druv::Base::WorkerTasks::Run([scope](std::stop_token) {
    try {
      *scope = Druv::Script::Utility::GetAreaScope();
    } catch (const std::exception& error) {
      // A failure counts as an answer too, or the player would wait until the patience runs out.
      scenix::Log::Error(error.what());
      *scope = kLastVariant;
    }
  });
  const double start = Time::SinceStartup();
  while (*scope < 0 && Time::SinceStartup() - start <= kPatience &&
         !scenix::FrameLoop::IsQuitting()) {
    co_await scenix::NextFrame();
  }
  // Clamping covers the odd cases: -1, no answer, becomes child 0, and area 5 becomes child 1.
  const auto chosen = static_cast<size_t>(std::clamp(scope->load(), 0, kLastVariant));
  const auto variants = GetTransform();
  for (size_t i = 0; i < variants->GetChildCount(); ++i) {
    variants->GetChild(i)->GetSceneObject()->SetActive(i == chosen);
  }
}

}  // namespace global
