#pragma once

#include <memory>
#include <string>

#include "core/runtime/singleton.h"
#include "core/runtime/static_cleanup.h"
#include "net/http/http_request.h"
#include "net/http/task_executor.h"

namespace Druv::Base {

// Starts one GET through the backend that the caller chooses. Main thread.
//
//   const auto response = std::make_shared<CCallbackResponse>();
//   response->callback = ...;
//   CHttp::Instance()->Request(EMHTTP_METHOD::EMHTTP_METHOD_WWW, url, response, -1, "");
class CHttp : public Singleton<CHttp>, public IStaticCleanup {
 public:
  static scenix::SharedRef<CHttp> Instance();

  bool Create(scenix::Ref<RunableTaskExecutor> executor);
  void Release();

  // False for a bad argument, and then the handler hears nothing; or when the backend can't begin,
  // and then the handler ends as a failed request.
  bool Request(EMHTTP_METHOD requestType, const std::string& szUrl,
               const scenix::SharedRef<HTTP_Response_Handler>& pHandler, int32_t timeout,
               const std::string& hostName);

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  scenix::SharedRef<IRequest> MakeBackend(EMHTTP_METHOD requestType);

  scenix::Ref<RunableTaskExecutor> executor_;
};

}  // namespace Druv::Base
