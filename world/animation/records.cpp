/*
 * Registers the plain animation records with the engine's type registry, so that their fields can
 * be reached by name. The work is done by the initialisers of file-local constants, at static
 * initialisation; no function here needs to be called. A field added to a record has to be added
 * to its chain as well to be registered.
 */
#include "world/animation/records.h"

#include "engine/object/register.h"

namespace GPUAnimationBaker::Engine {
namespace {

using scenix::Register;

// Turns frames into seconds: a state of 31 frames has 30 steps and lasts 30 / 30 = 1 s at speed 1.
const auto kConstants = Register<GlobalConstants>().Constant<&GlobalConstants::SampleFrameRate>();

const auto kData = Register<GpuAnimationData>()
                       .Field<&GpuAnimationData::startFrameIndex>()
                       .Field<&GpuAnimationData::nbrOfFramesPerSample>()
                       .Field<&GpuAnimationData::nbrOfInBetweenSamples>()
                       .Field<&GpuAnimationData::loop>()
                       .Field<&GpuAnimationData::nextStateIndex>();

const auto kGpuAnimatorStateComponent =
    Register<GpuAnimatorStateComponent>()
        .Field<&GpuAnimatorStateComponent::currentNormalizedTime>()
        .Field<&GpuAnimatorStateComponent::previousNormalizedTime>()
        .Field<&GpuAnimatorStateComponent::stoppedCurrent>()
        .Field<&GpuAnimatorStateComponent::stoppedPrevious>();

// A record made with its defaults has speedFactor 0 and stands still; the player starts its own
// with 1.
const auto kControl = Register<GpuAnimatorControl>()
                          .Field<&GpuAnimatorControl::animationID>()
                          .Field<&GpuAnimatorControl::blendFactor>()
                          .Field<&GpuAnimatorControl::speedFactor>()
                          .Field<&GpuAnimatorControl::attackID>()
                          .Field<&GpuAnimatorControl::attackLoopInterval>()
                          .Field<&GpuAnimatorControl::interval>()
                          .Field<&GpuAnimatorControl::useAttackLoopInterval>();

using States = GpuAnimatorControlStates;
const auto kStates =
    scenix::RegisterEnum<States, States::Start, States::Stop, States::KeepCurrentState>();

// Equality compares index and count together, so the default of -1 and 0 equals any other empty
// block made that way.
const auto kBlock = Register<IndexAndCount>()
                        .Field<&IndexAndCount::index>()
                        .Field<&IndexAndCount::count>()
                        .Equality();

}  // namespace
}  // namespace GPUAnimationBaker::Engine
