#pragma once

#include <string>
#include <string_view>

#include "engine/object/register.h"

// For the classes of Druv::Battle that scripts and stored assets know without a namespace: the
// kinds of tracks, their drivers, and the artists' tools.
namespace Druv::Battle {

template <class T>
std::string GlobalName() {
  return scenix::FullNameOf<T>().substr(std::string_view("Druv.Battle.").size());
}

template <class T, class Base = void>
auto RegisterGlobal() {
  return scenix::Register<T, Base>(GlobalName<T>());
}

}  // namespace Druv::Battle
