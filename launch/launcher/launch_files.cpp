#include "launch/launcher/launch_files.h"

#include "engine/base/file.h"
#include "engine/object/register.h"
#include "launch/launcher/utils.h"

namespace Launch {

LaunchFiles LaunchFiles::Parse(std::string_view json) {
  auto files = Utils::ToObj<LaunchFiles>(json);
  for (const auto& [name, data] : files.fileDatas) {
    const std::string_view why = scenix::WhyOutside(name);
    if (!why.empty()) throw scenix::Error(scenix::Format("launcher file {0}: {1}", name, why));
  }
  return files;
}

namespace {

const auto kInfo = scenix::Register<LaunchUpdateInfo>()
                       .Field<&LaunchUpdateInfo::launch_version>()
                       .Field<&LaunchUpdateInfo::launch_resource_url>()
                       .Field<&LaunchUpdateInfo::isload_assembly_atstartup>();
const auto kData = scenix::Register<FileData>()
                       .Field<&FileData::version>()
                       .Field<&FileData::crc32>()
                       .Field<&FileData::zipCrc32>()
                       .Field<&FileData::size>()
                       .Field<&FileData::sha256>();
const auto kFiles = scenix::Register<LaunchFiles>()
                        .Field<&LaunchFiles::metas>()
                        .Field<&LaunchFiles::datas>()
                        .Field<&LaunchFiles::filesVersion>()
                        .Field<&LaunchFiles::fileDatas>();
const auto kSaved = scenix::Register<SaveFiles>()
                        .Field<&SaveFiles::persistentLaunchVersion>()
                        .Field<&SaveFiles::isload_assembly_atstartup>()
                        .Field<&SaveFiles::saveFiles>();

}  // namespace

}  // namespace Launch
