/*
 * Builds a game's sources in a temporary folder, has the pack program turn them into a package and
 * server files, and starts clients on the result. Write and Amend touch the sources alone; Publish
 * brings them to the server, and Start publishes first if there is no package. The runs share one
 * data folder, so each finds what the one before has left. The web server's threads ask the
 * handler first and then read the published files.
 */
#include "client/scenarios/test_scenario.h"

#include <chrono>
#include <thread>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/frame/fixed_step.h"
#include "engine/object/json.h"
#include "pack/settings.h"
#include "pack/sources.h"

namespace client {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kSharedWithTheSample[] = {"pack.json",
                                                     "package.json",
                                                     "package",
                                                     "resources",
                                                     "scenes",
                                                     "launch",
                                                     "bundles/editorconfig",
                                                     "bundles/luascript/bundle.json",
                                                     "bundles/luascript/restart.lua",
                                                     "bundles/luascript/servers.lua",
                                                     "bundles/luascript/upgrade.lua"};

// Merges folders: a later layer replaces files of the same name and leaves the others. This is why
// the order of the calls in the constructor matters.
void LayOver(const fs::path& from, const fs::path& to) {
  if (!fs::exists(from)) throw scenix::Error("there are no sources at " + from.string());
  fs::create_directories(to.parent_path());
  fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
}

void AwaitPacker(TestProcess& packer) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(2);
  while (!packer.HasEnded()) {
    if (std::chrono::steady_clock::now() > deadline) throw scenix::Error("pack doesn't end");
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  if (const std::string end = packer.DescribeBadEnd(); !end.empty()) {
    // The packer's error lines and its end, such as "(status 1)", become the message of the
    // exception.
    throw scenix::Error(scenix::Join(packer.ReadErrors(), "\n") + " (" + end + ")");
  }
}

}  // namespace

Scenario::Scenario(std::string_view folder, const std::vector<std::string_view>& borrowed)
    : server_(std::bind_front(&Scenario::Respond, this)) {
  // This and the paths below are relative, so the test has to run in the folder that holds both
  // `content` and `client`.
  const fs::path sample = "content";
  for (const std::string_view path : kSharedWithTheSample) LayOver(sample / path, Sources() / path);
  for (const std::string_view path : borrowed) LayOver(sample / path, Sources() / path);
  LayOver("client/scenarios/game", Sources());
  LayOver(fs::path("client/scenarios") / folder, Sources());
}

void Scenario::Write(std::string_view path, std::string_view content) {
  scenix::WriteFileAtomic(Sources() / path, content);
}

void Scenario::Amend(std::string_view path, const scenix::ValueMap& members) {
  scenix::ValueMap map;
  if (fs::exists(Sources() / path)) map = scenix::pack::ReadMap(Sources() / path);
  // Replaces whole values by name and doesn't merge nested objects. With {"version": 2}, the other
  // members of pack.json stay as they are.
  for (const auto& [name, value] : members) map.Set(name, value);
  Write(path, scenix::WriteJson(map));
}

void Scenario::Publish() {
  const fs::path packed = folder_ / "packed";
  std::vector<std::string> arguments;
  // The servers' order is that of the arguments, so the other hosts come before the address of
  // Url.
  for (const std::string& host : otherHosts) {
    arguments.insert(arguments.end(), {"--server", server_.Url("", host)});
  }
  arguments.insert(arguments.end(), {"--server", Url(""), Sources(), packed});
  TestProcess packer("pack", std::move(arguments), {}, folder_ / "pack");
  AwaitPacker(packer);
  // Later packages stay in `packed`, as the phone keeps its application. A test that removes
  // Package() gets the next one as a newly installed application.
  if (!fs::exists(Package())) fs::rename(packed / "package", Package());
  // A client may be running: it sees whole files, and the update file after what that names.
  for (const fs::path& file : scenix::pack::ListFiles(packed / "server")) {
    const fs::path name = file.lexically_relative(packed / "server");
    fs::create_directories((ServerFiles() / name).parent_path());
    if (name.filename() == "files.txt") packedList_ = ServerFiles() / name;
    // Renaming within the scenario's folder replaces a file in one step. Files of earlier versions
    // that have no successor by that name stay.
    if (name != "update.json") fs::rename(file, ServerFiles() / name);
  }
  fs::rename(packed / "server/update.json", ServerFiles() / "update.json");
}

ClientRun Scenario::Start(const Settings& settings) {
  if (!fs::exists(Package())) Publish();
  // Each run has its own number, so that run1.out, run1.err and run1.json aren't overwritten by
  // the second run.
  const fs::path files = folder_ / ("run" + std::to_string(++runs_));
  const std::string profileFile = files.string() + ".json";
  scenix::WriteFileAtomic(profileFile, scenix::WriteJson(profile));
  std::vector<std::string> variables = {"SCENARIO_server=" + Url("")};
  // The setting "steps" reaches the client as the variable SCENARIO_steps.
  for (const auto& [name, value] : settings) variables.push_back("SCENARIO_" + name + "=" + value);
  // The client gets copies of the allowed errors and the profile, so later changes of these
  // members count from the next start.
  return {{"--package", Package(), "--data", Data(), "--profile", profileFile, "--packed",
           packedList_, "--step", std::to_string(scenix::FixedStep::kShortestFrame)},
          std::move(variables),
          files,
          allowedErrors};
}

void Scenario::Serve(Handler handler) {
  // Respond holds the same lock while a handler runs. When Serve returns, the former handler is
  // therefore no longer in use; a handler that called Serve itself would block forever.
  std::lock_guard lock(mutex_);
  handler_ = std::move(handler);
}

Scenario::Answer Scenario::Respond(const Request& request) {
  {
    std::lock_guard lock(mutex_);
    if (auto answer = handler_ ? handler_(request) : std::nullopt) return std::move(*answer);
  }
  // For "/a/b?x=1" the question mark is at 4, so 3 characters from 1 on give "a/b". Without one,
  // the huge count takes all the rest.
  const std::string path = request.target.substr(1, request.target.find('?') - 1);
  auto content = scenix::TryReadText(ServerFiles() / path);
  if (!content) return {.status = 404};
  return {.body = std::move(*content), .ranges = true};
}

// The server's list only grows, and requestsTaken_ remembers how far it has been handed out.
std::vector<std::string> Scenario::TakeRequests() {
  const std::vector<Request> all = server_.GetRequests();
  std::vector<std::string> targets;
  while (requestsTaken_ < all.size()) targets.push_back(all[requestsTaken_++].target);
  return targets;
}

}  // namespace client
