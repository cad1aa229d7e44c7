// The game client: ./run [--frames N] [--package DIR] [--data DIR] [--profile FILE]
#include <cstdint>
#include <cstdio>
#include <exception>
#include <string>
#include <string_view>

#include "client/options.h"
#include "core/logging/log_debug.h"
#include "engine/asset/asset.h"
#include "engine/asset/byte_source.h"
#include "engine/base/error.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scenes.h"

int main(int count, char** arguments) {
  try {
    const client::Options options = client::ReadOptions({arguments + 1, arguments + count});
    if (!options.profile.empty()) {
      scenix::Device::SetProfile(scenix::DeviceProfile::Load(options.profile));
    }
    scenix::Device::SetFolders(options.data, options.package);
    scenix::Resources::Open(
        scenix::ByteSource::Open(scenix::Device::StreamingAssetsPath() + "/resources"));
    if (!scenix::Scenes::LoadAsync(0)) {
      throw scenix::Error("the package " + options.package.string() +
                          " has no scene to start with");
    }
    scenix::FrameLoop::Run(options.frames);
    scenix::FrameLoop::Reset();
    Druv::Base::LogDebug::Instance()->Destroy();  // the last lines reach the disk
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
