#include "net/dns/dns_entity.h"

#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Kelvo::Network::DNS {

std::vector<std::string> DNSEntity::GetAllIps() const {
  if (Ip.empty()) return {};
  std::vector<std::string> all = {Ip};
  all.insert(all.end(), AlternativeIps.begin(), AlternativeIps.end());
  return all;
}

std::string DNSEntity::ToString() const {
  return scenix::Format(
      "DNSEntity[Host={0}, Ip={1}, AltIps={2}, TTL={3}, DnsService={4}, Timestamp={5}]", Host, Ip,
      AlternativeIps.empty() ? "none" : scenix::Join(AlternativeIps, ","), TTL, DnsService,
      Timestamp);
}

DNSResolveCallback PendingAnswer::MakeCallback() {
  return [self = shared_from_this()](bool success, const scenix::SharedRef<DNSEntity>& dnsEntity,
                                     const MaybeText& errorMsg) {
    self->isThere = true;
    if (success) self->entity = dnsEntity;
    self->error = errorMsg;
  };
}

namespace {
const auto kEntity = scenix::Register<DNSEntity>()
                         .Field<&DNSEntity::Host>()
                         .Field<&DNSEntity::Ip>()
                         .Field<&DNSEntity::DnsService>()
                         .Field<&DNSEntity::Timestamp>()
                         .Field<&DNSEntity::TTL>()
                         .Field<&DNSEntity::AlternativeIps>()
                         .Method<&DNSEntity::GetAllIps>()
                         .Method<&DNSEntity::ToString>();
}

}  // namespace Kelvo::Network::DNS
