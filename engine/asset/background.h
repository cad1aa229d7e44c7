#pragma once

#include <functional>

namespace scenix {

// How much of a frame the finishing of background loads may take.
enum class LoadingPriority { Low, BelowNormal, Normal, High };

// Loading beside the frame loop, in two steps: `read` runs on a worker, `finish` on the main thread
// at the beginning of a later frame. Neither may throw.
class Background {
 public:
  static void Run(std::function<void()> read, std::function<void()> finish);

  static LoadingPriority GetPriority() noexcept;
  static void SetPriority(LoadingPriority priority) noexcept;
};

}  // namespace scenix
