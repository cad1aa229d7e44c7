#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"
#include "engine/web/test_server.h"

namespace Druv {

// Frames, a script environment and a log for tests of the network. The client's clock stands still
// unless a test moves it, so no time-out of the game passes because the machine is busy.
//
// Scripts have `note`, a function that writes its arguments into one line of Notes(), and `add`,
// which makes a component.
class NetworkTest : public testing::Test {
 protected:
  using Answer = scenix::TestServer::Answer;
  using Request = scenix::TestServer::Request;

  NetworkTest();
  ~NetworkTest() override;

  void Run(const std::string& script);
  void Set(const char* global, const std::string& text);
  // Steps frames of `seconds` each. False when the condition doesn't come to hold.
  static bool RunUntil(const std::function<bool()>& condition, double seconds = 0);
  // Waits for so many notes and takes all that are there, joined by "; ".
  std::string Notes(size_t count = 1, double seconds = 0);
  std::string Log();  // the lines since the last call, as one text

  scenix::LogRecorder log;
  scenix::LuaEnv lua;
  std::mutex notesMutex;
  std::vector<std::string> notes;
};

// Adds a resolver that stands for all four services. It may name this machine's addresses. Names
// under "localhost" lead to the test servers without it, too.
class HttpDnsTest : public NetworkTest {
 protected:
  HttpDnsTest();
  ~HttpDnsTest() override;

  void Teach(const std::string& host, const std::vector<std::string>& addresses, int ttl = 300);
  void Misbehave(scenix::TestServer::Handler handler);  // answers in its place

  std::mutex mutex;
  std::map<std::string, std::string> answers;
  scenix::TestServer::Handler misbehaviour;
  scenix::TestServer resolver;
};

// Hangs up on the first `count` requests.
scenix::TestServer::Handler FailingAtFirst(int count, scenix::TestServer::Answer then);

}  // namespace Druv
