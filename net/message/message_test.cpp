/*
 * Tests the path of a message through buffers, NetData and the TCP packers. The fixture owns a
 * created pool and a helper that feeds raw bytes to a packer and collects the messages that come
 * out. Sizes are chosen around the limits where a buffer class or a cut changes, and the last test
 * feeds damaged input.
 */
#include <random>

#include "net/message/tcp_packer.h"
#include "net/test_network.h"
#include "net/test_peer.h"

namespace Druv::Base {
namespace {

using scenix::Bytes;
using testing::ElementsAre;
using testing::HasSubstr;

class Messages : public NetworkTest {
 protected:
  // A pool throws when it is used before Create.
  Messages() { pool->Create(); }

  // Feeds the wire in pieces of `step` bytes and empties the queue after each one. A frame split
  // between pieces has to be kept by the packer until the next call.
  std::vector<std::string> Unpack(FramePacker& packer, std::string_view wire, size_t step = 17408) {
    std::vector<std::string> messages;
    for (size_t at = 0; at < wire.size(); at += step) {
      const std::string_view piece = wire.substr(at, step);
      packer.Unpack({piece.begin(), piece.end()}, piece.size(), pool);
      while (auto node = packer.RecvQueue()->Pop()) {
        // The buffer may be larger than the message, so nLen sets the length.
        messages.emplace_back(reinterpret_cast<char*>(node->item->data.data()), node->item->nLen);
        pool->Recycle(std::move(node));
      }
    }
    return messages;
  }

