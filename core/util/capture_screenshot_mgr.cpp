/*
 * Takes a picture of the screen, writes it to a folder that depends on the device, and asks
 * Android's media scanner to pick it up. CaptureScreenshot starts the routine ScreenShoot, which
 * reads the pixels at the end of a frame and goes on with copying, encoding and writing in the
 * next. The textures it makes belong to Picture holders, so they go however the routine ends.
 */
#include "core/util/capture_screenshot_mgr.h"

#include <exception>
#include <filesystem>

#include <fmt/core.h>

#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/device/device.h"
#include "engine/device/java_world.h"
#include "engine/draw/render_target.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace CaptureImage {

using scenix::Device;
using scenix::Ref;
using scenix::RenderTarget;
using scenix::Texture;

namespace {

// A texture for as long as its holder: a routine can end at any wait.
struct Picture {
  explicit Picture(Ref<Texture> made) : texture(made) {}
  // A copy would destroy the same texture a second time.
  Picture(const Picture&) = delete;
  ~Picture() { scenix::DestroyImmediate(texture); }
  const Ref<Texture> texture;
};

// Pictures of one second, or twelve hours apart, would have the same name.
std::string FreePath(const std::string& beginning) {
  std::string path = beginning + ".jpg";
  // With a.jpg and a_1.jpg already there, the loop ends at a_2.jpg.
  for (int i = 1; std::filesystem::exists(path); ++i) path = fmt::format("{}_{}.jpg", beginning, i);
  return path;
}

}  // namespace

Ref<CaptureScreenshotMgr> CaptureScreenshotMgr::Instance() {
  if (!mInstance) {
    mInstance =
        scenix::SceneObject::Create("CaptureScreenshotObj")->AddComponent<CaptureScreenshotMgr>();
  }
  return mInstance;
}

void CaptureScreenshotMgr::CaptureScreenshot() {
  scenix::Guard([&] { StartRoutine(ScreenShoot()); }, this);
}

scenix::Routine CaptureScreenshotMgr::ScreenShoot() {
  const int width = Device::Profile().screenWidth;
  const int height = Device::Profile().screenHeight;
  const Picture screen(scenix::Create<Texture>(width, height, scenix::TextureFormat::Rgb24));
  co_await scenix::EndOfFrame();
  screen.texture->ReadPixels(0, 0, width, height);
  co_await scenix::NextFrame();

  // DeCompress hands over a new texture, which this holder then owns.
  const Picture readable(DeCompress(screen.texture));
  const scenix::Bytes png = readable.texture->EncodePng();
  const std::string path =
      FreePath(ScreenshotPath() + scenix::Time::LocalTimeText("yyyyMMddhhmmss"));
  scenix::WriteFileAtomic(path, png);
  // Comes after the write, since the scanner is to find the file. An exception in it is only
  // logged, and the picture stays.
  ScanFile({path});
}

// The phone's shared storage lies inside the data folder here.
std::string CaptureScreenshotMgr::ScreenshotPath() {
  const scenix::DeviceProfile& device = Device::Profile();
  // The path ends in a slash in every case that returns, since ScreenShoot appends the file name
  // directly.
  std::string path = Device::PersistentDataPath() + "/";
  // Asked before the platform, so an editor takes this branch whichever platform its profile
  // names. On iOS nothing is added, and the path stays the data folder.
  if (device.isEditor)
    path += "storage/emulated/0/Camera/";
  else if (device.platform == "Android")
    path += "storage/emulated/0/Camera/screenshot/";
  else if (device.platform != "iOS")
    throw scenix::Error("there is no folder for pictures on " + device.platform);
  std::filesystem::create_directories(path);
  return path;
}

// Draws the source into a temporary target and reads that back into a new texture, whose pixels
// can then be encoded. The source stays as it is, and the caller has to destroy the copy.
Ref<Texture> CaptureScreenshotMgr::DeCompress(const Ref<Texture>& source) {
  const int width = source->GetWidth();
  const int height = source->GetHeight();
  const Ref<RenderTarget> target = RenderTarget::GetTemporary(width, height);
  target->Draw(*source);
  const Ref<RenderTarget> previous = RenderTarget::GetActive();
  RenderTarget::SetActive(target);
  const Ref<Texture> copy = scenix::Create<Texture>(width, height);
  copy->ReadPixels(0, 0, width, height);
  // The earlier target goes back before the temporary one is released, so that the released one
  // isn't still active.
  RenderTarget::SetActive(previous);
  RenderTarget::ReleaseTemporary(target);
  return copy;
}

// The try covers the whole body, so an exception from reaching Java at all is logged too and
// doesn't stop the caller.
void CaptureScreenshotMgr::ScanFile(const std::vector<std::string>& paths) try {
  scenix::JavaWorld& java = scenix::JavaWorld::Get();
  const auto activity = java.GetActivity();
  const auto scanner =
      java.Construct("android.media.MediaScannerConnection", activity, scenix::Value());
  scanner->Call("scanFile", activity, paths, scenix::Value(), scenix::Value());
} catch (const std::exception& error) {
  scenix::Log::Error("can't scan the pictures for the gallery: {0}", error.what());
}

namespace {

const auto kCaptureScreenshotMgr = scenix::Register<CaptureScreenshotMgr, scenix::Component>()
                                       .Property<&CaptureScreenshotMgr::Instance>()
                                       .Method<&CaptureScreenshotMgr::CaptureScreenshot>()
                                       .Method<&CaptureScreenshotMgr::ScreenshotPath>()
                                       .Method<&CaptureScreenshotMgr::DeCompress>()
                                       .Method<&CaptureScreenshotMgr::ScanFile>();

}  // namespace

const bool CaptureScreenshotMgr::kSteps =
    scenix::Extend<CaptureScreenshotMgr>().Step<&CaptureScreenshotMgr::ScreenShoot>();

}  // namespace CaptureImage
