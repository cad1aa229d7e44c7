#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/runtime/singleton.h"
#include "net/texts.h"

namespace Druv::Script {

// The game servers that the client may connect to. The updater fills the lists, the scripts choose
// from them. Main thread.
class ServerInfo : public Base::Singleton<ServerInfo> {
 public:
  // One server. A port belongs to the address at the same place.
  struct IpPort {
    std::vector<std::string> ipList;
    std::vector<int32_t> portList;
    std::optional<std::vector<std::string>> realIpList;  // these two only over TCP
    std::optional<std::vector<int32_t>> realPortList;
    int32_t serverid = 0;
    std::string servername;
    bool isnew = false;
    bool isrepaired = false;
    int32_t regionId = 0;
  };
  using Addresses = std::vector<std::string>;  // "192.0.2.1:8001"

  // Texts that are no address are left out, even if none remains. Throws Error for a port that is
  // no number; nothing is added then.
  void AddTcpIpPort(const Addresses& ipPortList, const Addresses& realIpPortList, int32_t serverid,
                    const std::string& servername, bool isnew, bool isrepaired, int32_t regionID);
  void AddUdpIpPort(const Addresses& ipPortList, int32_t serverid, const std::string& servername,
                    bool isnew, bool isrepaired, int32_t regionID);
  bool ParseIpPort(const std::string& ipPort, MaybeText& ip, int32_t& port) const;

  void Clear();
  bool IsValid() const;  // there is a server
  std::vector<IpPort> GetTcpServerInfo() const;
  std::vector<IpPort> GetUdpServerInfo() const;

 private:
  void ParseAll(const Addresses& texts, std::vector<std::string>& ips,
                std::vector<int32_t>& ports) const;

  std::vector<IpPort> tcpServerInfo;
  std::vector<IpPort> udpServerInfo;
};

}  // namespace Druv::Script