  const scenix::SharedRef<IMemPool> pool = std::make_shared<MemPool>();
};

TEST_F(Messages, ABufferIsOfTheFirstGreaterSize) {
  // A power of two goes up to the next one, except 1024, which is made to measure.
  for (const auto& [wanted, size] : {std::pair(-1, 8u),
                                     {0, 8u},
                                     {7, 8u},
                                     {8, 16u},
                                     {128, 256u},
                                     {1023, 1024u},
                                     {1024, 1024u},
                                     {17408, 17408u}}) {
    EXPECT_EQ(pool->Aloc(wanted)->item->data.size(), size) << wanted;
  }
}

TEST_F(Messages, ThirtySpareBuffersOfASizeAreKept) {
  std::vector<NodePtr<ByteData>> nodes;
  // All 31 are held at once, so none can be a reused one.
  for (int i = 0; i < 31; ++i) nodes.push_back(pool->Aloc(1024));
  for (auto& node : nodes) {
    // The first byte marks a buffer as used, and the length of 1 shows later whether Aloc resets
    // it.
    node->item->data[0] = node->item->nLen = 1;
    pool->Recycle(std::move(node));
  }
  int used = 0;
  for (int i = 0; i < 31; ++i) {
    // 600 rounds up to 1024, the size recycled above. The node is dropped after each turn, not
    // recycled, so a spare can't be counted twice.
    const auto node = pool->Aloc(600);
    used += node->item->data[0];
    EXPECT_EQ(node->item->nLen, 0);
  }
  EXPECT_EQ(used, 30);
}

// A script's node is its own wrapper, so identity is compared through `item`. The second Aloc(3)
// gives another buffer, as the returned one still waits; after Update the first comes back.
TEST_F(Messages, SwappedBuffersComeBackOnlyAtTheProducersUpdate) {
  Run(R"(
    local swap = CS.Druv.Base.ThreadDataSwap()
    assert(not pcall(swap.Aloc, swap, 1))
    swap:Create()
    local node = swap:Aloc(3)
    swap:Push(node)
    assert(swap:DataCount() == 1)
    swap:Recycle(swap:Pop())
    assert(swap:Pop() == nil and swap:Aloc(3).item ~= node.item)
    swap:Update()
    assert(swap:Aloc(3).item == node.item)
  )");
}

TEST_F(Messages, ScriptsBuildAndParse) {
  // 400 is 0x190 and is written as 90 01 00 00. The second build is shorter, 11 bytes after 17,
  // and reuses the buffer, so `bytes` has to stop at nLen. In the first parse, offset 2 skips the
  // dots and action 399 is below 400: 16 bytes are 8 of header, 4 of sid and 4 of body. Action 10
  // has only two bytes after its header, too few for a sid, so they stay the body.
  Run(R"(
    local NetData, pool = CS.Druv.Base.NetData, CS.Druv.Base.MemPool()
    pool:Create()
    local message = NetData()
    local function bytes() return message.Data.item.data:sub(1, message.Data.item.nLen) end
    NetData.useNewPackage = true
    message:BuildMessage(1, 2, 0x0102, 400, "abc", 0x0304, 5)
    NetData.useNewPackage = false
    assert(bytes() == "\1\2\2\1\x90\1\0\0\4\3\5\0\0\0abc")
    message:BuildMessage(1, 2, 0x0102, 400, "abc", 0x0304, 5)
    assert(bytes() == "\1\2\2\1\x90\1\0\0abc")

    message:ParseData("..\1\2\7\0\x8F\1\0\0\9\0\0\0body", 16, 2, pool)
    assert(message.m_keyAction == 399 and message.m_sid == 9 and bytes() == "body")
    message:ParseData("\1\2\7\0\10\0\0\0ab", 10, 0, pool)
    assert(message.m_sid == 0 and bytes() == "ab")
    assert(not pcall(message.ParseData, message, "1234567", 7, 0, pool))
    assert(not pcall(message.ParseData, message, "12345678", 80, 0, pool))
  )");
  EXPECT_THAT(Log(), HasSubstr("。将当作普通协议处理。Module=7, ID=10"));
}

// TcpPacker cuts at 16383 and adds a 4-byte end mark when the last frame is full, as with 16383
// and 32766. TcpPackerNew cuts at 16382; a last part of just that size goes out as 16383, so that
// it differs from a frame with more to follow.
TEST_F(Messages, EachPackerCutsByItsRuleAndJoinsAgain) {
  struct Case {
    size_t size;
    std::vector<int> frames, newFrames;
  };
  for (const auto& [size, frames, newFrames] :
       std::vector<Case>{{0, {0}, {0}},
                         {16381, {16381}, {16381}},
                         {16382, {16382}, {16383}},
                         {16383, {16383, 4}, {16382, 1}},
                         {16384, {16383, 1}, {16382, 2}},
                         {32764, {16383, 16381}, {16382, 16383}},
                         {32766, {16383, 16383, 4}, {16382, 16382, 2}}}) {
    const std::string message = Pattern(size);
    const auto check = [&](FramePacker&& packer, const std::vector<int>& expected) {
      std::vector<int> sizes;
      std::string wire;
      packer.Cut(
          {message.begin(), message.end()}, size, [&](const Bytes& data, int offset, int length) {
            Bytes frame(FramePacker::kBufferSize);
            wire.append(frame.begin(), frame.begin() + packer.Pack(data, offset, length, frame, 0));
            sizes.push_back(length);
          });
      EXPECT_EQ(sizes, expected) << size;
      // The steps give single bytes, broken frames and several frames at once. Sending the wire
      // twice shows that a finished message leaves nothing behind in the packer.
      for (const size_t step : {1, 5000, 40000}) {
        EXPECT_TRUE(Unpack(packer, wire + wire, step) == std::vector(2, message)) << size;
      }
    };
    check(TcpPacker(), frames);
    check(TcpPackerNew(), newFrames);
  }
}

TEST_F(Messages, TheEndMarkCountsOnlyAfterAFullFrame) {
  TcpPacker packer;
  // The mark is COMBIN_SEND_PADDING, 0xBADDBADD, in little-endian order.
  const std::string mark = "\xDD\xBA\xDD\xBA", full = Pattern(16383);
  // Alone, the mark is an ordinary message. After a full frame it ends the message and is dropped,
  // while other bytes are joined on. A compressed frame counts as full by its unpacked size.
  EXPECT_THAT(Unpack(packer, Frame(mark)), ElementsAre(mark));
  EXPECT_TRUE(Unpack(packer, Frame(full) + Frame(mark)) == std::vector{full});
  EXPECT_TRUE(Unpack(packer, CompressedFrame(full) + Frame("end")) == std::vector{full + "end"});
}

// Both log lines are errors, yet the message still arrives.
TEST_F(Messages, WhatGrewByCompressionIsReportedAndUsed) {
  TcpPacker packer;
  EXPECT_THAT(Unpack(packer, CompressedFrame("tiny")), ElementsAre("tiny"));
  EXPECT_EQ(Log(), "Error: error: packet decode size> org size:4>8\nError: error: Unpack failure ");
}

TEST_F(Messages, HostileFramesAreRefused) {
  std::string endless;
  const std::string full = CompressedFrame(std::string(16383, 'x'));
  // 5000 full frames without an end would join into a message of about 82 MB.
  for (int i = 0; i < 5000; ++i) endless += full;
  for (const std::string& wire : {CompressedFrame(std::string(17409, 'x')), LittleEndian(0x8000, 2),
                                  LittleEndian(0x8003, 2) + "abc", endless}) {
    // A packer for each wire keeps what one case leaves behind out of the next.
    TcpPacker packer;
    EXPECT_THROW(Unpack(packer, wire), scenix::Error);
  }

  // The fixed seed gives the same damage in every run.
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    std::string wire = CompressedFrame(Pattern(600));
    // The change starts at index 2, so the length field stays whole and the damage is in what
    // follows it.
    wire[2 + random() % (wire.size() - 2)] = static_cast<char>(random());
    // Both outcomes pass: messages within the limit, or an Error. Any other exception fails the
    // test.
    try {
      TcpPackerNew packer;
      for (const std::string& message : Unpack(packer, wire)) EXPECT_LE(message.size(), 17408u);
    } catch (const scenix::Error&) {
    }
  }
}

}  // namespace
}  // namespace Druv::Base
