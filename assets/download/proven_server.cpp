#include "assets/download/proven_server.h"

#include "assets/download/uri.h"
#include "core/config/game_config.h"
#include "engine/base/error.h"
#include "engine/base/log.h"

namespace Druv::Base {

void RequireProvenServer(const std::string& url) {
  const bool isFile = url.starts_with('/') || url.starts_with("file:") || url.starts_with("jar:");
  if (url.empty() || isFile || GameConfig::TryGetBool("ALLOW_PLAIN_HTTP", false)) return;
  const Uri address = Uri::Parse(url);
  const bool isThisDevice = address.host == "127.0.0.1" || address.host == "localhost";
  if (address.scheme != "https" && !isThisDevice) {
    throw scenix::Error("code is only taken over https, not from " + url);
  }
}

bool CheckProvenServer(const std::string& url) try {
  RequireProvenServer(url);
  return true;
} catch (const scenix::Error& error) {
  scenix::Log::Error(error.what());
  return false;
}

std::string OnlyProven(const std::string& url) {
  return CheckProvenServer(url) ? url : "";
}

}  // namespace Druv::Base
