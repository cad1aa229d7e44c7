#include "assets/download/web_request.h"

#include <fmt/core.h>

#include "assets/download/web_req_code.h"
#include "engine/object/register.h"
#include "engine/web/host_lookup.h"

namespace Druv::Base {

// Repeats an attempt until it is done. False when the other side kept silent too long.
template <class Attempt>
bool WebRequest::Finish(Attempt attempt) {
  while (const SocketWait wait = attempt()) {
    if (!m_poller.Wait(wait, m_nTimeout)) return false;
  }
  return true;
}

bool WebRequest::Connect(const Uri& uri) {
  return Finish([&] { return ConnectStep(uri); });
}

int WebRequest::SendData(const uint8_t* data, int size) {
  int sent = 0;
  if (Finish([&] { return SendStep(data, size, sent); })) return sent;
  throw scenix::Error(fmt::format("the server took nothing for {} s", m_nTimeout));
}

int WebRequest::RecvData(uint8_t* buffer, int size) {
  int received = 0;
  if (Finish([&] { return RecvStep(buffer, size, received); })) return received;
  throw scenix::Error(fmt::format("the server sent nothing for {} s", m_nTimeout));
}

// Nothing is tried inside the call: what fails at once is told like what fails later.
void WebRequest::Connect(const Uri& uri, AsyncCallback callback) {
  m_asyncObject.Uri = uri;
  m_asyncObject.Callback = std::move(callback);
  m_poller.When({}, m_nTimeout, [this](bool inTime) {
    Continue([this] { return ConnectStep(m_asyncObject.Uri); }, inTime);
  });
}

bool WebRequest::SendData(const uint8_t* data, int size, AsyncCallback callback) {
  return Begin([=, this] { return SendStep(data, size, m_asyncObject.RetLength); },
               std::move(callback));
}

bool WebRequest::RecvData(uint8_t* buffer, int size, AsyncCallback callback) {
  return Begin([=, this] { return RecvStep(buffer, size, m_asyncObject.RetLength); },
               std::move(callback));
}

// After a failure nothing more starts, so the first reason stays the one that is reported.
bool WebRequest::Begin(Step step, AsyncCallback callback) {
  if (m_nErrorCode != 0) return false;
  m_asyncObject.Callback = std::move(callback);
  m_asyncObject.RetLength = 0;
  try {
    const SocketWait wait = step();
    m_poller.When(wait, m_nTimeout, [this, step, isDone = !wait](bool inTime) {
      Continue(isDone ? Step() : step, inTime);
    });
    return true;
  } catch (const std::exception& error) {
    SetError(error);
    return false;
  }
}

void WebRequest::Continue(const Step& step, bool inTime) {
  try {
    if (!inTime) throw scenix::Error(fmt::format("the server kept silent for {} s", m_nTimeout));
    if (const SocketWait wait = step ? step() : SocketWait()) {
      m_poller.When(wait, m_nTimeout, [this, step](bool isReady) { Continue(step, isReady); });
      return;
    }
  } catch (const std::exception& error) {
    SetError(error);
  }
  // The callback may start the next operation, or end this transport.
  const WebRequestAsyncObject done = std::move(m_asyncObject);
  done.Callback(done);
}

void WebRequest::Close(bool) {
  m_nErrorCode = 0;
  m_strError.clear();
}

void WebRequest::SetTimeout(int nTimeout) {
  m_nTimeout = nTimeout;
}

int WebRequest::GetErrorCode() const {
  return m_nErrorCode;
}

const std::string& WebRequest::GetErrorDesc() const {
  return m_strError;
}

void WebRequest::SetError(const std::exception& error) {
  const auto* socketError = dynamic_cast<const scenix::SocketError*>(&error);
  const bool hasCode = socketError && !dynamic_cast<const scenix::HostNotFound*>(&error);
  m_nErrorCode = hasCode ? socketError->GetCode() : static_cast<int>(WEB_REQ_CODE::Exception);
  m_strError = error.what();
}

namespace {
// Sending and receiving take raw memory, and the asynchronous forms belong to the poller's thread.
const auto kTransport = scenix::Register<WebRequest>()
                            .Step<scenix::Overload<bool(const Uri&)>(&WebRequest::Connect)>()
                            .Step<&WebRequest::Close>()
                            .Step<&WebRequest::SetTimeout>()
                            .Step<&WebRequest::GetErrorCode>()
                            .Step<&WebRequest::GetErrorDesc>();
}  // namespace

}  // namespace Druv::Base
