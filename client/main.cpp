// The game client, as ./run starts it. Its log goes to standard error; standard output has what the
// scripts print and raise.
#include <cstdint>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <string>
#include <utility>

#include "client/options.h"
#include "client/packed_list.h"
#include "client/script_errors.h"
#include "core/logging/log_debug.h"
#include "engine/asset/asset.h"
#include "engine/asset/byte_source.h"
#include "engine/base/error.h"
#include "engine/device/device.h"
#include "engine/frame/fixed_step.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scenes.h"
#include "luahost/lua_manager.h"

namespace {

using scenix::Device;
using scenix::Error;

// What these two throw names the file.

void UseProfile(const std::filesystem::path& file) {
  scenix::DeviceProfile profile = scenix::DeviceProfile::Load(file);
  try {
    Device::SetProfile(std::move(profile));
  } catch (const Error& error) {
    throw Error("can't use device profile " + file.string() + ": " + error.what());
  }
}

void OpenResources() {
  const std::string file = Device::StreamingAssetsPath() + "/resources";
  try {
    scenix::Resources::Open(scenix::ByteSource::Open(file));
  } catch (const Error& error) {
    throw Error("can't open the package's " + file + ": " + error.what());
  }
}

// Once it has come, whoever has packed it hears of changes that it doesn't have.
void AwaitGame(bool& hasCome, const std::filesystem::path& packed) {
  Druv::Script::LuaManager::Started.Add([&hasCome, packed] {
    if (std::exchange(hasCome, true) || packed.empty()) return;
    const std::string line = client::DescribeHiddenChanges(packed);
    if (!line.empty()) std::puts(line.c_str());
  });
}

}  // namespace

int main(int count, char** arguments) {
  std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);  // through a pipe, too, lines arrive at once
  static const auto* const errors = new client::ScriptErrors(stdout, stderr);
  static_cast<void>(errors);  // outlives every thread that may log
  int status = 0;
  bool hasCome = false;
  try {
    const client::Options options = client::ReadOptions({arguments + 1, arguments + count});
    AwaitGame(hasCome, options.packed);
    if (!options.profile.empty()) UseProfile(options.profile);
    Device::SetFolders(options.data, options.package);
    OpenResources();
    if (!scenix::Scenes::LoadAsync(0)) {
      throw Error("the package " + options.package.string() + " has no scene to start with");
    }
    scenix::FrameLoop::Step(0);  // it comes at the end of a frame, which nobody has to wait for
    scenix::FixedStep::SetSeconds(options.step);
    scenix::FrameLoop::Run(options.frames);
    scenix::FrameLoop::Reset();
    if (!hasCome) {
      std::puts("no game came: the module \"init\" of the bundle luascript never ran to its end");
      status = client::kNoGame;
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    status = 1;
  }
  Druv::Base::LogDebug::WriteOut();
  return status;
}
