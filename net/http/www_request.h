#pragma once

#include <memory>
#include <string>

#include "net/http/http_request.h"
#include "net/http/task_executor.h"

namespace Druv::Base {

class WWW;

// The backend over a WWW object: the body comes in one piece, and the time-out is for the whole
// request. Main thread.
class CWWWRequest : public IRunnableTask,
                    public IRequest,
                    public std::enable_shared_from_this<CWWWRequest> {
 public:
  explicit CWWWRequest(scenix::Ref<RunableTaskExecutor> executor);

  bool Request(EMHTTP_METHOD requestType, const std::string& strFileUrl,
               const scenix::SharedRef<HTTP_Response_Handler>& handler, int32_t timeout,
               const std::string& hostName) override;
  void Release() override;
  float GetProgress() override;
  scenix::Routine OnExcute() override;

 private:
  void Report(HTTP_Response_Handler& handler, WWW& www);

  std::string m_strFileUrl;
  std::string m_hostName;
  scenix::SharedRef<HTTP_Response_Handler> m_pHandler;
  scenix::SharedRef<WWW> m_pWww;
  scenix::Ref<RunableTaskExecutor> m_CoroutinePoolExcutor;
  int32_t m_timeout = 5;
};

}  // namespace Druv::Base
