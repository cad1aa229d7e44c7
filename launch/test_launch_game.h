#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/event_recorder.h"
#include "assets/bundles/test_game.h"
#include "engine/base/log_recorder.h"

namespace Launch {

// After a game has stopped: puts back what the client sets once for its process, so that the next
// game in this one starts as the first did. The updater, for one, makes no second run without it.
void ForgetTheProcess();

// A small game with the sample's launch and update scenes, a server, and a phone to start it on.
// Its scripts count their starts in the global `starts`; "art/note.txt" ships and
// "art/late/story.txt" doesn't.
class LaunchGame : public testing::Test {
 protected:
  using Answer = scenix::TestServer::Answer;
  using Files = std::vector<Druv::Base::TestGame::File>;
  using Request = scenix::TestServer::Request;
  using Misbehaviour = std::function<std::optional<Answer>(const Request&)>;

  // Seconds of the client's clock for a frame. At the slow pace no time-out passes because the
  // machine is busy; the quick one is for waiting them out.
  static constexpr double kSlow = 0.001;
  static constexpr double kQuick = 0.05;

  // `files` are added to the game's sources, and take the place of those of their names.
  explicit LaunchGame(const Files& files = {});
  ~LaunchGame() override;

  // As when the player taps the icon; the process that ran before has ended.
  void Open(const std::string& scene = "launch");
  // Opens and comes back when the scripts run. False when they don't come to.
  bool Play(double pace = kSlow);
  void Close();
  static bool RunUntil(const std::function<bool()>& condition, double pace = kSlow);
  static bool RunUntilScene(const std::string& scene, double pace = kSlow);
  static void RunFor(double seconds);

  // Puts a new release on the server. `settings`: further members of "pack.json".
  void Publish(const std::string& settings, Files files = {});
  // Sets members of the JSON object in a file.
  static void Amend(const std::filesystem::path& file, const scenix::ValueMap& members);
  void AmendPackage(const scenix::ValueMap& members) const;  // its switches
  void AmendServer(const scenix::ValueMap& members) const;   // its update file
  void Misbehave(Misbehaviour misbehaviour);
  // Answers the requests whose target has `part` in it so, and the others as usual.
  void AnswerWith(const std::string& part, const Answer& answer);
  size_t CountRequests(const std::string& part);  // since the last Open

  static scenix::Value Run(const std::string& script);  // its first result
  std::string Log();                                    // all lines since the last Open
  static std::string Read(const std::filesystem::path& file);
  static std::string Zip(const std::map<std::string, std::string>& entries);
  std::filesystem::path Bundles() const { return game.Data() / "AssetBundles/Android"; }
  std::filesystem::path Cache() const { return game.Data() / "NewCaching"; }

  scenix::LogRecorder log;
  Druv::Base::EventRecorder events;

 private:
  std::mutex mutex_;  // guards the misbehaviour
  Misbehaviour misbehaviour_;
  std::vector<std::string> requests_;
  std::string lines_;

 protected:
  Druv::Base::TestGame game;  // last, as its server uses the others
};

}  // namespace Launch
