/*
 * Builds a small game from sample content and a few scripts written here, puts it on a test
 * server, and runs its client within the test's own process on a clock moved by hand. Starting a
 * game goes through `Close`, which stops the one before and resets the client's static state, so
 * that several can follow one another in a test. The waiting methods share `RunUntil`, which steps
 * the frames. What the server is asked passes through a hook that a test can exchange while the
 * game runs, hence the lock around it.
 */
#include "launch/test_launch_game.h"

#include <chrono>
#include <thread>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "core/config/config.h"
#include "core/logging/log_debug.h"
#include "core/runtime/message_manager.h"
#include "engine/asset/asset.h"
#include "engine/asset/byte_source.h"
#include "engine/base/file.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scenes.h"
#include "launch/splitserver/finish_file_recorder.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/game_config.h"
#include "luahost/lua_environment.h"
#include "luahost/lua_manager.h"
#include "luahost/main_loop.h"
#include "net/connection/server_info.h"
#include "pack/output.h"
#include "pack/settings.h"

namespace Launch {

using Druv::Base::TestGame;
using Druv::Script::LuaEnvironment;
using Druv::Script::LuaManager;
using scenix::FrameLoop;
namespace fs = std::filesystem;

namespace {

// Real time, not the client's: a condition that never comes true ends the wait after this,
// whatever the pace.
constexpr std::chrono::seconds kPatience{30};

// `more` is put in as text, so it has to be JSON members without braces around them. When it is
// empty, the comma is left out with it.
std::string Settings(const std::string& more) {
  return R"({"scenes": ["launch", "update", "start1", "reStart"], "onlyOnServer": ["art/late/"])" +
         (more.empty() ? "" : ", " + more) + "}";
}

std::vector<TestGame::File> Sources(const std::vector<TestGame::File>& more) {
  std::vector<TestGame::File> files;
  for (const char* name :
       {"scenes/launch.scene.json", "scenes/update.scene.json", "scenes/reStart.scene.json",
        "resources/game_config.json", "resources/distrib_channels.json",
        "resources/i18n/default.json", "launch/metas/Base.meta", "launch/datas/Update.code",
        "package/updatehero1.png", "package/launchdatafilterlist.json", "package.json",
        "bundles/luascript/bundle.json", "bundles/luascript/restart.lua",
        "bundles/luascript/servers.lua", "bundles/luascript/upgrade.lua"}) {
    // The path is relative to the working directory, and `value()` throws when the file isn't
    // there.
    files.push_back({name, scenix::TryReadText(fs::path("content") / name).value()});
  }
  files.push_back({"scenes/start1.scene.json", R"({"objects": [
    {"name": "AssetLoader", "components": [{"class": "Druv.Base.AssetLoader"}]},
    {"name": "LuaManager", "components": [{"class": "Druv.Script.LuaManager"}]},
    {"name": "LuaEnvironment", "components": [{"class": "Druv.Script.LuaEnvironment"}]},
    {"name": "MainLoop", "components": [{"class": "Druv.Script.MainLoop"}]}]})"});
  files.push_back({"bundles/luascript/init.lua", R"(
    restart = require "restart"
    upgrade = require "upgrade"
    edition = require "edition"
    starts = (starts or 0) + 1
    function Update() end)"});
  files.push_back({"bundles/luascript/edition.lua", "return 'first'"});
  files.push_back({"bundles/art/note.txt", "a note"});
  files.push_back({"bundles/art/late/story.txt", "a story"});
  // Comes last, as a later file takes the place of an earlier one with its name.
  files.insert(files.end(), more.begin(), more.end());
  return files;
}

}  // namespace

LaunchGame::LaunchGame(const Files& files) : game(Sources(files), Settings("")) {
  // Without a misbehaviour it gives no answer of its own, and the server's usual one is sent.
  game.misbehave = [this](const Request& request) {
    std::lock_guard lock(mutex_);
    return misbehaviour_ ? misbehaviour_(request) : std::nullopt;
  };
  scenix::Time::SetManual(true);
}

// The device profile and the encryption switch belong to the process, so they are put back for the
// next test. The log is printed just for a test that has failed.
LaunchGame::~LaunchGame() {
  Close();
  scenix::Device::SetProfile({});
  Druv::Base::Config::SetConfig("p_encryptUpdateAndServerInfo", false);
  if (HasFailure()) std::fputs(Log().c_str(), stderr);
}

// The requests and log lines are thrown away after `Close`, so that what the old game did as it
// stopped isn't counted for the new one. With an empty name all is made ready but no scene is
// loaded.
void LaunchGame::Open(const std::string& scene) {
  Close();
  scenix::Resources::Open(scenix::ByteSource::Open((game.Package() / "resources").string()));
  game.TakeRequests();
  requests_.clear();
  log.Take();
  lines_.clear();
  if (!scene.empty()) scenix::Scenes::LoadAsync(scene);
}

bool LaunchGame::Play(double pace) {
  Open();
  return RunUntil([] { return LuaManager::Instance && LuaManager::Instance->UpdateFunc; }, pace);
}

void LaunchGame::Close() {
  // The game stops first, as the next call clears lists and scripts that it uses while it runs.
  game.Stop();
  ForgetTheProcess();
  scenix::Time::SetManual(true);
}

void ForgetTheProcess() {
  using Updater = global::AssetsUpdator;
  using Druv::Base::Analytics;
  using Druv::Base::BundleAddresses;
  using Druv::Base::HashLists;
  LuaEnvironment::Reset();
  Druv::Base::MessageManager::Clear();
  Druv::Script::MainLoop::OnApplicationPauseHandler.Clear();
  Druv::Base::LogDebug::Instance()->Destroy();
  FrameLoop::SetTargetRate(-1);

  Updater::perRun.Reset();
  Updater::isRestartGame = Updater::isSkipDownloadUpdateJson = false;
  global::GameConfig::instance = nullptr;
  // Stopping writes out the lines that still wait. After `Clear` the next game has to find its
  // finished files in the records on the disk.
  Druv::Res::SplitServerFinishFileRecorder::StopWriter();
  Druv::Res::SplitServerFinishFileRecorder::Clear();
  Druv::Base::SplitServerResVerMgr::Dispose();
  Druv::Script::ServerInfo::Instance()->Clear();
  // The manager does this at its end, but the run may not have come so far as to make one.
  Analytics::trackEvent.Remove(&Updater::TrackEventHandler);
  HashLists::ForgetLists();
  Analytics::ForgetUserUniformProperties();
  Druv::Base::BgDownloadFileMgr::DisposeBgDownloadFile();
  BundleAddresses::serverUpdateJson.reset();
  BundleAddresses::s_IsReviewing = false;
  BundleAddresses::UPDATE_CONFIG = "update.json";
}

// The condition is looked at before the first step, so one that holds already costs no frame. A
// step moves the client's clock by `pace`, while the short sleep gives other threads real time to
// work: at 0.001 a thousand frames are one second to the client.
bool LaunchGame::RunUntil(const std::function<bool()>& condition, double pace) {
  const auto end = std::chrono::steady_clock::now() + kPatience;
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) return false;
    FrameLoop::Step(pace);
    std::this_thread::sleep_for(std::chrono::microseconds(500));
  }
  return true;
}

