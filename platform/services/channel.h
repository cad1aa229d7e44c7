#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/asset/asset.h"

// Through which channel the package was distributed, and what depends on that. Main thread.

namespace walle {

class WalleChannelReader {
 public:
  // As it was written into the signed package. None when it wasn't; empty after a failure.
  static std::optional<std::string> getChannel();
};

}  // namespace walle

namespace com::bugly::sdk {

// The settings of the crash-report service for each channel.
struct BuglyCfg {
  struct BuglyChannelCfg {
    std::string channelTag;
    std::string appID;
    std::string appKey;
    std::string debugAppID;
    std::string debugAppKey;
    std::string platform;  // as the device's profile names it
  };

  // The first one of the channel; none after a log line.
  std::optional<BuglyChannelCfg> GetBuglyChannelCfg(const std::string& channelTag) const;

  std::vector<BuglyChannelCfg> channelCfgLst;
};

class BuglyChannelAsset : public scenix::DataAsset {
 public:
  std::optional<BuglyCfg::BuglyChannelCfg> GetBuglyChannelCfg(const std::string& channelTag) const;

  BuglyCfg buglyCfg;
};

}  // namespace com::bugly::sdk
