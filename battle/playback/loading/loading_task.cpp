/*
 * Registers the loading states and the LoadingTask interface with the engine's object system.
 */
#include "battle/playback/loading/loading_task.h"

#include "engine/object/register.h"

namespace Druv::Battle {

namespace {
// The constant exists for its initializer, which registers the enum during static initialization,
// as kTask does for the interface.
const bool kStates = scenix::RegisterEnum<LoadingState, LoadingState::Unloaded,
                                          LoadingState::Loading, LoadingState::Loaded>();
const auto kTask = scenix::Register<LoadingTask>()
                       .NoHotfix()
                       .Method<&LoadingTask::Load>()
                       .Method<&LoadingTask::Unload>()
                       .Method<&LoadingTask::IsLoaded>()
                       .Method<&LoadingTask::CollectLoadingTask>()
                       .Method<&LoadingTask::GetResourceName>();
}  // namespace

}  // namespace Druv::Battle
