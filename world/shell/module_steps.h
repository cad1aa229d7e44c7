#pragma once

#include <utility>

#include "engine/object/register.h"

namespace Druv::Script {

// Adds the steps of IModule to the registration of a class that has them.
template <class T, class Base>
scenix::Registration<T, Base> WithModuleSteps(scenix::Registration<T, Base>&& registration) {
  return std::move(registration)
      .template Method<&T::Initialized>()
      .template Method<&T::BeforeInit>()
      .template Method<&T::Init>()
      .template Method<&T::WaitInitAsync>()
      .template Method<&T::AfterInit>()
      .template Method<&T::Update>()
      .template Method<&T::LateUpdate>()
      .template Method<&T::BeforeShut>()
      .template Method<&T::Shut>();
}

}  // namespace Druv::Script
