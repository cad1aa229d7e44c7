#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "assets/download/http_util.h"
#include "assets/download/web_request.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// A slot that carries one task after another with asynchronous calls. Its steps run on the poller's
// thread, one at a time; so does the task's handler.
class HttpRequestA {
 public:
  // `onFree` is called when the slot can take its next task.
  HttpRequestA(SocketPoller& poller, std::function<void()> onFree);

  void AsyncHttpDownload(scenix::SharedRef<Task> task);
  bool IsRunning() const;  // any thread
  int64_t GetResponseCode() const;
  int64_t GetContentLength() const;

 private:
  // Where a transfer ended, as the error's text tells it.
  enum Place { kStart = 0, kConnected = 1, kSent = 2, kReceived = 3 };

  void Init();
  bool MayGoOn(Place place);
  void OnConnected();
  void SendHead();
  void Receive();
  void OnReceived(int received);
  WEB_REQ_CODE ReadHead();
  void HandOn();
  void OnDataStream(const scenix::Bytes& buffer, int len);
  void OnFinished();
  void OnError(int code, const std::string& desc, int64_t place);
  void OnError(WEB_REQ_CODE code, int64_t place);
  void OnTransportError();
  void Close();

  static const bool kSteps;
  static constexpr int Timeout = 5;
  SocketPoller& m_poller;
  const std::function<void()> m_event;
  scenix::Bytes m_cache = scenix::Bytes(10240);
  int m_nCacheLength = 0;
  std::string m_head;  // what is left to send of the request
  HttpHeader HttpHeaders;
  HttpHeadReader m_reader;
  bool m_bHeadOk = false;
  std::unique_ptr<WebRequest> m_webRequest;
  scenix::SharedRef<Task> m_task;
  std::atomic<bool> m_bRunning = false;
};

}  // namespace Druv::Base
