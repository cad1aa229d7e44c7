/*
 * Puts a test game under one fault at a time and demands that it starts and loads its texts all
 * the same. The faults come from three sides: answers replaced through misbehave, files
 * overwritten between Stop and Start, and a disk or folder that takes no writes. Where misbehave
 * returns nullopt, the request gets its usual answer.
 */
#include <atomic>
#include <csignal>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include <gmock/gmock.h>
#include <sys/resource.h>

#include "assets/bundles/test_game.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"

namespace Druv::Base {
namespace {

using scenix::TestServer;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

constexpr char kLateOnServer[] = R"({"onlyOnServer": ["late/"]})";

// One thing that the server says leads nowhere, until it says better.
TEST(StartFaults, TheServerIsAskedAgainWhenItsAnswersLeadNowhere) {
  const struct {
    const char* target;
    std::string answer;
  } cases[] = {
      {"/resource/1/files2.txt", R"({"list":{"shipped.txt":["1","h","1","1"]}})"},
      {"/resource/1/files2.txt", R"({"list":{"Android":["1","h","5","77","1"]}})"},
      {"/update.json", "{}"},
      {"/update.json", R"({"files_url": "http://127.0.0.1:1/files.txt"})"},
  };
  for (const auto& [target, answer] : cases) {
    SCOPED_TRACE(answer);
    TestGame game({{"bundles/late/a.txt", "late"}}, kLateOnServer);
    std::atomic<bool> isSent = false;
    game.misbehave = [&](const TestServer::Request& request) -> std::optional<TestServer::Answer> {
      // The target is compared first, so other requests don't use up the one bad answer; a second
      // request for the target passes.
      if (request.target != target || isSent.exchange(true)) return std::nullopt;
      return TestServer::Answer{.body = answer};
    };
    ASSERT_TRUE(game.Start());
    EXPECT_EQ(game.LoadText("late/a.txt"), "late");
  }
}

// Of an update file that is none, the client's own takes the place.
TEST(StartFaults, TheClientsOwnAddressesServeWhenTheServersCantBeRead) {
  for (const char* body : {"<html>Please log in to this network</html>", R"({"code": 500})"}) {
    TestGame game({{"bundles/late/a.txt", "late"}}, kLateOnServer);
    game.misbehave =
        [body](const TestServer::Request& request) -> std::optional<TestServer::Answer> {
      // Unlike in the test above, each request for it gets the bad body, so asking again can't
      // help.
      if (request.target != "/update.json") return std::nullopt;
      return TestServer::Answer{.body = body};
    };
    ASSERT_TRUE(game.Start());
    EXPECT_EQ(game.LoadText("late/a.txt"), "late");
  }
}

TEST(StartFaults, DamagedFilesOfTheClientAreReplaced) {
  TestGame game({{"bundles/late/a.txt", "late"}}, kLateOnServer);
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("late/a.txt"), "late");
  for (const std::string_view content : {"", "{", "[]", "{\"list\":{\"late/a.txt\":5}}", "\0\0"}) {
    SCOPED_TRACE(content);
    // Stopped first, so that the running game can't write its own files over the damaged ones.
    game.Stop();
    for (const char* file : {"AssetBundles/Android/update.json", "AssetBundles/Android/files.txt",
                             "NewCaching/ncfiles.txt", "preferences.txt"}) {
      scenix::WriteFileAtomic(game.Data() / file, content);
    }
    ASSERT_TRUE(game.Start());
    EXPECT_EQ(game.LoadText("late/a.txt"), "late");
  }
}

// While it lives no file can grow, as on a full disk.
class FullDisk {
 public:
  // With the signal ignored, a write past the limit fails with EFBIG instead of ending the
  // process.
  FullDisk() : handler_(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &before_);
    // Only the soft limit drops to 0: a process without privileges could not raise a lowered hard
    // limit again.
    const rlimit none{0, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &none);
  }
  ~FullDisk() {
    // The limit goes first; the other way round, a write in between could end the process.
    setrlimit(RLIMIT_FSIZE, &before_);
    std::signal(SIGXFSZ, handler_);
  }

 private:
  void (*handler_)(int);
  rlimit before_;
};

TEST(StartFaults, AFullDiskIsLoggedAndTheGamePlaysOn) {
  TestGame game({{"bundles/late/a.txt", "first"}, {"bundles/late/b.txt", "second"}}, kLateOnServer);
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("late/a.txt"), "first");
  scenix::LogRecorder log;
  {
    const FullDisk full;
    // b.txt is first asked for here, so no earlier load can have stored it.
    EXPECT_EQ(game.LoadText("late/b.txt"), "second");
    game.Stop();
    ASSERT_TRUE(game.Start());
    EXPECT_EQ(game.LoadText("late/a.txt"), "first");
    EXPECT_EQ(game.LoadText("late/b.txt"), "second");
  }
  // This is the text of EFBIG, which the limit causes; a disk that is really full gives ENOSPC.
  EXPECT_THAT(log.Take(), Contains(HasSubstr("b.txt: File too large")));
  game.Stop();
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("late/b.txt"), "second");
}

// The folder is one of the system's, which keeps the super-user out, too.
TEST(StartFaults, AFolderThatCantBeWrittenIsLoggedAndTheGamePlaysOn) {
  for (const char* folder : {"NewCaching", "AssetBundles", ""}) {
    SCOPED_TRACE(folder);
    TestGame game({{"bundles/late/a.txt", "late"}}, kLateOnServer);
    fs::remove_all(game.Data() / folder);
    fs::create_directories(game.Data().parent_path());
    // For the empty name the link takes the place of the data folder itself, so only the parent is
    // made; otherwise the folder has to exist to hold the link.
    if (folder[0] != 0) fs::create_directories(game.Data());
    fs::create_directory_symlink("/proc/self", folder[0] ? game.Data() / folder : game.Data());
    scenix::LogRecorder log;
    for (int start = 0; start < 2; ++start) {
      ASSERT_TRUE(game.Start());
      EXPECT_EQ(game.LoadText("late/a.txt"), "late");
      game.Stop();
    }
    // Only with AssetBundles does NewCaching stay writable, and no line about a.txt is demanded
    // then.
    if (std::string_view(folder) != "AssetBundles") {
      EXPECT_THAT(log.Take(), Contains(HasSubstr("a.txt")));
    }
  }
}

}  // namespace
}  // namespace Druv::Base
