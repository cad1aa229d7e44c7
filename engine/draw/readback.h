#pragma once

#include <memory>
#include <vector>

#include "engine/draw/render_target.h"
#include "engine/frame/routine.h"

namespace scenix {

// The pixels of a target on their way from the graphics processor, which takes a frame. They are
// those of the moment of the request. Main thread.
class Readback final : public AsyncOperation {
 public:
  static inline bool isSupported = true;  // old phones can only wait for them

  explicit Readback(const Ref<RenderTarget>& target);

  bool IsDone() const override;
  bool HasError() const;  // the target has ended meanwhile
  const std::vector<Pixel>& GetPixels() const noexcept { return pixels_; }

 private:
  Ref<RenderTarget> target_;
  std::vector<Pixel> pixels_;
  int frame_;
};

}  // namespace scenix
