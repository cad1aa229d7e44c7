#include <functional>
#include <future>
#include <optional>
#include <utility>
#include <vector>

#include "assets/selection/split_server_res_ver_mgr.h"
#include "assets/versions/hash_check.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "launch/splitserver/config_mgr.h"
#include "launch/splitserver/config_request.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/test_launch_game.h"

namespace Druv::Res {
namespace {

using Paths = SplitServerPathMgr;
using scenix::Value;
using testing::HasSubstr;
namespace fs = std::filesystem;

template <class Twin>
class Config : public Launch::LaunchGame {
 protected:
  ~Config() override {
    Twin::IsWriteUpdateAsync = false;
    Twin::IsReadFilesAsync = Twin::IsDeserializeSplitSerConfig = true;
  }

  // Starts a request with the callback, and gives its one answer.
  template <class Start>
  Value Ask(const Start& start, double pace = kSlow) {
    const auto answers = std::make_shared<scenix::ValueList>();
    start([answers](const Value& answer) { answers->push_back(answer); });
    EXPECT_TRUE(RunUntil([&] { return !answers->empty(); }, pace));
    RunFor(0.1);
    EXPECT_EQ(answers->size(), 1u);
    return answers->empty() ? Value() : answers->front();
  }
  Value AskInfo(int32_t timeout = 20, double pace = kSlow) {
    return Ask([&](auto done) { Twin::RequestSplitServerInfo(game.Url("/info"), timeout, done); },
               pace);
  }
  Value AskUpdateFile(const std::string& path) {
    return Ask(
        [&](auto done) { Twin::RequestUpdateUrl(game.Url("/update.json"), 20, path, done); });
  }
  bool AskList() {
    return !Ask([&](auto done) { Twin::RequestRemoteFiles(ListUrl(), 1, 20, done); }).IsNone();
  }
  bool AskListUntilAnswered(int32_t tries) {
    return !Ask([&](auto done) { Twin::RequestFiles(ListUrl(), 1, 20, done, tries); }, kQuick)
                .IsNone();
  }
  std::string ListUrl() const { return game.Url("/resource/1/files2.txt"); }
  const Value& ListEvent() const { return events["split_ser_req_files_url_result"]; }
};

using Twins = testing::Types<SplitServerConfigMgr, SplitServerConfigRequest>;
TYPED_TEST_SUITE(Config, Twins);

TYPED_TEST(Config, TheInfoIsAnObjectOrItsTextAndNeverJoinedWithALeftOver) {
  const auto event = [&] { return this->events["split_ser_info_req_result"]; };
  scenix::WriteFileAtomic(Paths::SplitServerDir() + "season_info.tmp", "[1, ");
  this->AnswerWith("/info", {.body = R"({"season": 3})", .ranges = true});
  EXPECT_EQ(this->AskInfo()["season"].ToInt(), 3);
  EXPECT_EQ(event()["result"], true);
  EXPECT_TRUE(event()["totalTime"].IsNumber());

  this->AnswerWith("/info", {.body = "[]"});
  EXPECT_TRUE(this->AskInfo().IsNone());
  this->AnswerWith("/info", {.body = "{"});
  EXPECT_TRUE(this->AskInfo().IsNone());
  EXPECT_EQ(event()["error_msg"], "DeserializeObject fail");
  TypeParam::IsDeserializeSplitSerConfig = false;
  EXPECT_EQ(this->AskInfo(), "{");
  EXPECT_EQ(event()["result"], false);

  this->AnswerWith("/info", {.body = "{}", .holdAfter = 1});
  EXPECT_TRUE(this->AskInfo(1, this->kQuick).IsNone());
  EXPECT_TRUE(
      this->Ask([](auto done) { TypeParam::RequestSplitServerInfo("", 1, done); }).IsNone());
  EXPECT_EQ(this->events.Count("split_ser_info_req_result"), 5u);
}

TYPED_TEST(Config, OnlyAnUpdateFileTakesThePlaceOfTheStoredOne) {
  const auto event = [&] { return this->events["split_ser_req_update_url_result"]; };
  const std::string path = this->Cache() / "servers/seven";
  for (const bool isAsync : {false, true}) {
    TypeParam::IsWriteUpdateAsync = isAsync;
    fs::remove(path);
    EXPECT_EQ(this->AskUpdateFile(path)["version"].ToInt(), 1);
    EXPECT_EQ(event()["is_write_success"], true);
    EXPECT_THAT(this->Read(path), HasSubstr("files_url"));
  }
  using Answer = scenix::TestServer::Answer;
  for (const Answer& answer : {Answer{.status = 404}, Answer{}, Answer{.body = "[]"},
                               Answer{.body = "<html>"}, Answer{.body = R"({"code": 500})"}}) {
    this->AnswerWith("/", answer);
    EXPECT_TRUE(this->AskUpdateFile(path).IsNone());
    EXPECT_EQ(event()["is_write_success"], false);
    EXPECT_THAT(this->Read(path), HasSubstr("files_url"));
  }
  this->Misbehave(nullptr);
  EXPECT_TRUE(this->AskUpdateFile(path + "/below a file.json").IsNone());
  EXPECT_EQ(this->AskUpdateFile("").IsNone(),
            (std::is_same_v<TypeParam, SplitServerConfigRequest>));
}

TYPED_TEST(Config, TheListComesAsAnArchiveElseAsText) {
  Base::SplitServerResVerMgr::ApkUpdateConfig = std::make_shared<scenix::ValueMap>(
      scenix::ValueMap{{"res_key", "a"}, {"collection_res_key", "all"}});
  for (const bool isAsync : {false, true}) {
    TypeParam::IsReadFilesAsync = isAsync;
    EXPECT_TRUE(this->AskList());
    EXPECT_EQ(this->ListEvent()["type"], "files2.bytes");
  }
  EXPECT_EQ(this->ListEvent()["list_len"].ToInt(), 4);
  EXPECT_EQ(this->ListEvent()["res_key"], "all");
  EXPECT_TRUE(fs::exists(Paths::GetFilesTxtSavePath(1)) &&
              fs::exists(Paths::GetFilesBytesSavePath(1)));

  for (const std::string& archive :
       {std::string("no archive"), this->Zip({{"other", ""}}), this->Zip({{"files2.txt", "{"}})}) {
    this->AnswerWith("files2.bytes", {.body = archive});
    EXPECT_TRUE(this->AskList());
    EXPECT_EQ(this->ListEvent()["type"], "files2.txt");
    EXPECT_NE(this->ListEvent()["bytes_error_msg"], "");
  }
  for (const scenix::TestServer::Answer& answer :
       {scenix::TestServer::Answer{.status = 404}, {.body = R"({"code": 500})"}}) {
    this->AnswerWith("files2", answer);
    EXPECT_FALSE(this->AskList());
    EXPECT_NE(this->ListEvent()["txt_error_msg"], "");
  }
}

TYPED_TEST(Config, TheListThatIsAskedForUntilItComesIsAlwaysAnswered) {
  EXPECT_TRUE(this->AskListUntilAnswered(0));
  EXPECT_EQ(this->ListEvent()["type"], "files2.bytes");
  // The list of the archive before mustn't pass for this one's.
  for (const std::string& archive : {this->Zip({{"other", ""}}), std::string("no archive")}) {
    this->AnswerWith("files2.bytes", {.body = archive});
    EXPECT_TRUE(this->AskListUntilAnswered(2));
    EXPECT_EQ(this->ListEvent()["type"], "files2.txt");
  }
  this->AnswerWith("files2", {.body = "<html>"});
  EXPECT_FALSE(this->AskListUntilAnswered(0));
  EXPECT_EQ(this->ListEvent()["txt_error_msg"], "hashRemote parse error");
}

TYPED_TEST(Config, ATimeOutLeavesALaterRequestForTheSameFileAlone) {
  using Answer = scenix::TestServer::Answer;
  using Start = std::function<void(int32_t timeout, SplitServerConfigStore::Callback done)>;
  const std::string path = this->Cache() / "seven.json";
  const std::pair<Start, std::vector<Answer>> cases[] = {
      {[&](int32_t timeout, const auto& done) {
         TypeParam::RequestUpdateUrl(this->game.Url("/update.json"), timeout, path, done);
       },
       {Answer{.body = "{}", .holdAfter = 1}}},
      {[&](int32_t timeout, const auto& done) {
         TypeParam::RequestRemoteFiles(this->ListUrl(), 1, timeout, done);
       },
       {Answer{.body = "an archive", .holdAfter = 1}, Answer{.body = "no archive"}}}};
  for (const auto& [start, answers] : cases) {
    std::promise<void> firstIsOver;
    this->Misbehave([left = answers, isOver = firstIsOver.get_future().share()](
                        const auto&) mutable -> std::optional<Answer> {
      if (left.empty()) return isOver.wait(), std::nullopt;
      const Answer answer = left.front();
      left.erase(left.begin());
      return answer;
    });
    const size_t before = this->CountRequests("/");
    const auto asked = [&] { return this->CountRequests("/") - before; };
    std::optional<Value> first, second;
    start(1, [&](const Value& answer) { first = answer; });
    EXPECT_TRUE(this->RunUntil([&] { return asked() == 1; }));
    start(20, [&](const Value& answer) { second = answer; });
    EXPECT_TRUE(this->RunUntil([&] { return asked() == answers.size() + 1; }));
    EXPECT_TRUE(this->RunUntil([&] { return first.has_value(); }));
    firstIsOver.set_value();
    EXPECT_TRUE(this->RunUntil([&] { return second.has_value(); }));
    EXPECT_TRUE(first && first->IsNone());
    EXPECT_TRUE(second && !second->IsNone());
  }
}

TYPED_TEST(Config, NothingIsAskedOfAServerThatIsNotProven) {
  const std::string url = scenix::Replace(this->ListUrl(), "127.0.0.1", "127.1");
  const std::string path = this->Cache() / "seven.json";
  EXPECT_TRUE(
      this->Ask([&](auto done) { TypeParam::RequestSplitServerInfo(url, 20, done); }).IsNone());
  EXPECT_TRUE(
      this->Ask([&](auto done) { TypeParam::RequestUpdateUrl(url, 20, path, done); }).IsNone());
  EXPECT_TRUE(
      this->Ask([&](auto done) { TypeParam::RequestRemoteFiles(url, 1, 20, done); }).IsNone());
  EXPECT_TRUE(this->Ask([&](auto done) { TypeParam::RequestFiles(url, 1, 20, done, 1); }).IsNone());
  EXPECT_EQ(this->CountRequests("/"), 0u);
}

TYPED_TEST(Config, ScriptsReplaceTheStepsOfOneTwinOnly) {
  this->Run("Twin = CS." + scenix::ClassOf<TypeParam>().GetFullName() + R"(
    local Res = CS.Druv.Res
    local Other = Twin == Res.SplitServerConfigMgr and Res.SplitServerConfigRequest or Res.SplitServerConfigMgr
    hotfix(Twin, "DesSplitServerInfo", function() return {season = 9}, "" end)
    hotfix(Twin, "RequestUpdateReport", function(url, path, file) reported = file.version end)
    assert(Other.DesSplitServerInfo('{"season": 3}').season == 3))");
  this->AnswerWith("/info", {.body = R"({"season": 3})"});
  EXPECT_EQ(this->AskInfo()["season"].ToInt(), 9);
  this->AskUpdateFile(this->Cache() / "seven.json");
  EXPECT_EQ(this->Run("return reported").ToInt(), 1);
}

TYPED_TEST(Config, ScriptsKeepWhatTheyKnowAsItWasAtTheCall) {
  this->Run("Twin = CS." + scenix::ClassOf<TypeParam>().GetFullName() + R"(
    assert(Twin.LoadLocalSplitServerInfo() == nil)
    local info = Twin.DesSplitServerInfo '{"servers": [7]}'
    assert(Twin.IsDictionary(info) and Twin.IsObjectListType(info.servers))
    Twin.UpdateSplitServerInfo(info, "season", 3)
    Twin.SaveSplitServerInfoAsync(info, "", function(isSaved) saved = isSaved end)
    Twin.UpdateSplitServerInfo(info, "season", 4))");
  ASSERT_TRUE(this->RunUntil([&] { return this->Run("return saved").ToBool(); }));
  EXPECT_EQ(this->Run("return Twin.LoadLocalSplitServerInfo().season").ToInt(), 3);
  if constexpr (std::is_same_v<TypeParam, SplitServerConfigMgr>)
    EXPECT_EQ(this->events["split_ser_info_save_result"]["result"], true);
  else
    EXPECT_EQ(this->events["split_ser_res_event"]["event_name"], "split_ser_info_save_result");
}

}  // namespace
}  // namespace Druv::Res
