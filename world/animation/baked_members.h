/*
 * Adds the script registrations that several classes can share, so that the lists of table and
 * player members are kept in one place. WithPlayer builds on WithBakedTable, and both hand the
 * registration on so that a caller can continue the chain. The members are looked up in T, so a
 * class that lacks one fails to compile.
 */
#pragma once

#include <utility>

#include "engine/object/register.h"

namespace GPUAnimationBaker::Engine {

// Adds the fields of BakedTable to the registration of a class that has them.
template <class T, class Base>
scenix::Registration<T, Base> WithBakedTable(scenix::Registration<T, Base>&& registration) {
  // The parameter has a name and so counts as an lvalue, hence the move. The word template is
  // needed because the type depends on T; without it the < would be read as a comparison.
  return std::move(registration)
      .template Field<&T::totalNbrOfFrames>()
      .template Field<&T::animations>()
      .template Field<&T::stateNames>()
      .template Field<&T::animatorDataGuid>();
}

// The same for the members of GpuAnimatorPlayer.
template <class T, class Base>
scenix::Registration<T, Base> WithPlayer(scenix::Registration<T, Base>&& registration) {
  // The table's fields come first, so a class passed here must not go through WithBakedTable as
  // well.
  return WithBakedTable(std::move(registration))
      .template Property<&T::GetSpeedFactor, &T::SetSpeedFactor>("speedFactor")
      .template Method<&T::SetAnimatorState>()
      .template Method<&T::SetAttackLoopInterval>()
      .template Method<&T::SetDissolve>()
      .template Method<&T::SetRenderPropertiesFloat>()
      .template Method<&T::SetRenderPropertiesColor>()
      .template Method<&T::StartUpdate>()
      .template Method<&T::StopUpdate>()
      .template Method<&T::InitMaterials>()
      .template Method<&T::InitModifiedMats>()
      .template Method<&T::GenRuntimeECSMaterial>()
      .template Method<&T::UpdateAnimatorState>()
      .template Method<&T::UpdateAnimationNormalizedTime>();
}

}  // namespace GPUAnimationBaker::Engine
