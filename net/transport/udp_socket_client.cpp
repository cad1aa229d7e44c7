#include "net/transport/udp_socket_client.h"

#include <algorithm>

#include "engine/base/byte_stream.h"
#include "engine/base/guard.h"
#include "engine/object/register.h"
#include "net/wall_clock.h"

namespace Druv::Base {

using scenix::Bytes;
using scenix::Log;
using enum SOCKET_ERROR;

namespace {

constexpr uint8_t mHandshakePack[] = {0, 0, 0, 0};
constexpr uint8_t mHeartPack[] = {1, 1, 1, 1};
constexpr uint8_t mDisconnectPack[] = {2, 2, 2, 2};
constexpr size_t kControlSize = 4;

// When the game doesn't call Update for so long, the send thread keeps the conversation alive.
constexpr std::chrono::milliseconds kLongestQuiet(2000);

// More than these between two updates are lost, as they may be on their way.
constexpr int32_t kMostArrivals = 1024;

}  // namespace

UDPSocketClient::~UDPSocketClient() {
  EndThreads();
}

uint32_t UDPSocketClient::iclock() {
  return static_cast<uint32_t>(UnixMilliseconds());
}

void UDPSocketClient::CreateConnection(const std::string& serverAddress, int32_t port) {
  EndThreads();
  reset_state();
  mUdpClient.emplace(scenix::LookUpHost(serverAddress).front().WithPort(ToPort(port)));
  m_oSendDataSwap.Create();
  mInConnectStage = true;
  mConnectStartTime = mLastReceiveTime = iclock();
  mLastSendTime = mConnectStartTime - RESEND_CONNECT - 1;  // the first handshake is due
  m_Abort = false;
  m_bRunSend = true;
  receiving_ = WorkerThread([this](std::stop_token stop) {
    const std::stop_callback end(stop, [this] { mUdpClient->StopReceiving(); });
    ThreadReceive();
  });
  m_ThreadSend = WorkerThread([this](std::stop_token stop) {
    const std::stop_callback end(stop, [this] { Abort(); });
    scenix::Guard([&] { ThreadSend(); });
    m_bRunSend = false;
  });
}

void UDPSocketClient::Update() {
  update(iclock());
}

void UDPSocketClient::update(uint32_t current) {
  ++mCurFrame;
  if (mInConnectStage) UpdateHandshake(current);
  if (mConnectSucceed) UpdateConversation(current);
}

void UDPSocketClient::UpdateHandshake(uint32_t current) {
  if (current - mConnectStartTime > CONNECT_TIMEOUT) {
    mInConnectStage = false;
    return Fail(SOCKET_ERROR_CONNECT_FAIL);
  }
  if (current - mLastSendTime > RESEND_CONNECT) {
    mLastSendTime = current;
    PushSend(mHandshakePack);
  }
  process_connect_packet();
  NoteReceipt(current);
}

bool UDPSocketClient::HasDatagram() {
  if (mRecvQueue.Empty()) {
    mRecvQueue.Switch();
    arrivals_ = 0;
  }
  return !mRecvQueue.Empty();
}

void UDPSocketClient::process_connect_packet() {
  if (!HasDatagram()) return;
  const Bytes reply = mRecvQueue.Pop();
  const uint32_t conv =
      reply.size() < kControlSize ? 0 : scenix::ByteParser(reply).Number<uint32_t>();
  if (conv == 0) throw scenix::Error("inlvaid connect back packet");
  init_kcp(conv);
  mInConnectStage = false;
  mConnectSucceed = true;
  if (const auto sink = m_socketSink) sink->OnConnect(m_nSocketID);
}

void UDPSocketClient::init_kcp(uint32_t conv) {
  mKcp.emplace(conv, [this](std::span<const uint8_t> datagram) { PushSend(datagram); });
  mNeedUpdateFlag = true;
}

void UDPSocketClient::UpdateConversation(uint32_t current) {
  process_recv_queue(current);
  if (!mConnectSucceed) return;
  if (mNeedUpdateFlag || static_cast<int32_t>(current - mNextUpdateTime) >= 0) {
    mKcp->Update(current);
    mNextUpdateTime = mKcp->Check(current);
    mNeedUpdateFlag = false;
  }
  if (mCurFrame - mLasRecieveFrame > RECEIVE_FRAME_OUT &&
      current - mLastReceiveTime > RECEIVE_TIMEOUT) {
    Write(mDisconnectPack);  // past the queue, which is about to be emptied
    Log::Warning("send disconnect data....");
    if (m_socketSink) return Fail(SOCKET_ERROR_CLIENT_HANDSHAKE_TIMEOUT);
  }
  if (current - mLastSendTime > RESEND_HEART) {
    mLastSendTime = current;
    PushSend(mHeartPack);
  }
}

void UDPSocketClient::process_recv_queue(uint32_t current) {
  if (!HasDatagram()) return;
  while (mConnectSucceed && !mRecvQueue.Empty()) {
    const Bytes datagram = mRecvQueue.Pop();
    mNeedUpdateFlag = true;
    if (datagram.size() > kControlSize) {
      mKcp->Input(datagram);
      DeliverMessages();
    } else if (std::ranges::equal(datagram, mDisconnectPack)) {
      Log::Warning("recive disconnect data....");
      return Fail(SOCKET_ERROR_SERVER_HANDSHAKE_DISCONNECT);
    }
  }
  NoteReceipt(current);
}

void UDPSocketClient::DeliverMessages() {
  while (mConnectSucceed) {
    const std::optional<size_t> size = mKcp->PeekSize();
    if (!size) return;
    if (*size > recievebuffer.size()) {
      // It would stand in the way of all that follow.
      Log::Error("the server's message of {0} bytes is larger than any that UDP carries", *size);
      Write(mDisconnectPack);
      mConnectSucceed = false;
      return Fail(SOCKET_ERROR_CONNECT_ERROR);
    }
    mKcp->Receive(recievebuffer);
    const auto sink = m_socketSink;
    if (sink && *size > 0)
      sink->OnReceive(m_nSocketID, recievebuffer, 0, static_cast<int32_t>(*size));
  }
}

void UDPSocketClient::NoteReceipt(uint32_t current) {
  mLastReceiveTime = current;
  mLasRecieveFrame = mCurFrame;
}

void UDPSocketClient::Fail(SOCKET_ERROR reason) {
  const auto sink = m_socketSink;
  if (!sink) return;
  Disconnect();
  sink->OnConnectError(m_nSocketID, reason);
}

void UDPSocketClient::Send(NodePtr<NetData>) {
  throw scenix::Error("public void Send(QueueNode<NetData> node) not implemented!");
}

void UDPSocketClient::Send(const Bytes& data, int32_t nSize) {
  if (!mConnectSucceed) return;
  if (!mKcp) return Log::Warning("TCP::Send()-->mKcp==null");
  mKcp->Send(PartOf(data, 0, nSize));
  mNeedUpdateFlag = true;
}

void UDPSocketClient::PushSend(std::span<const uint8_t> datagram) {
  m_oSendDataSwap.Update();
  NodePtr<ByteData> node = m_oSendDataSwap.Aloc(static_cast<int32_t>(datagram.size()));
  CopyInto(node->item->data, 0, datagram);
  node->item->nLen = static_cast<int32_t>(datagram.size());
  std::lock_guard lock(mutex_);
  m_QueueToSend.push_back(std::move(node));
  queued_.notify_one();
}

void UDPSocketClient::ThreadSend() {
  for (;;) {
    std::unique_lock lock(mutex_);
    queued_.wait_for(lock, kLongestQuiet, [&] { return m_Abort || !m_QueueToSend.empty(); });
    if (m_Abort) return;
    if (m_QueueToSend.empty()) {
      lock.unlock();
      if (mConnectSucceed) {
        Write(mHeartPack);
      } else if (mInConnectStage) {
        Write(mHandshakePack);  // at any other time it would be a new player's
      }
      continue;
    }
    NodePtr<ByteData> node = std::move(m_QueueToSend.front());
    m_QueueToSend.pop_front();
    lock.unlock();
    Write(PartOf(node->item->data, 0, node->item->nLen));
    m_oSendDataSwap.Recycle(std::move(node));
  }
}

void UDPSocketClient::Write(std::span<const uint8_t> datagram) {
  if (!mUdpClient->Send(datagram)) Log::Error("Send message error: num==");
}

// The first datagram isn't used: the conversation is the one that the server names in a later
// answer.
void UDPSocketClient::ThreadReceive() {
  if (!mUdpClient->Receive()) return;
  while (auto datagram = mUdpClient->Receive()) OnData(std::move(*datagram));
}

void UDPSocketClient::OnData(Bytes datagram) {
  if (arrivals_ >= kMostArrivals) return;
  ++arrivals_;
  mRecvQueue.Push(std::move(datagram));
}

void UDPSocketClient::Disconnect() {
  Abort();
}

void UDPSocketClient::Abort() noexcept {
  mInConnectStage = false;
  mConnectSucceed = false;
  std::lock_guard lock(mutex_);
  m_Abort = true;
  m_QueueToSend.clear();
  queued_.notify_all();
}

void UDPSocketClient::EndThreads() noexcept {
  Abort();
  m_ThreadSend.End();
  receiving_.End();
  mUdpClient.reset();
}

void UDPSocketClient::Close() {
  EndThreads();
  m_oSendDataSwap.Release();
  reset_state();
  m_socketSink = nullptr;
}

void UDPSocketClient::reset_state() {
  mNeedUpdateFlag = mInConnectStage = mConnectSucceed = false;
  mNextUpdateTime = mConnectStartTime = mLastSendTime = 0;
  mRecvQueue.Clear();
  arrivals_ = 0;
  mKcp.reset();
}

bool UDPSocketClient::CanClose() {
  return !m_bRunSend;
}

std::string UDPSocketClient::dump_bytes(const Bytes& buf, int32_t size) {
  std::string text;
  for (const uint8_t byte : PartOf(buf, 0, size)) text += scenix::ToText(byte) + ' ';
  return text;
}

scenix::SharedRef<NodeQueue<ByteData>> UDPPacker::RecvQueue() const {
  return nullptr;
}

int32_t UDPPacker::Pack(const scenix::Bytes&, int32_t, int32_t, scenix::InOut<scenix::Bytes>,
                        int32_t) const {
  return 0;
}

int32_t UDPPacker::Unpack(const scenix::Bytes&, int32_t, const scenix::SharedRef<IMemPool>&) {
  return 0;
}

namespace {
using U = UDPSocketClient;
const auto kUDPSocketClient = scenix::Register<U, ISocketClient>()
                                  .Constant<&U::CONNECT_TIMEOUT>()
                                  .Constant<&U::RESEND_CONNECT>()
                                  .Constant<&U::RECEIVE_TIMEOUT>()
                                  .Constant<&U::RESEND_HEART>()
                                  .Constant<&U::RECEIVE_FRAME_OUT>()
                                  .Method<scenix::Overload<void(NodePtr<NetData>)>(&U::Send)>()
                                  .Method<scenix::Overload<void(const Bytes&, int32_t)>(&U::Send)>()
                                  .Method<&U::iclock>()
                                  .Method<&U::dump_bytes>();
const auto kPacker = scenix::Register<UDPPacker, IPacker>();
const bool kEvents = scenix::RegisterEnum<cliEvent, cliEvent::Connected, cliEvent::ConnectFailed,
                                          cliEvent::Disconnect, cliEvent::RcvMsg>();
}  // namespace

const bool UDPSocketClient::kSteps = scenix::Extend<UDPSocketClient>()
                                         .Step<&UDPSocketClient::update>()
                                         .Step<&UDPSocketClient::process_connect_packet>()
                                         .Step<&UDPSocketClient::process_recv_queue>()
                                         .Step<&UDPSocketClient::init_kcp>()
                                         .Step<&UDPSocketClient::reset_state>()
                                         .Step<&UDPSocketClient::OnData>()
                                         .Step<&UDPSocketClient::ThreadReceive>("ReceiveCallback");

}  // namespace Druv::Base
