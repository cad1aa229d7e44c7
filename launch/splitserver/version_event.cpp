/*
 * Finishes an analytics event with three resource versions and the elapsed time.
 */
#include "launch/splitserver/version_event.h"

#include "assets/selection/old_res_version_manager.h"
#include "engine/frame/time.h"

namespace Druv::Res {

scenix::ValueMap WithVersionTail(scenix::ValueMap values, double startTime) {
  using Versions = Base::OldResVersionManager;
  values.Set("curUseVer", Versions::currentOldResVersion);
  values.Set("streamingVer", Versions::streamingLocalFilesVer);
  values.Set("remoteVer", Versions::remoteFilesUrlVer);
  // Both readings count from start-up: a `startTime` of 12.5 looked at when 20.0 have passed gives
  // 7.5.
  values.Set("totalTime", static_cast<float>(scenix::Time::SinceStartup() - startTime));
  return values;
}

}  // namespace Druv::Res