bool LaunchGame::RunUntilScene(const std::string& scene, double pace) {
  return RunUntil([&] { return scenix::Scenes::GetActiveSceneName() == scene; }, pace);
}

void LaunchGame::RunFor(double seconds) {
  // The end is on the client's clock. At 0.05 a frame, ten seconds take about 200 steps.
  const double end = scenix::Time::SinceStartup() + seconds;
  RunUntil([&] { return scenix::Time::SinceStartup() >= end; }, kQuick);
}

void LaunchGame::Publish(const std::string& settings, Files files) {
  // The settings are written whole, so members given for an earlier release aren't carried over.
  files.push_back({"pack.json", Settings(settings)});
  game.Update(files);
}

// Members that aren't named stay as they are. A value that is itself an object is replaced as a
// whole, not merged.
void LaunchGame::Amend(const fs::path& file, const scenix::ValueMap& members) {
  scenix::ValueMap map = scenix::pack::ReadMap(file);
  for (const auto& [name, value] : members) map.Set(name, value);
  scenix::WriteFileAtomic(file, scenix::WriteJson(map));
}

void LaunchGame::AmendPackage(const scenix::ValueMap& members) const {
  Amend(game.Package() / "AssetBundles/Android/package.json", members);
}

void LaunchGame::AmendServer(const scenix::ValueMap& members) const {
  Amend(game.ServerFiles() / "update.json", members);
}

void LaunchGame::Misbehave(Misbehaviour misbehaviour) {
  std::lock_guard lock(mutex_);
  misbehaviour_ = std::move(misbehaviour);
}

void LaunchGame::AnswerWith(const std::string& part, const Answer& answer) {
  // Part and answer are captured by value, since the handler outlives this call. It takes the
  // place of the misbehaviour set before.
  Misbehave([=](const Request& request) {
    return request.target.find(part) == std::string::npos ? std::nullopt : std::optional(answer);
  });
}

size_t LaunchGame::CountRequests(const std::string& part) {
  // The server hands its targets over once, so they are gathered here; a test can then count one
  // part after another.
  for (std::string& target : game.TakeRequests()) requests_.push_back(std::move(target));
  return static_cast<size_t>(std::ranges::count_if(
      requests_, [&](const std::string& target) { return target.find(part) != target.npos; }));
}

scenix::Value LaunchGame::Run(const std::string& script) {
  const scenix::ValueList results = LuaEnvironment::LuaEnv()->Run(script);
  return results.empty() ? scenix::Value() : results.front();
}

std::string LaunchGame::Log() {
  // Gathered like the requests, so that a second call still has the earlier lines.
  for (const std::string& line : log.Take()) lines_ += line + "\n";
  return lines_;
}

std::string LaunchGame::Read(const fs::path& file) {
  return scenix::TryReadText(file).value_or("(missing)");
}

std::string LaunchGame::Zip(const std::map<std::string, std::string>& entries) {
  const scenix::TestFolder folder;
  for (const auto& [name, content] : entries)
    scenix::WriteFileAtomic(folder / "in" / name, content);
  // The archive lies beside the folder that is packed, not in it, or it could become an entry of
  // itself.
  scenix::pack::ArchiveFolder(folder / "in", folder / "out.zip");
  return Read(folder / "out.zip");
}

}  // namespace Launch
