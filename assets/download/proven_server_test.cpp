#include "assets/download/proven_server.h"

#include <gtest/gtest.h>

#include "core/config/game_config.h"
#include "engine/base/error.h"

namespace Druv::Base {
namespace {

TEST(ProvenServer, IsHttpsOrThisDeviceUnlessThePackageSaysOtherwise) {
  GameConfig::SetCfg("{}");
  for (const char* url : {"https://cdn.test/a", "HTTPS://cdn.test/a", "http://127.0.0.1:80/a",
                          "http://localhost/a", "file:///data/a", "/data/a"}) {
    EXPECT_NO_THROW(RequireProvenServer(url)) << url;
  }
  for (const char* url :
       {"http://cdn.test/https://", "cdn.test/a", "ftp://cdn.test/a", "http://127.0.0.1.cdn.test/a",
        "http://127.0.0.1@cdn.test/a", "http://localhost:80@cdn.test/a"}) {
    EXPECT_THROW(RequireProvenServer(url), scenix::Error) << url;
  }
  GameConfig::SetCfg(R"({"ALLOW_PLAIN_HTTP": true})");
  EXPECT_NO_THROW(RequireProvenServer("http://cdn.test/a"));
  GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
}

}  // namespace
}  // namespace Druv::Base
