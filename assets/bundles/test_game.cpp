/*
 * Gives a test a whole game: it packs sources into a client package and server files, serves the
 * latter from a local web server and drives the client frame by frame. The constructor does the
 * packing, Start brings the client up, and RunUntil is the loop beneath all waiting. Stop ends the
 * client but keeps the files and the server, so it can be started again on the same data. Folders,
 * preferences and resources are set for the whole process, so only one game can be in use at a
 * time.
 */
#include "assets/bundles/test_game.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <thread>
#include <utility>

#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/hash_lists.h"
#include "assets/download/bg_download_file_mgr.h"
#include "core/config/ab_path_key.h"
#include "core/config/game_config.h"
#include "core/runtime/static_cleanup.h"
#include "engine/asset/asset.h"
#include "engine/asset/byte_source.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/object_table.h"
#include "engine/scene/scene_object.h"
#include "pack/packer.h"

namespace Druv::Base {

using scenix::TestServer;

namespace {

constexpr double kPace = 10;           // of the client's clock against the real one
constexpr double kLongestStep = 0.05;  // seconds: a machine that stalls uses up no time-out

}  // namespace

TestGame::TestGame(const std::vector<File>& sources, std::string_view settings,
                   const std::string& address) {
  // The server comes first, because its address is written into the package. The handler holds
  // this, so the object must stay where it is.
  server_ = std::make_unique<TestServer>([this](const auto& request) { return Serve(request); });
  address_ = address.empty() ? server_->Url("") : address;
  scenix::WriteFileAtomic(folder_ / "sources/pack.json", settings);
  Pack(sources, folder_ / "packed");
  // Only after the packing is there a package whose resources can be opened.
  scenix::Device::SetFolders(Data(), Package());
  scenix::Resources::Open(scenix::ByteSource::Open((Package() / "resources").string()));
  Common::ABPathKey::bInited = false;  // a test without a package may have looked for one
}

TestGame::~TestGame() {
  // Ends the client while its preferences and resources are still open.
  Stop();
  scenix::Preferences::Open({});  // or the end of the process saves them once more
  scenix::Resources::Close();     // their file ends with this game
  // The next game has its own.
  BundleAddresses::cacheRetryTimesDic.Clear();
  BundleAddresses::DNS_IND = 0;
  BundleAddresses::URL_LENGTH = 2;
  GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
  Common::ABPathKey::instance = {};
  Common::ABPathKey::bInited = false;
  scenix::ObjectTable::EndFrame();  // frees what was kept
}

// The sources stay in one folder from call to call: a new file is added, one with the same path is
// overwritten, and the rest is packed again unchanged.
void TestGame::Pack(const std::vector<File>& sources, const std::filesystem::path& output) {
  for (const File& file : sources) {
    scenix::WriteFileAtomic(folder_ / "sources" / file.path, file.content);
  }
  scenix::pack::Pack(folder_ / "sources", output, {address_});
}

// Changes only what the server has. The client keeps its package and finds the difference at its
// next start.
void TestGame::Update(const std::vector<File>& sources) {
  const scenix::TestFolder next;
  Pack(sources, next.Path());
  // A rename can't replace a folder that has content, so the old one goes first.
  std::filesystem::remove_all(ServerFiles());
  std::filesystem::rename(next / "server", ServerFiles());
}

// Packs all sources given so far into a new package, as if a newer client were installed. The
// server's files and the client's data stay.
void TestGame::Install() {
  const scenix::TestFolder next;
  Pack({}, next.Path());
  std::filesystem::remove_all(Package());
  std::filesystem::rename(next / "package", Package());
}

TestServer::Answer TestGame::Serve(const TestServer::Request& request) const {
  // The test's handler may also give nothing, and the request is then answered from the files.
  if (misbehave) {
    if (auto answer = misbehave(request)) return std::move(*answer);
  }
  // Without its first slash "/update.json" is a path below the folder. With it, the path would
  // count as absolute and replace the folder.
  const auto text = scenix::TryReadText(ServerFiles() / request.target.substr(1));
  if (!text) return {.status = 404};
  return {.body = *text, .ranges = true};
}

// seen_ moves on, so each request is given once: a call returns those since the call before.
std::vector<std::string> TestGame::TakeRequests() {
  const auto all = server_->GetRequests();
  std::vector<std::string> targets;
  for (; seen_ < all.size(); ++seen_) targets.push_back(all[seen_].target);
  return targets;
}

bool TestGame::Start(double seconds) {
  scenix::Time::SetManual(true);
  // Known only from a log line, so a change to that line's text would make Start run into its time
  // limit.
  bool isChecked = false;  // the cache, by a thread of its own
  const scenix::LogListeners::Listener watch = [&](const scenix::LogLine& line) {
    if (line.text.starts_with("ThreadCheckSum Del:")) isChecked = true;
  };
  scenix::Log::Listeners().Add(watch);
  scenix::SceneObject::Create("AssetLoader")->AddComponent<AssetLoader>();
  // Without a remote list SetNewCachingPath returns before it starts the check, so there is
  // nothing to wait for.
  const bool isReady =
      RunUntil([&] { return AssetLoader::IsReady() && (isChecked || !HashLists::GetHashRemote()); },
               seconds);
  // The listener refers to a local variable, so it must be gone before the return.
  scenix::Log::Listeners().Remove(watch);
  return isReady;
}

void TestGame::Stop() {
  StaticVariableCleanupManager::CleanupAll();
  BgDownloadFileMgr::DisposeBgDownloadFile();  // the downloader does it, but there may be none
  scenix::FrameLoop::Reset();
}

// The limit is in real seconds, not the client's. The condition is tested first, so one that
// already holds costs no frame.
bool TestGame::RunUntil(const std::function<bool()>& condition, double seconds) {
  using Clock = std::chrono::steady_clock;
  const auto start = Clock::now();
  auto last = start;
  while (!condition()) {
    const auto now = Clock::now();
    if (std::chrono::duration<double>(now - start).count() > seconds) return false;
    const double passed = std::chrono::duration<double>(now - last).count();
    // 2 ms of real time make a step of 0.02 s. A stall of 1 s would make 10 s and is cut to 0.05.
    scenix::FrameLoop::Step(std::min(kPace * passed, kLongestStep));
    last = now;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}

// Nothing means the load answered without an object; no answer in time throws instead. The cast is
// to a reference, so an asset that is no text throws too.
std::optional<std::string> TestGame::LoadText(const std::string& bundle) {
  std::optional<scenix::Value> answer;
  AssetLoader::LoadAssetAsync(bundle, "", [&](const scenix::Value& asset) { answer = asset; });
  // Callers may rely on the answer coming in a later frame, so one from inside the call counts as
  // an error.
  if (answer) throw std::logic_error("answered inside the call: " + bundle);
  if (!RunUntil([&] { return answer.has_value(); }))
    throw std::runtime_error("no answer: " + bundle);
  const auto* object = answer->As<scenix::Ref<scenix::Object>>();
  if (object == nullptr) return std::nullopt;
  return dynamic_cast<scenix::TextAsset&>(**object).GetText();
}

}  // namespace Druv::Base
