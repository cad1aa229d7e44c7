#pragma once

#include <type_traits>

#include "battle/presentation/register_global.h"
#include "battle/presentation/tracks/battle_track.h"

// The beginnings of the three registrations of a kind of track.
namespace Druv::Battle {

// With the moments that the class has work for, so that scripts can replace them.
template <class T, class Base = scenix::PlayableBehaviour>
auto RegisterBehaviour() {
  auto type = RegisterGlobal<T, Base>();
  const auto add = [&]<auto Own, auto Inherited>() {
    if constexpr (!std::is_same_v<decltype(Own), decltype(Inherited)>) {
      std::move(type).template Method<Own>();
    }
  };
  add.template operator()<&T::OnGraphStart, &Base::OnGraphStart>();
  add.template operator()<&T::OnClipStart, &Base::OnClipStart>();
  add.template operator()<&T::PrepareFrame, &Base::PrepareFrame>();
  add.template operator()<&T::ProcessFrame, &Base::ProcessFrame>();
  add.template operator()<&T::OnClipPause, &Base::OnClipPause>();
  add.template operator()<&T::OnGraphStop, &Base::OnGraphStop>();
  return type;
}

template <class T>
auto RegisterClip() {
  return RegisterGlobal<T, scenix::ClipAsset>().template Field<&T::template_>("template").Stored();
}

template <class T>
auto RegisterTrack() {
  return RegisterGlobal<T, BattleTrack>();
}

}  // namespace Druv::Battle
