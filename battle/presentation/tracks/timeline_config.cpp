#include "battle/presentation/tracks/timeline_config.h"

#include <filesystem>

#include "engine/object/register.h"

namespace Druv::Battle {

void ConfigUti::CheckDir(const std::string& path) {
  const std::filesystem::path folder = std::filesystem::path(path).parent_path();
  if (!folder.empty()) std::filesystem::create_directories(folder);
}

namespace {
const auto kShake = scenix::Register<ShakeScreenCfg>()
                        .Field<&ShakeScreenCfg::amplitudeGain>()
                        .Field<&ShakeScreenCfg::frequencyGain>()
                        .Field<&ShakeScreenCfg::duration>()
                        .Field<&ShakeScreenCfg::expandParams>()
                        .Field<&ShakeScreenCfg::signalSource>();
const auto kShakeAsset = scenix::Register<ShakeScreenCfgAsset, scenix::DataAsset>()
                             .Field<&ShakeScreenCfgAsset::shakeScreenCfg>();
const auto kUtility = scenix::Register<ConfigUti>().Method<&ConfigUti::CheckDir>();
}  // namespace

}  // namespace Druv::Battle
