/*
 * Plays whole starts of a game against a test server that gives wrong answers, and checks that the
 * right bundles still arrive. A test fills TestGame with files and settings, and its misbehave
 * hook may replace the answer to a request; an empty result leaves the request to normal serving.
 * Start and LoadText then show what the client makes of it. Some tests also damage the stored
 * files or look through the requests, to tell a download from a load off the disk.
 */
#include <atomic>
#include <filesystem>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/test_game.h"
#include "assets/download/test_nginx.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/base/text.h"
#include "engine/web/authorities.h"

namespace Druv::Base {
namespace {

using scenix::TestServer;
using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

// Bundles under late/ have to be fetched, which gives the hooks requests to spoil.
constexpr char kSettings[] = R"({"onlyOnServer": ["late/"]})";

// What the server gives at the first request for a bundle; later ones are served well.
TEST(BundleFaults, ABadAnswerIsAskedForAgainAndNeverBelieved) {
  const std::string content(5000, 'c');
  // The true files have 5001 bytes. The faults are an error status, a redirect to nowhere, wrong
  // text, a longer body that breaks off halfway, an empty body, one much shorter than announced, a
  // connection without any reply, and a body that claims to be gzip but is not. The last one has
  // the announced length, so it is the decoding that fails.
  const TestServer::Answer faults[] = {
      {.status = 500},
      {.status = 302, .headers = {{"Location", "/nowhere"}}},
      {.body = "not the bundle"},
      {.body = std::string(6000, 'x'), .cutAfter = 3000},
      {.body = {}},
      {.body = std::string(100, 'x'), .announced = 9000},
      {.raw = ""},
      {.raw = "HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nContent-Length: 3\r\n\r\nabc"},
  };
  std::vector<TestGame::File> files;
  for (size_t i = 0; i < std::size(faults); ++i) {
    // The number at the end makes the contents differ, so a bundle served in place of another
    // would show.
    files.push_back({fmt::format("bundles/late/{}.txt", i), content + std::to_string(i)});
  }
  TestGame game(files, kSettings);
  std::atomic<int> asked[std::size(faults)] = {};
  game.misbehave = [&](const TestServer::Request& request) -> std::optional<TestServer::Answer> {
    for (size_t i = 0; i < std::size(faults); ++i) {
      if (request.target.find(fmt::format("/late/{}.txt", i)) == std::string::npos) continue;
      // The count is 0 just at the first request for a file. Later ones fall through to the normal
      // answer.
      if (asked[i]++ == 0) return faults[i];
    }
    return std::nullopt;
  };
  ASSERT_TRUE(game.Start());
  for (size_t i = 0; i < std::size(faults); ++i) {
    EXPECT_EQ(game.LoadText(fmt::format("late/{}.txt", i)), content + std::to_string(i)) << i;
  }
}

TEST(BundleFaults, NoHostIsBelievedWithoutItsCertificate) {
  const scenix::TestFolder folder;
  const TestNginx unknown(folder / "unknown");  // nobody trusts its authority
  const TestNginx other(folder / "other");      // has the certificate of another name
  // With its authority trusted, the name is the one thing left to refuse this host for.
  scenix::Authorities::Trust(other.GetAuthority());
  // The same server under an address that its certificate does not name.
  const std::string wrongName = scenix::Replace(other.GetHttpsUrl(), "localhost", "127.0.0.1");
  TestGame game({{"bundles/late/guarded.txt", "late"}}, kSettings);
  game.misbehave = [&](const TestServer::Request& request) -> std::optional<TestServer::Answer> {
    if (request.target != "/update.json") return std::nullopt;
    std::string update = *scenix::TryReadText(game.ServerFiles() / "update.json");
    const std::string hosts = fmt::format(R"("{}", "{}",)", unknown.GetHttpsUrl(), wrongName);
    // The searched text is 16 characters long, so the two hosts go in right behind the bracket,
    // ahead of the true one, and get their turn before it.
    return TestServer::Answer{.body = update.insert(update.find("\"update_urls\": [") + 16, hosts)};
  };
  ASSERT_TRUE(game.Start());
  // Recording begins after the start, so the lines checked below come from loading the bundle.
  scenix::LogRecorder log;
  EXPECT_EQ(game.LoadText("late/guarded.txt"), "late");
  const auto lines = log.Take();
  // A line that has both the host and the word shows that the host was tried and why it was
  // refused. The text alone could also have come from the good host at once.
  for (const std::string& host : {unknown.GetHttpsUrl(), wrongName}) {
    EXPECT_THAT(lines, Contains(AllOf(HasSubstr(host), HasSubstr("certificate"))));
  }
}

// The first start fills the storage, then the files of the second bundle are cut to half their
// size. The next start has to use the first bundle as stored and still deliver the second one
// whole.
TEST(BundleFaults, WhatWasDownloadedServesLaterStartsUnlessItIsDamaged) {
  TestGame game({{"bundles/late/a.txt", "first"}, {"bundles/late/b.txt", "second"}}, kSettings);
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("late/a.txt"), "first");
  EXPECT_EQ(game.LoadText("late/b.txt"), "second");
  game.Stop();

