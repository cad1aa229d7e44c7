/*
 * Tests Kcp without a socket or a real clock: the tests pass in the time and catch the datagrams
 * in callbacks. One compares exact bytes, one runs two sides against each other over a simulated
 * bad network, and one feeds in damaged input.
 */
#include "engine/web/kcp.h"

#include <map>
#include <random>

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(Kcp, SpeaksTheWireFormat) {
  std::vector<Bytes> sent;
  Kcp side(0x01020304, [&](auto datagram) { sent.emplace_back(datagram.begin(), datagram.end()); });
  EXPECT_TRUE(side.Input(
      Bytes{4, 3, 2, 1, 81, 0, 128, 0, 9, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 'a'}));
  side.Send(Bytes{'b'});
  side.Update(5);
  // The receipt repeats the time 9 of the segment it answers and the message carries the time 5 of
  // the flush. Both announce a window of 127, as 'a' is still unread, and both travel in one
  // datagram.
  const Bytes receiptAndMessage = {
      4, 3, 2, 1, 82, 0, 127, 0, 9, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0,  //
      4, 3, 2, 1, 81, 0, 127, 0, 5, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 'b'};
  EXPECT_EQ(sent, std::vector<Bytes>(1, receiptAndMessage));
  EXPECT_EQ(side.PeekSize(), 1u);
  EXPECT_EQ(side.Check(6), 15u);
}

// The clock wraps on the way, and the receiver pauses for long enough to close its window.
TEST(Kcp, DeliversInOrderThroughLossRepeatsAndOvertaking) {
  std::mt19937 random(7);
  uint64_t now = UINT32_MAX - 3000;
  const uint64_t begun = now;
  std::multimap<uint64_t, std::pair<Kcp*, Bytes>> underWay;
  Kcp* sides[2];
  const auto roadTo = [&](int side) {
    return [&, side](std::span<const uint8_t> datagram) {
      // About a third of the datagrams vanish and a third arrive twice, each copy up to 79 ms
      // late, so they overtake each other.
      for (int copies = random() % 3; copies > 0; --copies) {
        underWay.insert({now + random() % 80, {sides[side], {datagram.begin(), datagram.end()}}});
      }
    };
  };
  Kcp sender(1, roadTo(1)), receiver(1, roadTo(0));
  // The roads look the sides up only when a datagram leaves, so filling the array after
  // construction is early enough.
  sides[0] = &sender, sides[1] = &receiver;

  std::vector<Bytes> sent, received;
  for (int i = 0; i < 300; ++i) sender.Send(sent.emplace_back(random() % 5000, i));
  // The limit of 600 simulated seconds ends the loop even if messages don't get through.
  for (; received.size() < sent.size() && now < begun + 600'000; now += 5) {
    for (; !underWay.empty() && underWay.begin()->first <= now; underWay.erase(underWay.begin())) {
      EXPECT_TRUE(underWay.begin()->second.first->Input(underWay.begin()->second.second));
    }
    for (Kcp* side : sides) side->Update(static_cast<uint32_t>(now));
    while (now > begun + 20'000 && receiver.PeekSize()) {
      receiver.Receive(received.emplace_back(*receiver.PeekSize()));
    }
  }
  EXPECT_TRUE(received == sent);
}

TEST(Kcp, RefusesWhatIsNotItsOwn) {
  Kcp side(1, [](auto) {});
  const Bytes good = {1, 0, 0, 0, 81, 0, 128, 0, 0, 0, 0, 0,  0,
                      0, 0, 0, 0, 0,  0, 0,   1, 0, 0, 0, 'a'};
  // 0xFF at 20 claims 255 bytes where one follows; at 23 it sets the highest byte of the size.
  for (const size_t place : {0, 4, 20, 23}) {  // conversation, command, size
    Bytes bad = good;
    bad[place] = 0xFF;
    EXPECT_FALSE(side.Input(bad));
  }
  EXPECT_FALSE(side.Input(std::span(good).first(23)));
  EXPECT_EQ(side.PeekSize(), std::nullopt);
  // 200,000 bytes would need 146 segments, more than the 127 that Send accepts.
  EXPECT_THROW(side.Send(Bytes(200'000)), Error);
}

}  // namespace
}  // namespace scenix
