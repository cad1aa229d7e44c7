#include "net/transport/ip.h"

#include <cctype>

#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/web/host_lookup.h"

namespace Druv::Base {

namespace {

bool IsWordCharacter(unsigned char c) {
  return c >= 0x80 || c == '_' || std::isalnum(c);
}

bool IsShortNumber(const std::string& word) {
  return !word.empty() && word.size() <= 3 && word.find_first_not_of("0123456789") == word.npos;
}

bool SupportsIPv6() {
  const int trial = socket(AF_INET6, SOCK_STREAM | SOCK_CLOEXEC, 0);
  return trial >= 0 && close(trial) == 0;
}

}  // namespace

bool IP::IsIPAdress(const std::string& str) {
  int numbers = 0;  // in a row, each a word of its own
  for (size_t begin = 0, end = 0; begin < str.size() && numbers < 4; begin = end + 1) {
    for (end = begin; end < str.size() && IsWordCharacter(str[end]);) ++end;
    const std::string word = str.substr(begin, end - begin);
    if (begin > 0 && str[begin - 1] != '.') numbers = 0;
    numbers = IsShortNumber(word) ? numbers + 1 : 0;
  }
  return numbers == 4;
}

MaybeText IP::GetIPV6Adress(const std::string& hostName) {
  if (hostName.empty() || !SupportsIPv6()) return std::nullopt;
  try {
    const scenix::SocketAddress last = scenix::LookUpHost(hostName).back();
    const std::string address = last.IsIPv6() ? last.GetHost() : hostName;
    scenix::Log::Info("---connectIP--- " + address);
    return address;
  } catch (const scenix::HostNotFound& error) {
    scenix::Log::Error("GetIPAddress error: {0}", error.what());
    return hostName;
  }
}

std::string IP::GetIpV6(const std::string& hostOrHostName) {
  return hostOrHostName;
}

std::string IP::Url2IPv6(const std::string& url) {
  return url;
}

namespace {
const auto kIp = scenix::Register<IP>()
                     .Method<&IP::IsIPAdress>()
                     .Method<&IP::GetIPV6Adress>()
                     .Method<&IP::GetIpV6>()
                     .Method<&IP::Url2IPv6>();
}

}  // namespace Druv::Base