  AssetBundleManager::CHECK_FAKE_AB_SEC = 0;  // finds it at once
  for (const auto& file : fs::recursive_directory_iterator(game.Data())) {
    const bool isSecond = file.path().string().find("b.txt") != std::string::npos;
    if (!isSecond || !file.is_regular_file()) continue;
    fs::resize_file(file.path(), file.file_size() / 2);
  }
  // Throws away the requests of the first start, so that the check below sees the second one
  // alone.
  game.TakeRequests();
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("late/a.txt"), "first");
  EXPECT_EQ(game.LoadText("late/b.txt"), "second");
  EXPECT_THAT(game.TakeRequests(), Not(Contains("/resource/1/late/a.txt")));
  // The setting is static and would otherwise stay at 0 for the tests that follow.
  AssetBundleManager::CHECK_FAKE_AB_SEC = 3;
}

// A file has come to lie where the folder of these bundles belongs.
TEST(BundleFaults, AFileInTheWayOfAFolderMakesRoom) {
  TestGame game({{"bundles/late/a.txt", "first"}, {"bundles/late/b.txt", "second"}}, kSettings);
  // Both places where late/ bundles are stored get a plain file named like the folder.
  for (const char* folder : {"NewCaching/late", "AssetBundles/Android/late"}) {
    scenix::WriteFileAtomic(game.Data() / folder, "x");
  }
  std::atomic<int> asked = 0;
  game.misbehave = [&](const TestServer::Request& request) -> std::optional<TestServer::Answer> {
    if (!request.target.ends_with("/b.txt") || asked++ > 0) return std::nullopt;
    return TestServer::Answer{.status = 500};  // the next answer is saved in the other folder
  };
  // The first round downloads, the second has to find everything on the disk. Requests are emptied
  // at the beginning of each round, so the check after the loop covers the second round.
  for (int start = 0; start < 2; ++start) {
    game.TakeRequests();
    ASSERT_TRUE(game.Start());
    EXPECT_EQ(game.LoadText("late/a.txt"), "first");
    EXPECT_EQ(game.LoadText("late/b.txt"), "second");
    game.Stop();
  }
  EXPECT_THAT(game.TakeRequests(), Not(Contains(HasSubstr("/late/"))));
}

// The server's first list is damaged or means harm. The client starts, if only with the next list,
// and writes nothing outside of its folder.
TEST(BundleFaults, HostileListsDoNoHarm) {
  std::string many;
  // A hundred thousand entries that no file stands behind, to make the last list very large.
  for (int i = 0; i < 100'000; ++i) many += fmt::format(R"("n{}":["1","h","1","1"],)", i);
  // The first four replace the list: empty, cut off, of the wrong type, and nested deeply enough
  // to exhaust the stack of a parser that recurses without limit. The others add entries to the
  // true list: paths that lead out of the folder, odd names and rows, and a number that does not
  // fit into 64 bits.
  const struct {
    std::string list;  // instead of the true one, or added to it
    bool isAdded;
  } cases[] = {
      {"", false},
      {"{", false},
      {R"({"list":5})", false},
      {std::string(100'000, '['), false},
      {R"("../../../outside.txt":["1","h","4","1","0"],"/outside.txt":["..","h"],)", true},
      {R"("a\u0000b":[],"":["1"],"odd":[1,{},null],)", true},
      {R"("far":["1","h","99999999999999999999","-1","x"],)" + many, true},
  };
  for (const auto& [list, isAdded] : cases) {
    SCOPED_TRACE(list.substr(0, 80));
    TestGame game({{"bundles/shipped.txt", "here"}, {"bundles/late/a.txt", "x"}}, kSettings);
    std::string sent = list;
    if (isAdded) {
      sent = *scenix::TryReadText(game.ServerFiles() / "resource/1/files2.txt");
      // The searched text has 8 characters, so the entries go to the front of the list. They end
      // in a comma, which joins them to the true ones.
      sent.insert(sent.find("\"list\":{") + 8, list);
    }
    std::atomic<bool> isSent = false;
    game.misbehave = [&](const TestServer::Request& request) -> std::optional<TestServer::Answer> {
      // The exchange is reached for list requests alone, and the first of them gets the spoiled
      // list. Later ones get the true list, which lets the start succeed.
      if (request.target.find("files") != std::string::npos && !isSent.exchange(true))
        return TestServer::Answer{.body = sent};
      // Should the client ask for such a path, it gets real content, so a file written outside
      // would be there for the checks to find.
      if (request.target.find("outside") != std::string::npos)
        return TestServer::Answer{.body = "harm"};
      return std::nullopt;
    };
    ASSERT_TRUE(game.Start());
    EXPECT_EQ(game.LoadText("../../../outside.txt"), std::nullopt);
    EXPECT_EQ(game.LoadText("/outside.txt"), std::nullopt);
    EXPECT_FALSE(fs::exists(game.Data().parent_path() / "outside.txt"));
    EXPECT_FALSE(fs::exists(game.Data().parent_path().parent_path() / "outside.txt"));
    EXPECT_FALSE(fs::exists("/outside.txt"));
  }
}

}  // namespace
}  // namespace Druv::Base
