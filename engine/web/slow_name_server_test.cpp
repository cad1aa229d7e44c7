/*
 * Checks that a request whose host lookup hangs doesn't keep another request from finishing. The
 * replaced getaddrinfo and the test meet through two semaphores: one tells that the lookup has
 * begun, the other lets it end.
 */
#include <chrono>
#include <semaphore>
#include <string_view>
#include <thread>

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include "engine/web/test_server.h"
#include "engine/web/web_request.h"

namespace {

constexpr std::string_view kSlowHost = "slow.test";
std::binary_semaphore asked{0};
std::binary_semaphore answers{0};

}  // namespace

// In place of the system's, for the whole test program: the slow host's name server says nothing.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** result) {
  // RTLD_NEXT finds the definition that this one hides, so lookups of other hosts still work.
  static const auto system =
      reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (name == nullptr || name != kSlowHost) return system(name, service, hints, result);
  asked.release();
  static_cast<void>(answers.try_acquire_for(std::chrono::seconds(10)));
  return EAI_AGAIN;
}

namespace scenix {
namespace {

TEST(WebRequest, ASlowNameServerHoldsUpNobodyElse) {
  TestServer server([](const TestServer::Request&) { return TestServer::Answer{.body = "quick"}; });
  const auto slow = WebRequest::Send({.url = "http://slow.test/"});
  asked.acquire();
  slow->Abort();
  const auto other = WebRequest::Send({.url = server.Url("/")});
  // This gives up after 500 times 10 ms, about 5 seconds, while the lookup can stay blocked for
  // 10, so the second request has to finish beside it.
  for (int i = 0; i < 500 && !other->IsDone(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  EXPECT_EQ(other->GetText(), "quick");
  answers.release();
}

}  // namespace
}  // namespace scenix
