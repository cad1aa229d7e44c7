/*
 * Copies a target's pixels at once, but reports itself done when the frame count has moved on.
 */
#include "engine/draw/readback.h"

#include "engine/frame/time.h"

namespace scenix {

Readback::Readback(const Ref<RenderTarget>& target)
    : target_(target), pixels_(target->CopyPixels()), frame_(Time::FrameCount()) {}

bool Readback::IsDone() const {
  return Time::FrameCount() != frame_;
}

bool Readback::HasError() const {
  return !target_;
}

}  // namespace scenix
