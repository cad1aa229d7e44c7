#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "net/http/callback_response.h"
#include "net/http/task_executor.h"

namespace global {

// Fetches one resource for each key from several addresses at once, and keeps trying until every
// key has an answer; only a restart stops it before. Main thread.
//
//   const auto fetch = std::make_shared<VeziDiva>();
//   fetch->SetUrls("update.json", urls);
//   fetch->callback = [](const auto& done) { Use((*done->Cache().Find("update.json"))->text()); };
//   fetch->Start();
class VeziDiva : public Druv::Base::IRunnableTask,
                 public Druv::Base::IStaticCleanup,
                 public std::enable_shared_from_this<VeziDiva> {
 public:
  using Response = scenix::SharedRef<Druv::Base::CCallbackResponse>;
  using Responses = scenix::OrderedMap<std::string, Response>;

  int32_t timeout = -1;  // seconds for each request; below 0 the backends' own
  float dnsTimeout = 0.5f;
  bool finish = true;
  // Called once; it is kept when it starts the fetch again.
  scenix::Delegate<void(const scenix::SharedRef<VeziDiva>& fetch)> callback;
  // When set, judges each answer until the fetch has finished. One that it doesn't accept counts as
  // failed: its request is sent again with the next batch.
  std::function<bool(const Response& answer)> accept;

  // Adds addresses for a key, and forgets its answer.
  void SetUrls(const std::string& key, const std::vector<std::string>& urls);
  void Start();
  // The latest good answer for each key; null while there is none.
  const Responses& Cache() const noexcept { return _cache; }

  scenix::Routine OnExcute() override;
  void Send(const Response& request);
  scenix::Routine SendWithDNS(Response request);
  bool CheckFinish();

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  static const bool kSteps;

  scenix::Routine SendBatches(int32_t run);
  void Queue(const std::string& key, const std::string& url, Druv::Base::EMHTTP_METHOD method);
  bool IsAccepted(const Response& answer) const;
  void OnResponse(const Response& handler, bool success, const std::string& url);

  Responses _cache;
  std::deque<Response> sendlist;
  int32_t runs_ = 0;  // only the routine of the latest sends
};

}  // namespace global
