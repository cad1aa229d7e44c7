#pragma once

namespace Druv::Battle {

// The corner at which an actor's bubbles stand; bits. A template suits several.
enum class BubbleStyle { TopLeft = 1, TopRight = 2, BottomLeft = 4, BottomRight = 8 };

constexpr bool Overlap(BubbleStyle a, BubbleStyle b) {
  return (static_cast<int>(a) & static_cast<int>(b)) != 0;
}

}  // namespace Druv::Battle
