/*
 * Tests the message bus through its public calls: the codes for misuse, the match of argument
 * types, and what a failure or a change during a broadcast does to the other listeners. Called
 * makes listeners that write their name into calls, which shows who ran and in what order, while
 * log holds the warnings. The bus is static, so the fixture empties it after each test.
 */
#include "core/runtime/message_manager.h"

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"

namespace Druv::Base {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

class MessageBus : public testing::Test {
 protected:
  // The listeners made by Called hold this, so none may stay on the bus once the fixture has gone.
  ~MessageBus() override { MessageManager::Clear(); }

  MessageListener<> Called(std::string name) {
    return [this, name] { calls.push_back(name); };
  }

  std::vector<std::string> calls;
  scenix::LogRecorder log;
};

TEST_F(MessageBus, ReportsMisuseByCodes) {
  const MessageListener<> plain = Called("plain");
  const MessageListener<std::string, std::string> texts = [](std::string, std::string) {};
  EXPECT_EQ(MessageManager::AddListener("", plain), -1);
  EXPECT_EQ(MessageManager::AddListener("key", MessageListener<>()), -1);
  // Still unknown, because the refused calls above made no entry for the key.
  EXPECT_EQ(MessageManager::RemoveListener("key", plain), -11);
  EXPECT_EQ(MessageManager::AddListener("key", plain), 0);
  EXPECT_EQ(MessageManager::AddListener("key", plain), -12);
  EXPECT_EQ(MessageManager::AddListener("key", texts), -11);
  EXPECT_EQ(MessageManager::RemoveListener("key", texts), -12);
  // The name is the same but the closure is new, so it doesn't equal the one subscribed.
  EXPECT_EQ(MessageManager::RemoveListener("key", Called("plain")), -13);
  EXPECT_EQ(MessageManager::RemoveListener("key", plain), 0);
  EXPECT_EQ(MessageManager::RemoveListener("key", plain), -12);
  EXPECT_EQ(MessageManager::AddListener("key", texts), 0);
  MessageManager::Clear();
  EXPECT_EQ(MessageManager::RemoveListener("key", texts), -11);
  EXPECT_TRUE(log.Take().empty());
}

TEST_F(MessageBus, PassesTypedArguments) {
  std::string got;
  MessageManager::AddListener("score", MessageListener<int, std::string>([&](int n, std::string s) {
                                got = s + std::to_string(n);
                              }));
  MessageManager::Broadcast<int, std::string>("score", 7, "red");
  EXPECT_EQ(got, "red7");
  // Deduced as Broadcast<int>, which doesn't match listeners of int and string: one warning, and
  // got stays "red7".
  MessageManager::Broadcast("score", 8);
  MessageManager::Broadcast("nobody");
  EXPECT_EQ(got, "red7");
  EXPECT_THAT(log.Take(),
              ElementsAre(StartsWith("Warning: [MSG]MessageManager.Broadcast(1) : score-")));
}

TEST_F(MessageBus, AFailingListenerEndsOnlyThatBroadcast) {
  bool fails = true;
  MessageManager::AddListener("key", Called("first"));
  MessageManager::AddListener("key", MessageListener<>([&] {
                                if (fails) throw scenix::Error("no target", "at line 7");
                              }));
  MessageManager::AddListener("key", Called("third"));
  MessageManager::Broadcast("key");
  EXPECT_THAT(log.Take(), ElementsAre("Warning: [MSG]MessageManager.Broadcast(0) : key-no target\n"
                                      "at line 7"));
  fails = false;
  MessageManager::Broadcast("key");
  // The failed round gives only "first", the second one "first" and "third".
  EXPECT_THAT(calls, ElementsAre("first", "first", "third"));
}

TEST_F(MessageBus, ChangesDuringABroadcastCountFromTheNext) {
  const MessageListener<> last = Called("last");
  MessageListener<> once;
  // Assigned after its declaration, so that the closure can name the delegate it removes.
  once = [&] {
    calls.push_back("once");
    MessageManager::RemoveListener("key", once);
    MessageManager::RemoveListener("key", last);
    MessageManager::AddListener("key", Called("new"));
  };
  MessageManager::AddListener("key", once);
  MessageManager::AddListener("key", last);
  MessageManager::Broadcast("key");
  // "last" runs although once has just removed it, and "new" has to wait for the next round.
  EXPECT_THAT(calls, ElementsAre("once", "last"));
  MessageManager::Broadcast("key");
  EXPECT_THAT(calls, ElementsAre("once", "last", "new"));
}

}  // namespace
}  // namespace Druv::Base
