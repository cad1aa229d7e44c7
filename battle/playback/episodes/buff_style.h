#pragma once

namespace Druv::Battle {

// Where on a card a buff's effect sits.
enum class BuffStyle {
  None = 0,
  HeadBuff = 1,
  BodyBuff = 2,
  HalfBuff = 3,
  Shield = 4,
  FeetBuff = 5,
  FloorBuff = 6,
  SceneBuff = 7
};

}  // namespace Druv::Battle
