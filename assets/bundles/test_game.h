#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/test_folder.h"
#include "engine/web/test_server.h"

namespace Druv::Base {

// A game in miniature for tests: packed sources, a content server for what doesn't ship, and a
// device that starts with them. Its end leaves nothing behind in the process.
//
//   TestGame game({{"bundles/a.txt", "hello"}}, R"({"onlyOnServer": ["art/"]})");
//   game.Start();
//   EXPECT_EQ(game.LoadText("a.txt"), "hello");
class TestGame {
 public:
  static constexpr double kPatience = 90;  // seconds; only a test that fails waits so long

  struct File {
    std::string path;
    std::string content;
  };
  // The package names its own server, or another's `address`, which then has to serve
  // ServerFiles().
  explicit TestGame(const std::vector<File>& sources, std::string_view settings = "{}",
                    const std::string& address = {});
  ~TestGame();

  // Starts the asset loader and runs frames until it is ready, and the check of the cache has
  // logged its end. False when that takes more than `seconds`.
  bool Start(double seconds = kPatience);
  // Ends all objects, as at the end of the process; the device's files stay.
  void Stop();

  // Changes sources of the game on its server, while it is stopped. What is installed stays.
  void Update(const std::vector<File>& sources);
  // Installs the application of the present sources, while the game is stopped.
  void Install();

  // Runs frames until `condition` holds; false when it doesn't in `seconds`. The client's clock
  // goes up to ten times as fast as the real one, so that its pauses before new tries cost little.
  static bool RunUntil(const std::function<bool()>& condition, double seconds = kPatience);

  // The text of the bundle's main asset; nothing when the answer is none; throws without an answer.
  static std::optional<std::string> LoadText(const std::string& bundle);

  std::filesystem::path Data() const { return folder_ / "data"; }
  std::filesystem::path Package() const { return folder_ / "packed/package"; }
  std::filesystem::path ServerFiles() const { return folder_ / "packed/server"; }

  // Replaces the answer to a request, when it gives one. Any thread.
  std::function<std::optional<scenix::TestServer::Answer>(const scenix::TestServer::Request&)>
      misbehave;
  std::string Url(std::string_view target) const { return server_->Url(target); }
  // Targets asked for since the last call.
  std::vector<std::string> TakeRequests();

 private:
  void Pack(const std::vector<File>& sources, const std::filesystem::path& output);
  scenix::TestServer::Answer Serve(const scenix::TestServer::Request& request) const;

  const scenix::TestFolder folder_;
  std::string address_;
  std::unique_ptr<scenix::TestServer> server_;
  size_t seen_ = 0;
};

}  // namespace Druv::Base
