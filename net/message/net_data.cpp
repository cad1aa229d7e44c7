/*
 * Turns messages into bytes and back. BuildMessage writes header and body into Data, while
 * ParseData puts the header into the fields and leaves only the body in Data; GetBytes returns
 * what is in use after either. Both try to reuse the buffer in Data, so nLen and not the buffer's
 * size tells where the content ends. useNewPackage changes the header of built messages only, not
 * how received ones are parsed.
 */
#include "net/message/net_data.h"

#include "engine/base/byte_stream.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

constexpr int32_t kPlainHeadSize = 8;
// The 8 plain bytes, 2 of wSpType and 4 of dwparam.
constexpr int32_t kExtendedHeadSize = 14;

// The buffer of the last body does for the next one, unless it is large or a script holds it.
bool CanTakeBody(const NodePtr<ByteData>& buffer, int32_t size) {
  // A count above one means that another node, such as a script's, shares the buffer, and a new
  // body would overwrite what it reads.
  if (!buffer || buffer->item.use_count() > 1) return false;
  const int64_t capacity = std::ssize(buffer->item->data);
  // A buffer above 16384 bytes is given up even if the body fits, so one large message doesn't
  // hold its memory for good.
  return size <= capacity && capacity <= NetData::MAX_NET_PACKAGE_SIZE;
}

}  // namespace

int32_t NetData::MESSAGE_HEAD_LEN() {
  return useNewPackage ? kExtendedHeadSize : kPlainHeadSize;
}

void NetData::BuildMessage(uint8_t srcEndPoint, uint8_t dstEndPoint, uint16_t keyModule,
                           uint32_t keyAction, std::string_view messageBuffer, uint16_t wSpType,
                           uint32_t dwparam) {
  m_srcEndPoint = srcEndPoint;
  m_dstEndPoint = dstEndPoint;
  m_keyModule = keyModule;
  m_keyAction = keyAction;
  // A built message has no sid; this clears the one from an earlier parse.
  m_sid = 0;

  if (!Data) Data = MakeNode<ByteData>();
  // These are references into the item, so the changes below land in Data.
  auto& [bytes, length] = *Data->item;
  // Read once, because another thread may switch useNewPackage: the length and the fields written
  // below have to agree on one header.
  const int32_t headSize = MESSAGE_HEAD_LEN();
  length = headSize + static_cast<int32_t>(messageBuffer.size());
  // The buffer only grows. A new one replaces it without copying the old bytes, all of which are
  // overwritten anyway.
  if (std::ssize(bytes) < length) bytes = scenix::Bytes(length);

  // Each Push moves `place` on, so the order of the calls is the order on the wire, and the body
  // starts at 8 or 14.
  int32_t place = 0;
  Push(srcEndPoint, sizeof srcEndPoint, place, bytes);
  Push(dstEndPoint, sizeof dstEndPoint, place, bytes);
  Push(keyModule, sizeof keyModule, place, bytes);
  Push(keyAction, sizeof keyAction, place, bytes);
  if (headSize == kExtendedHeadSize) {
    Push(wSpType, sizeof wSpType, place, bytes);
    Push(dwparam, sizeof dwparam, place, bytes);
  }
  CopyInto(bytes, place,
           {reinterpret_cast<const uint8_t*>(messageBuffer.data()), messageBuffer.size()});
}

// Writes the lowest byte first: 0x0102 with a count of 2 becomes 02 01. A count above 4 adds
// zeros, as nothing is left of `v` by then.
const scenix::Bytes& NetData::Push(uint32_t v, int32_t count, scenix::InOut<int32_t> destIndex,
                                   scenix::InOut<scenix::Bytes> dest) {
  // Called only for its check: it throws before a byte is written or the index moves.
  PartOf(dest.value, destIndex.value, count);
  for (int32_t i = 0; i < count; ++i, v >>= 8) {
    dest.value[destIndex.value++] = static_cast<uint8_t>(v);
  }
  return dest.value;
}

