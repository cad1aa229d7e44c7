/*
 * Turns messages into frames with a length header for sending, and rebuilds messages from a
 * received byte stream. Cut splits a message into payloads and Pack writes one payload behind its
 * header; neither changes the packer. Unpack gathers bytes until a frame is whole, then TakeFrame
 * decodes it if needed, joins it to the message so far and queues the message after its last
 * piece. Each subclass pairs SendFullEnd with EndMarkSize, so what one adds the other must remove.
 */
#include "net/message/tcp_packer.h"

#include <algorithm>
#include <cstring>

#include <lzo/lzo1x.h>

#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Bytes;

namespace {

constexpr int32_t kHeaderSize = NetData::MESSAGE_LENFIELD_LEN;
constexpr uint16_t kCompressed = 0x8000;
constexpr int32_t kPiece = NetData::MAX_NET_PACKAGE_SIZE - 1;
// One less than kPiece, so that a full last piece with its extra byte is as long as a kPiece
// payload: 16382 + 1 = 16383.
constexpr int32_t kNewPiece = NetData::MAX_NET_PACKAGE_SIZE - 2;
constexpr auto kEndMark = std::bit_cast<std::array<uint8_t, NetData::COMBIN_SEND_PADDING_LEN>>(
    NetData::COMBIN_SEND_PADDING);

// Appends to a buffer, which grows by doubling.
void Resize(NodePtr<ByteData>& node, std::span<const uint8_t> more, IMemPool& pool) {
  const int32_t used = node ? node->item->nLen : 0;
  if (used + std::ssize(more) > FramePacker::kLargestMessage) {
    throw scenix::Error("the server's message is larger than any that the client takes");
  }
  // With 100 bytes used and 50 more, a buffer of 120 is replaced by one requested with 300. The
  // limit above also keeps the doubling within int32_t. `more` must not point into this node,
  // whose old buffer is recycled before `more` is copied.
  const int32_t needed = used + static_cast<int32_t>(more.size());
  if (!node || std::ssize(node->item->data) < needed) {
    NodePtr<ByteData> larger = pool.Aloc(needed * 2);
    if (node) CopyInto(larger->item->data, 0, PartOf(node->item->data, 0, used));
    pool.Recycle(std::exchange(node, std::move(larger)));
  }
  CopyInto(node->item->data, used, more);
  node->item->nLen = needed;
}

}  // namespace

FramePacker::FramePacker(int32_t pieceSize)
    : pieceSize_(pieceSize), received_(std::make_shared<NodeQueue<ByteData>>()) {
  received_->Create();
}

scenix::SharedRef<NodeQueue<ByteData>> FramePacker::RecvQueue() const {
  return received_;
}

void FramePacker::Cut(const Bytes& data, int32_t size, const Payloads& send) const {
  int32_t offset = 0;
  // The comparison is strict, so a last piece that is exactly full is left for SendFullEnd. With
  // pieces of 16383, a message of 40000 bytes goes out as 16383, 16383 and 7234; an empty one
  // still gives one empty payload.
  for (; size - offset > pieceSize_; offset += pieceSize_) send(data, offset, pieceSize_);
  if (size - offset == pieceSize_) return SendFullEnd(data, offset, send);
  send(data, offset, size - offset);
}

int32_t FramePacker::Pack(const Bytes& inData, int32_t inOffset, int32_t inLen,
                          scenix::InOut<Bytes> outData, int32_t outOffset) const {
  const auto payload = PartOf(inData, inOffset, inLen);
  Bytes& frame = outData.value;
  if (frame.size() < payload.size() + NetData::MESSAGE_HEAD_LEN()) return 0;
  PartOf(frame, outOffset, inLen + kHeaderSize);
  NetData::Push(inLen, kHeaderSize, outOffset, frame);
  CopyInto(frame, outOffset, payload);
  return inLen + kHeaderSize;
}

int32_t FramePacker::Unpack(const Bytes& inData, int32_t inLen,
                            const scenix::SharedRef<IMemPool>& pool) {
  IMemPool& buffers = *pool;
  if (!m_decodeBuff) m_decodeBuff = buffers.Aloc(kBufferSize);
  Resize(m_recvBuff, PartOf(inData, 0, inLen), buffers);

  ByteData& held = *m_recvBuff->item;
  std::span<const uint8_t> rest(held.data.data(), held.nLen);
  while (rest.size() >= kHeaderSize) {
    // The low byte comes first: 05 80 reads as 0x8005, a compressed payload of 5 bytes.
    const uint16_t header = rest[0] | rest[1] << 8;
    const size_t size = header & ~kCompressed;
    if (rest.size() < kHeaderSize + size) break;
    TakeFrame(rest.subspan(kHeaderSize, size), (header & kCompressed) != 0, buffers);
    rest = rest.subspan(kHeaderSize + size);
  }
  // An incomplete frame moves to the front to wait for the next call. The two ranges can overlap,
  // hence memmove.
  std::memmove(held.data.data(), rest.data(), rest.size());
  held.nLen = static_cast<int32_t>(rest.size());
  return received_->Size();
}

