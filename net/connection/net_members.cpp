// What scripts see of the connection bridge.

#include "engine/object/register.h"
#include "net/connection/net.h"

namespace Druv::Script {

// Registers the bridge, its queue state and its enums for the scripts, all in the constructor, so
// creating one object is enough to do it. The enumerators are brought in by name because the
// registration takes them as template arguments.
struct NetMembers {
  using enum Net::CONNECT_TYPE;
  using enum Net::ENUM_UNPACK_STRATEGY;
  using enum Net::ConnectErrorCode;

  NetMembers() {
    scenix::RegisterEnum<Net::CONNECT_TYPE, Connect_Type_UDP, Connect_Type_TCP, Connect_Type_Max,
                         Connect_Type_Web>();
    scenix::RegisterEnum<Net::ENUM_UNPACK_STRATEGY, BADDBADD, INVALID_LENGTH>();
    scenix::RegisterEnum<Net::ConnectErrorCode, Unknow, Success, Error, Lost>();
    // A script reaches this type through m_oRecieveQueue and finds just Size() on it.
    scenix::Register<Net::QueueState>().NoHotfix().Method<&Net::QueueState::Size>();
    // Names given as text are the ones scripts use in place of the C++ name: GetRetiredClients is
    // read as m_SocketList, for instance. m_LuaConnectCallback is registered twice, so
    // m_ConnectAction is a second name for the same field. The two entries added with Step can be
    // replaced by a hotfix, yet reading executePacket from the object gives a script nothing.
    scenix::Register<Net, scenix::Component>()
        .Constant<&Net::MAX_ACTION_MODULE_MSG>()
        .Constant<&Net::MAX_CACHE_SIZE>()
        .Constant<&Net::MESSAGE_HEAD_LEN>()
        .Constant<&Net::CONNECT_INDEX_NONE>()
        .Field<&Net::TCP_UNPACK_TYPE>()
        .Field<&Net::STATIC_MAX_LOOP>()
        .Field<&Net::recvMessageCount>()
        .Field<&Net::m_IP>()
        .Field<&Net::m_Port>()
        .Field<&Net::m_LuaConnectCallback>()
        .Field<&Net::m_LuaConnectCallback>("m_ConnectAction")
        .Field<&Net::m_MessageFunc>()
        .Field<&Net::m_oRecieveMemPool>()
        .Property<&Net::GetSendRecycle>("m_oSendRecycle")
        .Property<&Net::GetReceiveRecycle>("m_oRecieveRecycle")
        .Property<&Net::GetReceiveQueue>("m_oRecieveQueue")
        .Property<&Net::GetClient>("m_CurrentSocketClient")
        .Property<&Net::GetRetiredClients>("m_SocketList")
        .Property<&Net::IsConnected>("isConnected")
        .Property<&Net::GetSocketId>("m_nCurSocketID")
        .Property<&Net::GetResult>("m_ConnErrorCode")
        .Property<&Net::GetReason>("m_eReason")
        .Method<&Net::Connect>()
        .Method<&Net::ReConnect>()
        .Method<&Net::Disconnect>()
        .Method<&Net::SendMessage>(0, 0)
        .Method<&Net::RegistMessageFunction>()
        .Method<&Net::CheckConnectError>()
        .Method<&Net::ProccessMessage>()
        .Method<&Net::OnReceive>()
        .Method<&Net::OnConnect>()
        .Method<&Net::OnClose>()
        .Method<&Net::OnConnectError>()
        .Method<&Net::OnReconnect>()
        .Method<&Net::OnFinishSendData>()
        .Method<&Net::Update>()
        .Step<&Net::executePacket>()
        .Step<&Net::HandleMessage>();
  }
};

namespace {
// Constructed during static initialization, which is when the registration runs.
const NetMembers kMembers;
}

}  // namespace Druv::Script
