/*
 * Keeps one list of TCP servers and one of UDP servers, both filled from "ip:port" texts. An Add
 * method builds a complete entry first, sending its texts through ParseAll and ParseIpPort, and
 * appends it last. The getters return copies, so a caller's changes don't reach the lists.
 */
#include "net/connection/server_info.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Script {

void ServerInfo::AddTcpIpPort(const Addresses& ipPortList, const Addresses& realIpPortList,
                              int32_t serverid, const std::string& servername, bool isnew,
                              bool isrepaired, int32_t regionID) {
  // Filled by position, so the order must stay that of the fields in IpPort. The third and fourth
  // braces leave the real lists unset.
  IpPort server = {{}, {}, {}, {}, serverid, servername, isnew, isrepaired, regionID};
  ParseAll(ipPortList, server.ipList, server.portList);
  // Both real lists are set here even if no text yields an address, which tells a TCP entry from a
  // UDP one. A port such as "b:x" throws before the push_back below, so the list keeps its former
  // content.
  ParseAll(realIpPortList, server.realIpList.emplace(), server.realPortList.emplace());
  tcpServerInfo.push_back(std::move(server));
}

void ServerInfo::AddUdpIpPort(const Addresses& ipPortList, int32_t serverid,
                              const std::string& servername, bool isnew, bool isrepaired,
                              int32_t regionID) {
  // The real lists stay unset for UDP, and scripts read them as nil.
  IpPort server = {{}, {}, {}, {}, serverid, servername, isnew, isrepaired, regionID};
  ParseAll(ipPortList, server.ipList, server.portList);
  udpServerInfo.push_back(std::move(server));
}

void ServerInfo::ParseAll(const Addresses& texts, std::vector<std::string>& ips,
                          std::vector<int32_t>& ports) const {
  for (const std::string& text : texts) {
    MaybeText ip;
    int32_t port = 0;
    if (!ParseIpPort(text, ip, port)) continue;
    // Address and port are appended together, which keeps their places equal when a text between
    // them is skipped.
    ips.push_back(*ip);
    ports.push_back(port);
  }
}

bool ServerInfo::ParseIpPort(const std::string& ipPort, MaybeText& ip, int32_t& port) const {
  ip.reset();
  port = 0;
  // An empty text is refused silently, while the other refusals are logged.
  if (ipPort.empty()) return false;
  // Exactly two parts are needed: "a:8001" passes, while "plain" gives one part and "::1:80" gives
  // four.
  if (const auto parts = scenix::Split(ipPort, ':'); parts.size() == 2) {
    // The port is read before the address is checked, so ":x" throws, whereas ":1" is logged and
    // refused.
    const auto number = scenix::ParseInt32(parts[1]);
    if (!number) throw scenix::Error("the port of the server \"" + ipPort + "\" is no number");
    ip = parts[0];
    port = *number;
    if (!ip->empty()) return true;
  }
  scenix::Log::Info("Invalid server address: {0}", ipPort);
  return false;
}

void ServerInfo::Clear() {
  udpServerInfo.clear();
  tcpServerInfo.clear();
}

bool ServerInfo::IsValid() const {
  return !tcpServerInfo.empty() || !udpServerInfo.empty();
}

std::vector<ServerInfo::IpPort> ServerInfo::GetTcpServerInfo() const {
  return tcpServerInfo;
}

std::vector<ServerInfo::IpPort> ServerInfo::GetUdpServerInfo() const {
  return udpServerInfo;
}

namespace {
using IpPort = ServerInfo::IpPort;
const auto kServer = scenix::Register<IpPort>()
                         .Field<&IpPort::ipList>()
                         .Field<&IpPort::portList>()
                         .Field<&IpPort::realIpList>()
                         .Field<&IpPort::realPortList>()
                         .Field<&IpPort::serverid>()
                         .Field<&IpPort::servername>()
                         .Field<&IpPort::isnew>()
                         .Field<&IpPort::isrepaired>()
                         .Field<&IpPort::regionId>();
const auto kServers = scenix::Register<ServerInfo>()
                          .Property<&ServerInfo::Instance>()
                          .Method<&ServerInfo::AddTcpIpPort>()
                          .Method<&ServerInfo::AddUdpIpPort>()
                          .Method<&ServerInfo::ParseIpPort>()
                          .Method<&ServerInfo::Clear>()
                          .Method<&ServerInfo::IsValid>()
                          .Method<&ServerInfo::GetTcpServerInfo>()
                          .Method<&ServerInfo::GetUdpServerInfo>();
}  // namespace

}  // namespace Druv::Script