// `len` covers header and body, counted from `offset`. Both length checks come before the first
// field is set, so a message refused by them leaves the object as it was.
void NetData::ParseData(const scenix::Bytes& data, int32_t len, int32_t offset,
                        const scenix::SharedRef<IMemPool>& pool) {
  if (len < kPlainHeadSize) {
    throw scenix::Error(scenix::Format("a message of {0} bytes is shorter than its header", len));
  }
  scenix::ByteParser parser(PartOf(data, offset, len));
  m_srcEndPoint = parser.Number<uint8_t>();
  m_dstEndPoint = parser.Number<uint8_t>();
  m_keyModule = parser.Number<uint16_t>();
  m_keyAction = parser.Number<uint32_t>();
  // The object is reused, so a message without a sid must not show the last one's.
  m_sid = 0;

  int32_t bodySize = len - kPlainHeadSize;
  // With 16 bytes and action 399, the 8 after the header split into 4 of sid and 4 of body. With
  // action 400 all 8 are body.
  if (m_keyAction < MAX_ACTION_MODULE_MSG && bodySize >= ACTIONMSG_UID_LEN) {
    m_sid = parser.Number<uint32_t>();
    bodySize -= ACTIONMSG_UID_LEN;
  } else if (m_keyAction < MAX_ACTION_MODULE_MSG) {
    // The parser hasn't moved past the header here, so the few bytes left become the body.
    WarnOfAction("the message ends before its sid", m_keyModule, m_keyAction);
  }
  // The old node isn't handed back to the pool. If a script shares its item, that item lives on
  // with the script.
  if (!CanTakeBody(Data, bodySize)) Data = pool->Aloc(bodySize);
  // The body is copied, so Data doesn't depend on `data` after the call.
  CopyInto(Data->item->data, 0, parser.Raw(bodySize));
  Data->item->nLen = bodySize;
}

void NetData::WarnOfAction(const std::string& failure, uint16_t keyModule, uint32_t keyAction) {
  // The text says that parsing the action failed and that the message is handled as an ordinary
  // one.
  scenix::Log::Warning("协议进行Action类型解析失败: {0}。将当作普通协议处理。Module={1}, ID={2}",
                       failure, keyModule, keyAction);
}

void NetData::Release(const scenix::SharedRef<IMemPool>&) {}

std::span<const uint8_t> NetData::GetBytes() const {
  // Scripts can set nLen, so it is checked against the buffer: a length beyond the end throws
  // instead of reading past it.
  return Data ? PartOf(Data->item->data, 0, Data->item->nLen) : std::span<const uint8_t>();
}

void NetData::SetClassID(uint32_t id) noexcept {
  m_nClassID = id;
}

uint32_t NetData::GetClassID() const noexcept {
  return m_nClassID;
}

namespace {
using Received = SocketMessageReceived;
// useNewPackage is atomic, so scripts reach it through two functions that load and store a plain
// bool.
const auto kMessage = scenix::Register<NetData>()
                          .Constant<&NetData::MAX_ACTION_MODULE_MSG>()
                          .Constant<&NetData::ACTIONMSG_UID_LEN>()
                          .Constant<&NetData::MESSAGE_LENFIELD_LEN>()
                          .Constant<&NetData::MAX_NET_PACKAGE_SIZE>()
                          .Constant<&NetData::FLAG_COMBIN>()
                          .Constant<&NetData::COMBIN_SEND_PADDING>()
                          .Constant<&NetData::COMBIN_SEND_PADDING_LEN>()
                          .Property<+[] { return NetData::useNewPackage.load(); },
                                    +[](bool on) { NetData::useNewPackage = on; }>("useNewPackage")
                          .Property<&NetData::MESSAGE_HEAD_LEN>()
                          .Field<&NetData::m_srcEndPoint>()
                          .Field<&NetData::m_dstEndPoint>()
                          .Field<&NetData::m_keyModule>()
                          .Field<&NetData::m_keyAction>()
                          .Field<&NetData::m_sid>()
                          .Field<&NetData::Data>()
                          .Method<&NetData::BuildMessage>(0, 0)
                          .Method<&NetData::ParseData>()
                          .Method<&NetData::Release>()
                          .Method<&NetData::Push>()
                          .Method<&NetData::SetClassID>()
                          .Method<&NetData::GetClassID>();
const auto kNetDataNode = scenix::Register<Node<NetData>>("Druv.Base.NetDataNode")
                              .Constructor<scenix::SharedRef<NetData>>()
                              .Field<&Node<NetData>::item>("item");
const auto kReceived = scenix::Register<Received>()
                           .Constructor<uint16_t, scenix::Bytes, uint16_t>()
                           .Field<&Received::PacketID>()
                           .Field<&Received::Message>()
                           .Field<&Received::Length>();
}  // namespace

}  // namespace Druv::Base
