#include <algorithm>
#include <atomic>
#include <chrono>
#include <memory>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "assets/bundles/test_game.h"
#include "assets/download/prepose_web_request_box.h"
#include "assets/download/scenix_web_request_unit.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/test_server.h"

namespace Druv::Base {

using global::ScenixWebRequestUnit;
namespace {

class Host : public scenix::Component {};
const auto kHost = scenix::Register<Host, scenix::Component>("Host");

TEST(PresentRequests, AreSentAFewAtATimeAndNeverForWhatWasTaken) {
  std::atomic<int> running = 0;
  std::atomic<int> most = 0;
  scenix::TestServer server([&](const scenix::TestServer::Request& request) {
    most = std::max<int>(most, ++running);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    --running;
    return scenix::TestServer::Answer{.body = request.target};
  });
  const std::string host = server.Url("");
  PreposeWebRequestBox::Request request;
  EXPECT_FALSE(PreposeWebRequestBox::Pop(host + "/b3", request)) << "nobody sent it yet";
  ScenixWebRequestUnit::SetBehvBehaviour(scenix::SceneObject::Create("host")->AddComponent<Host>());
  ScenixWebRequestUnit::SetPreposeMax(2);
  ScenixWebRequestUnit::SetPreposeMax(0);
  for (int i = 0; i < 8; ++i) ScenixWebRequestUnit(host, "b" + std::to_string(i));
  ScenixWebRequestUnit(host, "");
  ScenixWebRequestUnit::Start();
  ASSERT_TRUE(TestGame::RunUntil([] { return !ScenixWebRequestUnit::IsRunning(); }));

  EXPECT_EQ(most, 2);
  EXPECT_EQ(PreposeWebRequestBox::GetCount(), 7);
  ASSERT_TRUE(PreposeWebRequestBox::Pop(host + "/b5", request));
  EXPECT_EQ(request->GetText(), "/b5");
  EXPECT_FALSE(PreposeWebRequestBox::Contains(host + "/b3"));
  PreposeWebRequestBox::DisposeAll();
  ScenixWebRequestUnit::Clear();
}

}  // namespace
}  // namespace Druv::Base
