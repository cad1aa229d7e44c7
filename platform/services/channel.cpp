/*
 * Finds out the package's distribution channel through a Java reader and looks up crash-report
 * settings by a channel tag. The two halves don't call each other: a caller takes the tag from
 * wherever it likes and passes it to the configuration. Both answer with an optional, so callers
 * must be ready for none.
 */
#include "platform/services/channel.h"

#include <algorithm>
#include <exception>

#include "engine/object/register.h"
#include "platform/java/java_calls.h"

namespace walle {

std::optional<std::string> WalleChannelReader::getChannel() {
  namespace Android = Druv::Android;
  try {
    const scenix::Value context = Android::CurrentActivity()->Call("getApplicationContext");
    const Android::JavaRef reader =
        Android::FindClass("com.meituan.android.walle.WalleChannelReader");
    // A null from Java becomes none, which differs from the empty text returned after an
    // exception.
    return Android::TextOrNull(reader->Call("getChannel", context));
  } catch (const std::exception& error) {
    scenix::Log::Warning("WalleChannelReader: {0}", error.what());
    return "";
  }
}

namespace {
const auto kReader =
    scenix::Register<WalleChannelReader>().Method<&WalleChannelReader::getChannel>();
}  // namespace

}  // namespace walle

namespace com::bugly::sdk {

using Channel = BuglyCfg::BuglyChannelCfg;

std::optional<Channel> BuglyCfg::GetBuglyChannelCfg(const std::string& channelTag) const {
  // Compares whole tags, case included, and stops at the first match, so a later duplicate is
  // never used.
  const auto found = std::ranges::find(channelCfgLst, channelTag, &Channel::channelTag);
  if (found != channelCfgLst.end()) return *found;
  // An empty list and an unknown tag give the same result but different log lines, which tells
  // missing data from a wrong tag.
  if (channelCfgLst.empty())
    scenix::Log::Error("未配置 Bugly 渠道数据");
  else
    scenix::Log::Error("BuglyCfg channelTag 配置错误:" + channelTag);
  return std::nullopt;
}

std::optional<Channel> BuglyChannelAsset::GetBuglyChannelCfg(const std::string& channelTag) const {
  return buglyCfg.GetBuglyChannelCfg(channelTag);
}

namespace {

const auto kChannel = scenix::Register<Channel>()
                          .Field<&Channel::channelTag>()
                          .Field<&Channel::appID>()
                          .Field<&Channel::appKey>()
                          .Field<&Channel::debugAppID>()
                          .Field<&Channel::debugAppKey>()
                          .Field<&Channel::platform>();

const auto kConfig = scenix::Register<BuglyCfg>()
                         .Field<&BuglyCfg::channelCfgLst>()
                         .Method<&BuglyCfg::GetBuglyChannelCfg>();

const auto kAsset = scenix::Register<BuglyChannelAsset, scenix::DataAsset>()
                        .Field<&BuglyChannelAsset::buglyCfg>()
                        .Method<&BuglyChannelAsset::GetBuglyChannelCfg>();

}  // namespace

}  // namespace com::bugly::sdk
