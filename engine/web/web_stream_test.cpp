/*
 * Runs WebStream against a local TestServer that can send a large body, cut it off or hold it
 * back. The first test checks that an error status still delivers its whole body; the second goes
 * through the ways in which an answer can fail to arrive.
 */
#include "engine/web/web_stream.h"

#include <thread>

#include <gtest/gtest.h>

#include "engine/base/error.h"
#include "engine/web/test_server.h"

namespace scenix {
namespace {

using std::chrono::milliseconds;
using Answer = TestServer::Answer;

std::string ReadAll(WebStream& stream) {
  std::string text;
  uint8_t buffer[102'400];
  while (const size_t size = stream.Read(buffer)) {
    text.append(reinterpret_cast<const char*>(buffer), size);
  }
  return text;
}

TEST(WebStream, BodyWaitsForASlowReader) {
  const std::string body(3'000'000, 'x');
  TestServer server([&](const auto&) { return Answer{.status = 404, .body = body}; });
  // ReadAll needs at least 30 reads for this body, as its buffer holds 102,400 bytes.
  WebStream stream({.url = server.Url("/"), .http10 = true}, milliseconds(10'000));
  EXPECT_EQ(stream.GetStatus(), 404);
  EXPECT_EQ(stream.GetLength(), 3'000'000);
  EXPECT_EQ(ReadAll(stream), body);
  EXPECT_NE(server.GetRequests()[0].head.find("HTTP/1.0\r\n"), std::string::npos);
}

TEST(WebStream, WhatDoesNotArriveThrows) {
  TestServer server([](const TestServer::Request& request) {
    if (request.target == "/cut") return Answer{.body = "all", .cutAfter = 2};
    return Answer{.body = "all", .holdAfter = 2};
  });
  WebStream cut({.url = server.Url("/cut")}, milliseconds(10'000));
  EXPECT_THROW(ReadAll(cut), Error);
  // The constructor is inside the block because patience may run out there or in a later Read.
  EXPECT_THROW(
      {
        WebStream stalled({.url = server.Url("/stalled")}, milliseconds(50));
        ReadAll(stalled);
      },
      Error);
  EXPECT_THROW(WebStream({.url = "http://127.0.0.1:1/"}, milliseconds(10'000)), Error);

  std::stop_source cancel;
  WebStream cancelled({.url = server.Url("/stalled")}, milliseconds(10'000), cancel.get_token());
  uint8_t buffer[10];
  // Takes the two bytes that come before the server stalls, so the next Read has nothing to return
  // and must wait for the cancellation.
  EXPECT_EQ(cancelled.Read(buffer), 2u);
  const std::jthread canceller([&] { cancel.request_stop(); });
  EXPECT_THROW(cancelled.Read(buffer), Error);
}

}  // namespace
}  // namespace scenix
