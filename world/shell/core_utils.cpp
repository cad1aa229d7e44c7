#include "world/shell/core_utils.h"

#include <array>
#include <utility>

#include "core/crypto/algorithm_utils.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/timer.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"
#include "engine/web/web_request.h"
#include "world/input/input_manager.h"
#include "world/shell/plugin_manager.h"

namespace Druv::Script {

using scenix::Bytes;

namespace {

scenix::SharedRef<IInputManager> inputManager;
CoreUtils::GraphicLevel graphicLevel = CoreUtils::GraphicLevel::HIGH;

// Files on the players' phones were scrambled with it: it can never change.
constexpr auto chEncpty = [] {
  std::array<uint8_t, 256> table{};
  uint32_t state = 0x9E3779B9;
  for (uint8_t& entry : table) {
    state = state * 1664525 + 1013904223;
    entry = static_cast<uint8_t>(state >> 24);
  }
  return table;
}();

scenix::Routine Load(std::string path, scenix::Delegate<void(const Bytes&)> completed) {
  const scenix::WebRequestOptions options{.url = path};
  const auto request = scenix::WebRequest::Send(options);
  co_await request;
  const std::optional<std::string> error = request->GetError();
  if (error) scenix::Log::Error("LoadFileAsync: can't load {0}: {1}", path, *error);
  if (completed) completed(error ? Bytes() : request->GetBody());
}

}  // namespace

scenix::SharedRef<IInputManager> CoreUtils::GetInputManager() {
  if (!inputManager) inputManager = PluginManager::Instance()->FindModule<IInputManager>();
  return inputManager;
}

void CoreUtils::SetInputManager(scenix::SharedRef<IInputManager> manager) {
  inputManager = std::move(manager);
}

void CoreUtils::ClearCore() {
  inputManager = nullptr;
}

void CoreUtils::SetGraphicLevel(int level) {
  graphicLevel = static_cast<GraphicLevel>(level);
}

CoreUtils::GraphicLevel CoreUtils::GetGraphicLevel() {
  return graphicLevel;
}

void CoreUtils::LoadFileAsync(const std::string& path,
                              scenix::Delegate<void(const Bytes&)> completed) {
  scenix::Log::Info("LoadFileAsync:{0}", path);
  scenix::Dispatcher::StartRoutine(Load(path, std::move(completed)));
}

std::string CoreUtils::unZipFile(const std::string& TargetFile, const std::string& fileDir) {
  try {
    Unzip(TargetFile, fileDir);
    return " ";
  } catch (const std::exception& error) {
    return std::string("1; ") + error.what();
  }
}

scenix::SharedRef<UnzipTask> CoreUtils::unZipFileAsync(
    const std::string& zipFile, const std::string& fileDir, scenix::Delegate<void()> onError,
    scenix::Delegate<void(int64_t)> onTotalFileCount,
    scenix::Delegate<void(int64_t, int64_t, const std::string&)> onProgress) {
  return UnzipTask::Start(zipFile, fileDir,
                          {std::move(onError), std::move(onTotalFileCount), std::move(onProgress)});
}

void CoreUtils::RestarGame() {
  scenix::Timer::CancelAll();
  scenix::Scenes::LoadAsync("GameApp");
}

void CoreUtils::Encrypt(scenix::InOut<Bytes> data) {
  for (size_t i = 0; i < data.value.size(); ++i) data.value[i] ^= chEncpty[i % chEncpty.size()];
}

void CoreUtils::Decrypt(scenix::InOut<Bytes> data) {
  Encrypt(data);
}

void CoreUtils::EncryptFile(const std::string& path) {
  Bytes content = scenix::ReadFile(path);
  Encrypt(content);
  scenix::WriteFileAtomic(path, content);
}

std::string CoreUtils::GetFileMd5(const std::string& path) {
  std::error_code ignored;
  if (!std::filesystem::is_regular_file(path, ignored)) return {};
  return Common::AlgorithmUtils::HashMD5(scenix::ReadFile(path));
}

namespace {

using Level = CoreUtils::GraphicLevel;
const auto kLevels =
    scenix::RegisterEnum<Level, Level::NONE, Level::LOW, Level::MEDIUM, Level::HIGH>();

const auto kUtils =
    scenix::Register<CoreUtils>()
        .Property<&CoreUtils::GetInputManager, &CoreUtils::SetInputManager>("inputManager")
        .Method<&CoreUtils::ClearCore>()
        .Method<&CoreUtils::SetGraphicLevel>()
        .Method<&CoreUtils::GetGraphicLevel>()
        .Step<&CoreUtils::LoadFileAsync>()
        .Method<&CoreUtils::unZipFile>()
        .Method<&CoreUtils::unZipFileAsync>()
        .Method<&CoreUtils::RestarGame>()
        .Method<&CoreUtils::Encrypt>()
        .Method<&CoreUtils::Decrypt>()
        .Method<&CoreUtils::EncryptFile>()
        .Method<&CoreUtils::GetFileMd5>();

}  // namespace

}  // namespace Druv::Script
