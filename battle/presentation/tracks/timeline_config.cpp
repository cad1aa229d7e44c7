/*
 * Registers the screen shake settings and a folder helper with the fields and methods that can be
 * reached by name.
 */
#include "battle/presentation/tracks/timeline_config.h"

#include <filesystem>

#include "battle/presentation/register_global.h"

namespace Druv::Battle {

void ConfigUti::CheckDir(const std::string& path) {
  // For `a/b/preset.json` this is `a/b`. A bare file name has an empty parent, which is skipped
  // because there is no folder to make. Folders that exist already are no error.
  const std::filesystem::path folder = std::filesystem::path(path).parent_path();
  if (!folder.empty()) std::filesystem::create_directories(folder);
}

namespace {
const auto kShakeScreenCfg = RegisterGlobal<ShakeScreenCfg>()
                                 .Field<&ShakeScreenCfg::amplitudeGain>()
                                 .Field<&ShakeScreenCfg::frequencyGain>()
                                 .Field<&ShakeScreenCfg::duration>()
                                 .Field<&ShakeScreenCfg::expandParams>()
                                 .Field<&ShakeScreenCfg::signalSource>();
const auto kShakeAsset = RegisterGlobal<ShakeScreenCfgAsset, scenix::DataAsset>()
                             .Field<&ShakeScreenCfgAsset::shakeScreenCfg>();
const auto kUtility = RegisterGlobal<ConfigUti>().Method<&ConfigUti::CheckDir>();
}  // namespace

}  // namespace Druv::Battle