void FramePacker::TakeFrame(std::span<const uint8_t> payload, bool isCompressed, IMemPool& pool) {
  std::span<const uint8_t> piece = payload;
  if (isCompressed) {
    if (!UnpackLZO(payload)) scenix::Log::Error("error: Unpack failure ");
    piece = std::span(m_decodeBuff->item->data).first(m_decodeBuff->item->nLen);
  }
  Resize(m_packageBuff, piece, pool);
  // The decoded size decides, not the size on the wire: a full piece means that more follows, so
  // the message stays in m_packageBuff. Any other size, even zero, ends it.
  if (std::ssize(piece) == pieceSize_) return;
  int32_t& size = m_packageBuff->item->nLen;
  size -= EndMarkSize(size, piece, payload);
  received_->Push(std::move(m_packageBuff));
}

// False when compressing has made it larger, which no server should send; it is decoded all the
// same.
bool FramePacker::UnpackLZO(std::span<const uint8_t> payload) {
  ByteData& decoded = *m_decodeBuff->item;
  // Holds the buffer's capacity going in and the number of decoded bytes coming out; the safe
  // variant fails rather than write beyond that capacity.
  lzo_uint size = decoded.data.size();
  const int result =
      lzo1x_decompress_safe(payload.data(), payload.size(), decoded.data.data(), &size, nullptr);
  if (result != LZO_E_OK) {
    throw scenix::Error(scenix::Format("can't decompress a frame of {0} bytes: LZO error {1}",
                                       payload.size(), result));
  }
  decoded.nLen = static_cast<int32_t>(size);
  if (size >= payload.size()) return true;
  scenix::Log::Error("error: packet decode size> org size:{0}>{1}", size, payload.size());
  return false;
}

void FramePacker::Release(const scenix::SharedRef<IMemPool>& pool) {
  for (NodePtr<ByteData>* buffer : {&m_recvBuff, &m_packageBuff, &m_decodeBuff}) {
    pool->Recycle(std::move(*buffer));
  }
  received_->Release();
}

TcpPacker::TcpPacker() : FramePacker(kPiece) {}

void TcpPacker::SendFullEnd(const Bytes& data, int32_t offset, const Payloads& send) const {
  send(data, offset, kPiece);
  send({kEndMark.begin(), kEndMark.end()}, 0, kEndMark.size());
}

int32_t TcpPacker::EndMarkSize(int32_t messageSize, std::span<const uint8_t> lastPiece,
                               std::span<const uint8_t> asSent) const {
  // The message must already hold a full piece, so a short message made of the mark's bytes alone
  // keeps them. The bytes are compared as they arrived, before any decoding.
  const bool isMark = messageSize >= kPiece && lastPiece.size() == kEndMark.size() &&
                      std::ranges::equal(asSent, kEndMark);
  return isMark ? kEndMark.size() : 0;
}

TcpPackerNew::TcpPackerNew() : FramePacker(kNewPiece) {}

void TcpPackerNew::SendFullEnd(const Bytes& data, int32_t offset, const Payloads& send) const {
  Bytes longer(kNewPiece + 1);
  CopyInto(longer, 0, PartOf(data, offset, kNewPiece));
  send(longer, 0, kNewPiece + 1);
}

int32_t TcpPackerNew::EndMarkSize(int32_t, std::span<const uint8_t> lastPiece,
                                  std::span<const uint8_t>) const {
  // Cut never makes an ordinary piece this long, so the length alone identifies the extra byte: a
  // frame of 16383 yields a message piece of 16382.
  return lastPiece.size() == kNewPiece + 1 ? 1 : 0;
}

void FramePacker::SetClassID(uint32_t id) noexcept {
  m_nClassID = id;
}

uint32_t FramePacker::GetClassID() const noexcept {
  return m_nClassID;
}

namespace {
const auto kAnyPacker = scenix::Register<IPacker>()
                            .Property<&IPacker::RecvQueue>()
                            .Method<&IPacker::Pack>()
                            .Method<&IPacker::Unpack>();
const auto kFrames = scenix::Register<FramePacker, IPacker>()
                         .Method<&FramePacker::Release>()
                         .Method<&FramePacker::SetClassID>()
                         .Method<&FramePacker::GetClassID>();
const auto kPacker = scenix::Register<TcpPacker, FramePacker>();
const auto kNewPacker = scenix::Register<TcpPackerNew, FramePacker>();
}  // namespace

}  // namespace Druv::Base
