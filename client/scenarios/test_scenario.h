#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "client/scenarios/test_client_run.h"
#include "engine/base/test_folder.h"
#include "engine/object/value.h"
#include "engine/web/test_server.h"

namespace client {

// A game that the real programs pack and play, with its web server and a phone.
//
//   TEST(BattleScenario, IsFoughtTwice) {
//     Scenario scenario("battle");  // client/scenarios/battle/bundles/luascript/story.lua ...
//     EXPECT_TRUE(scenario.Play());
//   }
//
// Its sources (pack/packer.h) are three layers: the sample's scenes, resources and launcher files,
// its restart.lua, servers.lua and upgrade.lua; the folder game/, whose scenario.lua says how a
// story is written; and the scenario's own folder. Bundles below "art/late/" don't ship.
//
// Operations throw Error for sources that can't be copied or packed.
class Scenario {
 public:
  using Answer = scenix::TestServer::Answer;
  using Request = scenix::TestServer::Request;
  using Handler = std::function<std::optional<Answer>(const Request&)>;
  // What the story finds by scenario.Setting(name). "story" names its module, if not "story".
  using Settings = std::map<std::string, std::string>;

  // `borrowed`: further files and folders of the sample for the first layer: "bundles/duel".
  explicit Scenario(std::string_view folder, const std::vector<std::string_view>& borrowed = {});

  // Changes of the sources, for the next Publish.
  void Write(std::string_view path, std::string_view content);
  void Amend(std::string_view path, const scenix::ValueMap& members);  // of a JSON object

  // Packs the sources onto the server, which keeps the files of earlier versions. The package of
  // the first call is the one on the phone. The first run calls it when nobody has.
  void Publish();

  // Starts the client, on the data that the runs before have left.
  ClientRun Start(const Settings& settings = {});
  testing::AssertionResult Play(const Settings& settings = {}) { return Start(settings).Finish(); }

  // `handler` is asked first, on the server's threads; without its answer the file is served.
  void Serve(Handler handler);
  // The story has this address, without a path, as the setting "server".
  std::string Url(std::string_view path) const { return server_.Url(path); }
  std::vector<std::string> TakeRequests();  // their targets, since the last call

  std::filesystem::path Sources() const { return folder_ / "sources"; }
  std::filesystem::path Data() const { return folder_ / "data"; }
  std::filesystem::path Package() const { return folder_ / "package"; }
  std::filesystem::path ServerFiles() const { return folder_ / "server"; }

  // Parts of error lines that fail no run. The updater marks its start at the level of errors.
  std::vector<std::string> allowedErrors = {" InitStart = "};
  scenix::ValueMap profile;  // where the phone differs from the default one (DeviceProfile)
  // Further names of this machine, each of which is a server to the next release's phones. They are
  // asked before the address of Url, and the handler knows them by the line "Host".
  std::vector<std::string> otherHosts;

 private:
  Answer Respond(const Request& request);

  const scenix::TestFolder folder_;
  std::filesystem::path packedList_;  // of the latest Publish
  int runs_ = 0;
  size_t requestsTaken_ = 0;
  std::mutex mutex_;  // guards the handler
  Handler handler_;
  scenix::TestServer server_;  // last, as its threads use the others
};

}  // namespace client
