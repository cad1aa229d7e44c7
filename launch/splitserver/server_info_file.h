#pragma once

#include <string>

#include "engine/object/replaceable.h"
#include "launch/splitserver/config_store.h"

namespace Druv::Res {

// The file in which scripts keep what they know of the servers; its content is theirs. Each twin
// has these methods for itself, so that a script that replaces one leaves the other twin's alone.
template <class Twin>
class ServerInfoFile : public SplitServerConfigStore {
 public:
  SCENIX_REPLACEABLE static Map DesSplitServerInfo(const std::string& content,
                                                   std::string& errorMsg);
  SCENIX_REPLACEABLE static void UpdateSplitServerInfo(const Map& splitServerInfo,
                                                       const std::string& key,
                                                       const scenix::Value& value);
  SCENIX_REPLACEABLE static Map LoadLocalSplitServerInfo();

  SCENIX_REPLACEABLE static bool IsDictionary(const scenix::Value& obj);
  SCENIX_REPLACEABLE static bool IsObjectListType(const scenix::Value& obj);
  SCENIX_REPLACEABLE static bool IsStringArrType(const scenix::Value& obj);

 protected:
  // What a request for the servers' info gives: the object, or by the twin's switch the text.
  static scenix::Value TakeInfo(const std::string& url, const std::string& content,
                                std::string& errorMsg);
};

}  // namespace Druv::Res
