#pragma once

#include <string>
#include <vector>

#include "engine/draw/texture.h"
#include "engine/scene/component.h"

namespace CaptureImage {

// Keeps pictures of the screen where the player's gallery finds them. Main thread.
//
//   CaptureScreenshotMgr.Instance:CaptureScreenshot()       -- in Lua
class CaptureScreenshotMgr : public scenix::Component {
 public:
  // The present one, or a new one on an object of its own, which ends with the scene.
  static scenix::Ref<CaptureScreenshotMgr> Instance();

  // Takes the picture at the end of this frame and stores it in the next. A failure is logged.
  void CaptureScreenshot();

  // The folder for pictures, made when missing; ends in "/". Throws Error when there can be none.
  std::string ScreenshotPath();

  // A readable copy, which the caller ends.
  scenix::Ref<scenix::Texture> DeCompress(const scenix::Ref<scenix::Texture>& source);

  // Tells the gallery about files. A failure is logged.
  void ScanFile(const std::vector<std::string>& paths);

 private:
  static const bool kSteps;

  scenix::Routine ScreenShoot();

  static inline scenix::Ref<CaptureScreenshotMgr> mInstance;
};

}  // namespace CaptureImage
