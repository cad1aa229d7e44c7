#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"

namespace tools {

// Tests that work in an empty project: it is the working folder, and its "Assets" is the
// application's data folder. The two folders above it are the test's too.
class TestProject : public testing::Test {
 protected:
  using Texts = std::vector<std::string>;

  TestProject() {
    std::filesystem::create_directories(root);
    std::filesystem::current_path(root);
    scenix::Device::SetFolders(folder / "data", root / "Assets");
    std::filesystem::create_directories(root / "Assets");
  }
  ~TestProject() override {
    scenix::FrameLoop::Reset();
    std::filesystem::current_path(before_);
  }

  static void Write(const std::string& file, std::string_view text) {
    scenix::WriteFileAtomic(std::filesystem::absolute(file), text);
  }
  static std::string Read(const std::filesystem::path& file) {
    return scenix::TryReadText(file).value_or("(none)");
  }

  scenix::TestFolder folder;
  const std::filesystem::path root = folder / "Client/Project";
  scenix::LogRecorder log;

 private:
  const std::filesystem::path before_ = std::filesystem::current_path();
};

}  // namespace tools
