/*
 * Tests the screenshot component on a 4 by 3 screen, with frames and clock moved by hand and Java
 * calls recorded. The fixture points the device at a folder of this process and undoes the shared
 * settings afterwards. Each picture is asked for and stepped through the frame loop, and the tests
 * then look at the stored files, the Java calls and the log.
 */
#include "core/util/capture_screenshot_mgr.h"

#include <filesystem>

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/device/scripted_java.h"
#include "engine/draw/render_target.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"

namespace CaptureImage {
namespace {

namespace fs = std::filesystem;
using scenix::FrameLoop;
using testing::ElementsAre;
using testing::HasSubstr;

class Screenshot : public testing::Test {
 protected:
  // The process id in the name keeps two runs at the same time out of each other's folder.
  Screenshot() : root_(fs::path(testing::TempDir()) / fmt::format("screenshot_{}", getpid())) {
    scenix::Device::SetFolders(root_, root_ / "package");
    scenix::DeviceProfile profile;
    profile.screenWidth = 4;
    profile.screenHeight = 3;
    scenix::Device::SetProfile(profile);
    scenix::Time::SetManual(true);
  }
  ~Screenshot() override {
    FrameLoop::Reset();
    scenix::Time::SetManual(false);
    scenix::Device::SetProfile({});
    fs::remove_all(root_);
  }
  // A picture needs the end of one frame and the next one to be stored, so a single step wouldn't
  // do. The steps add no time, which keeps two pictures within one second.
  static void Take() {
    CaptureScreenshotMgr::Instance()->CaptureScreenshot();
    for (int i = 0; i < 3; ++i) FrameLoop::Step(0);
  }

  fs::path root_;
  scenix::LogRecorder log_;
};

TEST_F(Screenshot, PicturesReachTheGallery) {
  const auto seen = scenix::Create<scenix::Texture>(4, 3);
  // One red pixel at the end of row 0 is enough to tell a mirrored or upside-down picture from a
  // right one: (3, 0) must come back red and (3, 2) black.
  seen->SetPixel(3, 0, {1, 0, 0, 1});
  scenix::RenderTarget::GetScreen().Draw(*seen);
  // Drops the calls made so far, so that the count of two below is one scan for each picture.
  scenix::ScriptedJava::Get().TakeCalls();
  Take();
  Take();  // within the same second

  const std::string name = scenix::Time::LocalTimeText("yyyyMMddhhmmss");
  const std::string folder = CaptureScreenshotMgr::Instance()->ScreenshotPath();
  EXPECT_TRUE(fs::exists(folder + name + "_1.jpg"));
  const auto stored = scenix::Create<scenix::Texture>();
  ASSERT_TRUE(stored->LoadImage(scenix::ReadFile(folder + name + ".jpg")));
  EXPECT_EQ(stored->GetWidth(), 4);
  EXPECT_EQ(stored->GetPixel(3, 0), (scenix::Color{1, 0, 0, 1}));
  EXPECT_EQ(stored->GetPixel(3, 2), (scenix::Color{0, 0, 0, 1}));
  EXPECT_THAT(scenix::ScriptedJava::Get().TakeCalls(),
              testing::Contains(HasSubstr("scanFile")).Times(2));
  EXPECT_THAT(log_.Take(), ElementsAre());
}

TEST_F(Screenshot, AFailureEndsOnlyThePicture) {
  fs::create_directories(root_);
  // A plain file sits where a folder is needed, so the folder for pictures can't be made.
  scenix::WriteFileAtomic(root_ / "storage", "in the way");
  Take();
  EXPECT_THAT(log_.Take(), ElementsAre(testing::StartsWith("Exception: ")));
}

TEST_F(Screenshot, ANewManagerFollowsOneThatEnded) {
  const auto first = CaptureScreenshotMgr::Instance();
  EXPECT_EQ(CaptureScreenshotMgr::Instance(), first);
  // The object has to be gone before the next call, or that call would give the first manager
  // again.
  scenix::DestroyImmediate(first->GetSceneObject());
  const auto second = CaptureScreenshotMgr::Instance();
  EXPECT_NE(second, first);
  EXPECT_EQ(second->GetSceneObject()->GetName(), "CaptureScreenshotObj");
}

}  // namespace
}  // namespace CaptureImage
