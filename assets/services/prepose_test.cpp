/*
 * Tests how requests sent ahead of need are queued, limited and handed over, against a local
 * server. Units are created with a host address and a name, Start sends them, and
 * PreposeWebRequestBox keeps each request under its full address until Pop takes it. Queue and box
 * are reached through static calls, so their state would pass from one test to the next; that is
 * why each test clears both at its end.
 */
#include <algorithm>
#include <atomic>
#include <chrono>
#include <memory>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/test_game.h"
#include "assets/services/prepose_web_request_box.h"
#include "assets/services/scenix_web_request_unit.h"
#include "engine/base/file.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/bundle_download.h"
#include "engine/web/test_server.h"

namespace Druv::Base {

using global::ScenixWebRequestUnit;
namespace {

// An empty component: the units only need something in the scene to run on.
class Host : public scenix::Component {};
const auto kHost = scenix::Register<Host, scenix::Component>("Host");

TEST(PresentRequests, AreSentAFewAtATimeAndNeverForWhatWasTaken) {
  TestGame game({{"bundles/a.txt", "content"}}, "{}");
  const std::string bundle = *scenix::TryReadText(game.ServerFiles() / "resource/1/a.txt");
  std::atomic<int> running = 0;
  std::atomic<int> most = 0;
  scenix::TestServer server([&](const scenix::TestServer::Request&) {
    most = std::max<int>(most, ++running);
    // Keeps each answer open long enough for requests sent together to overlap and show up in the
    // count.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    --running;
    return scenix::TestServer::Answer{.body = bundle};
  });
  const std::string host = server.Url("");
  const std::string script = "luascript_" + std::string(32, 'a');
  PreposeWebRequestBox::Request request;
  // This early Pop finds nothing, yet it matters later: b3 counts as taken and must not be sent
  // afterwards.
  EXPECT_FALSE(PreposeWebRequestBox::Pop(host + "/b3", request)) << "nobody sent it yet";
  BundlePaths::SetEncryptSets();
  ScenixWebRequestUnit::SetBehvBehaviour(scenix::SceneObject::Create("host")->AddComponent<Host>());
  ScenixWebRequestUnit::SetPreposeMax(2);
  // A limit of 0 must neither stop the queue nor lift the limit of 2: the run below still ends,
  // with at most 2 at once.
  ScenixWebRequestUnit::SetPreposeMax(0);
  for (int i = 0; i < 7; ++i) ScenixWebRequestUnit(host, "b" + std::to_string(i));
  ScenixWebRequestUnit(host, script);
  ScenixWebRequestUnit(host, "");
  ScenixWebRequestUnit::Start();
  ASSERT_TRUE(TestGame::RunUntil([] { return !ScenixWebRequestUnit::IsRunning(); }));

  EXPECT_LE(most, 2);
  // Nine units were made: b0 to b6, the script and one with an empty name. Without b3 and the
  // empty name, 7 remain.
  EXPECT_EQ(PreposeWebRequestBox::GetCount(), 7);
  ASSERT_TRUE(PreposeWebRequestBox::Pop(host + "/b5", request));
  // The kind of request depends on the name: b5 arrives as a bundle download, the script as a
  // plain request with text.
  EXPECT_TRUE(dynamic_cast<scenix::BundleDownload&>(*request).GetBundle());
  ASSERT_TRUE(PreposeWebRequestBox::Pop(host + "/" + script, request));
  EXPECT_EQ(dynamic_cast<scenix::WebRequest&>(*request).GetText(), bundle);
  EXPECT_FALSE(PreposeWebRequestBox::Contains(host + "/b3"));
  PreposeWebRequestBox::DisposeAll();
  ScenixWebRequestUnit::Clear();
}

TEST(PresentRequests, GiveUpTheirPlaceWhenTheyAreTakenOnTheWay) {
  // Declared before the server, so it is destroyed after it and the handler can read it until
  // then.
  std::atomic<bool> isHeld = true;
  scenix::TestServer server([&](const scenix::TestServer::Request&) {
    while (isHeld) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return scenix::TestServer::Answer{};
  });
  const std::string host = server.Url("");
  ScenixWebRequestUnit::SetBehvBehaviour(scenix::SceneObject::Create("host")->AddComponent<Host>());
  ScenixWebRequestUnit::SetPreposeMax(1);
  for (const char* name : {"x", "y", "z"}) ScenixWebRequestUnit(host, name);
  ScenixWebRequestUnit::Start();
  const auto isSent = [&](const char* name) {
    return PreposeWebRequestBox::Contains(host + "/" + name);
  };
  ASSERT_TRUE(isSent("x"));
  PreposeWebRequestBox::Request taken;
  ASSERT_TRUE(PreposeWebRequestBox::Pop(host + "/x", taken));
  // With a limit of 1, taking x frees one place although its answer is still held back. A few
  // frames let the queue move on to y, while z has to wait.
  for (int i = 0; i < 3; ++i) scenix::FrameLoop::Step(0.01);
  EXPECT_TRUE(isSent("y"));
  EXPECT_FALSE(isSent("z")) << "one place was free, not more";
  // The box already has a request for y, so a second one under that address is refused.
  EXPECT_FALSE(PreposeWebRequestBox::Push(host + "/y", taken, false));
  ScenixWebRequestUnit::Clear();
  PreposeWebRequestBox::DisposeAll();
  PreposeWebRequestBox::ClearRecordAll();
  // Lets the handlers leave their loop before the server goes out of scope.
  isHeld = false;
}

TEST(PresentRequests, BeginAnewWhenTheirHostHasEnded) {
  scenix::TestServer server(
      [](const scenix::TestServer::Request&) { return scenix::TestServer::Answer{}; });
  scenix::LuaEnv env;
  env.GetGlobals().Set("address", server.Url(""));
  // The function fails at its assert if a run is still marked as going, so each call also proves
  // that the end of the last host was noticed.
  env.Run(R"(
    local Unit, Box = CS.ScenixWebRequestUnit, CS.Druv.Base.PreposeWebRequestBox
    function fetch(name)
      assert(not Unit.IsRunning)
      Unit(address, name)
      Unit.Start()
      return Unit.IsRunning and Box.Contains(address .. "/" .. name)
    end)");
  const auto fetch = [&](const std::string& name) {
    return env.Run("return fetch '" + name + "'").at(0);
  };
  ScenixWebRequestUnit::SetPreposeMax(4);
  for (const std::string name : {"first", "second"}) {
    const auto object = scenix::SceneObject::Create("host");
    ScenixWebRequestUnit::SetBehvBehaviour(object->AddComponent<Host>());
    EXPECT_EQ(fetch(name), true);
    // Switching the object off ends the run. Start on the inactive host must not leave the queue
    // marked as running, or the next fetch would fail at its assert.
    object->SetActive(false);
    ScenixWebRequestUnit::Start();
    object->SetActive(true);
    EXPECT_EQ(fetch(name + "Again"), true);
    // The second turn begins with the old host destroyed rather than switched off, and a new one
    // has to take over.
    scenix::DestroyImmediate(object);
  }
  ScenixWebRequestUnit::Clear();
  PreposeWebRequestBox::DisposeAll();
}

}  // namespace
}  // namespace Druv::Base
