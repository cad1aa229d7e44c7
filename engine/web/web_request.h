#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/frame/routine.h"

namespace scenix {

// Header lines of a request or an answer, in their order.
using WebHeaders = std::vector<std::pair<std::string, std::string>>;

// What to ask for. `url` may be http, https, file, a plain absolute path or a path into the shipped
// package; what follows "file://" is the path as it stands, without escapes.
struct WebRequestOptions {
  std::string method = "GET";
  std::string url = {};
  // Sends the request to this address instead, while the Host line, the TLS server name and the
  // certificate check keep the URL's host. A Host among `headers` is only a line that is sent.
  std::string connectTo = {};
  WebHeaders headers = {};
  Bytes body = {};
  // These two begin when one of the host's few connections is its own. One that has neither ends
  // after a minute of silence.
  int timeoutSeconds = 0;  // for the whole request; 0: none
  int silenceSeconds = 0;  // while nothing moves, for what may be long on a slow line; 0: none
  int waitSeconds = 300;   // how long it waits for that connection
  bool isUrgent = false;   // somebody stands still for it: it goes first, also over one more
  bool http10 = false;     // speaks HTTP/1.0: the server then sends the body in one piece
  // When set, gets the body of a good answer on the main thread, instead of GetBody: each frame
  // what has arrived, at most about 1 MiB. False aborts. Status and headers can be read by then.
  std::function<bool(const uint8_t* data, size_t size)> sink = {};
};

// For a request whose URL may hold an address in place of its server's `name`: the address becomes
// `connectTo` and the URL gets the name back, so that the certificate must be for the name. The
// Host line says `name` either way. Nothing happens for an empty one.
void NameTheServer(WebRequestOptions& options, const std::string& name);

// The value by name, whatever the case; null when there is none.
const std::string* FindHeader(const WebHeaders& headers, std::string_view name);

enum class WebResult {
  Running,
  Success,
  ConnectionError,  // no whole answer: name, connection, certificate, time-out, cut, abort
  ProtocolError,    // a status of 400 or more
  DataError         // the sink refused the body, or it is over its limit
};

// One exchange, run in the background by the engine and polled from the main thread. Never fails
// to start: whatever is wrong with the options is the request's result. Certificates are always
// checked (authorities.h). At most five requests to a host work at once, further ones wait; those
// that the host keeps waiting soon don't count (host_queue.h).
class WebRequest final : public AsyncOperation {
 public:
  static SharedRef<WebRequest> Send(WebRequestOptions options);

  // Letting go of a running request aborts it, and its sink is not called again.
  ~WebRequest() override;

  void Abort();
  // Ends the request as soon as its body is known to be longer than so many bytes.
  void LimitBody(int64_t most);
  // Blocks until the request is done; it needs no frame for that. For local files.
  void Wait();

  bool IsDone() const override;
  bool HasBegun() const;  // false while it waits for a connection
  WebResult GetResult() const;
  const std::string& GetUrl() const noexcept;  // as it was asked for
  float GetProgress() const;        // 0 to 1; exactly 1 after a good end, also without a body
  float GetUploadProgress() const;  // the same for the request's body
  uint64_t GetDownloadedBytes() const;
  int64_t GetStatus() const;  // 0 until there is an answer; 200 for a local file
  // None while running and after success; else the transport's reason, or "404 Not Found".
  std::optional<std::string> GetError() const;
  std::optional<std::string> GetHeader(std::string_view name) const;
  const WebHeaders& GetHeaders() const;
  const Bytes& GetBody() const;  // also after an error status; empty while running
  std::string GetText() const;   // the body without a byte-order mark

 private:
  explicit WebRequest(WebRequestOptions options);
  static void DeliverToSinks();
  void DeliverToSink();

  SharedRef<class WebExchange> exchange_;
  bool refused_ = false;  // by the sink
};

}  // namespace scenix
