#include "net/services/smtp_class.h"

#include "core/logging/log_debug.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/web/smtp.h"

namespace Druv::Script {

bool SmtpClass::SendMail(const std::string& mailSvr, const std::string& addr,
                         const std::string& account, const std::string& pwd,
                         const std::vector<std::string>& ReciveAddrList, const std::string& Subject,
                         const std::string& Content, const TextMap& AttachFile) {
  const NetworkCredentialHost login = {account, pwd, mailSvr};
  scenix::Mail mail = {.from = scenix::MailAddress(addr), .subject = Subject, .body = Content};
  if (ReciveAddrList.empty()) return false;
  for (const std::string& recipient : ReciveAddrList) mail.to.emplace_back(recipient);
  try {
    for (const auto& [name, path] : scenix::Walk(AttachFile)) {
      mail.attachments.emplace_back(
          name, Base::LogDebug::Instance()->ReadAllText2(path, Base::FileAccess::Read,
                                                         Base::FileShare::ReadWrite));
    }
    scenix::SendBySmtp({login.dom, login.account, login.pwd}, mail);
    return true;
  } catch (const std::exception& error) {
    scenix::Log::Error(error.what());
    return false;
  }
}

namespace {
const auto kMail = scenix::Register<SmtpClass>().Method<&SmtpClass::SendMail>();
}

}  // namespace Druv::Script
