#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "assets/download/socket_poller.h"
#include "assets/download/uri.h"

namespace Druv::Base {

struct WebRequestAsyncObject;
using AsyncCallback = std::function<void(const WebRequestAsyncObject&)>;

// The state of an asynchronous operation, handed to its callback at the end.
struct WebRequestAsyncObject {
  Base::Uri Uri;
  AsyncCallback Callback;
  int RetLength = 0;  // bytes moved
};

// How one transfer moves its bytes, over a plain or a TLS connection. Every operation has two
// forms:
//   blocking       failures throw Error; a peer silent for the time-out is one
//   asynchronous   false when it can't be started; else the callback runs on the poller's thread,
//                  after a failure too. GetErrorCode and GetErrorDesc tell what failed
// One operation at a time. The poller must outlive the transport.
class WebRequest {
 public:
  explicit WebRequest(SocketPoller& poller) : m_poller(poller) {}
  virtual ~WebRequest() = default;

  // False when no connection came about in time.
  bool Connect(const Uri& uri);
  int SendData(const uint8_t* data, int size);
  int RecvData(uint8_t* buffer, int size);  // 0 at the end of the stream

  void Connect(const Uri& uri, AsyncCallback callback);
  bool SendData(const uint8_t* data, int size, AsyncCallback callback);
  bool RecvData(uint8_t* buffer, int size, AsyncCallback callback);

  // `isReusable`: the answer was read to its end, so the connection can carry another request.
  virtual void Close(bool isReusable = false);

  void SetTimeout(int nTimeout);
  int GetErrorCode() const;
  const std::string& GetErrorDesc() const;

 protected:
  // One attempt at each operation: what it has to wait for, or nothing when it is done.
  virtual SocketWait ConnectStep(const Uri& uri) = 0;
  virtual SocketWait SendStep(const uint8_t* data, int size, int& sent) = 0;
  virtual SocketWait RecvStep(uint8_t* buffer, int size, int& received) = 0;

 private:
  using Step = std::function<SocketWait()>;
  template <class Attempt>
  bool Finish(Attempt attempt);
  bool Begin(Step step, AsyncCallback callback);
  void Continue(const Step& step, bool inTime);
  void SetError(const std::exception& error);

  SocketPoller& m_poller;
  int m_nTimeout = 5;  // seconds
  int m_nErrorCode = 0;
  std::string m_strError;
  WebRequestAsyncObject m_asyncObject;
};

}  // namespace Druv::Base
