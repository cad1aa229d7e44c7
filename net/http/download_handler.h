#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "engine/base/bytes.h"
#include "engine/base/event.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// `data` is used again for the next chunk: receivers copy what they keep.
struct ScenixWebRequestReceiveArgs {
  scenix::Bytes data;
  int32_t length = 0;
};

// Hands the body of an engine request on as events, chunk by chunk. A listener's failure is the
// request's. Main thread.
class ScenixWebDownloadHandler : public std::enable_shared_from_this<ScenixWebDownloadHandler> {
 public:
  static constexpr int32_t BUFFER_SIZE = 16384;

  scenix::Event<> CompleteEvent;
  scenix::Event<int32_t> ReceiveDownloadLengthEvent;
  scenix::Event<const scenix::SharedRef<ScenixWebDownloadHandler>&,
                const scenix::SharedRef<ScenixWebRequestReceiveArgs>&>
      ReceiveDataEvent;

  // False stops the download.
  bool ReceiveData(const scenix::Bytes& data, int32_t length);
  void ReceiveContentLength(int32_t length);
  void CompleteContent();

  // Takes what a request's sink gets, in chunks of BUFFER_SIZE at most.
  bool ReceivePieces(std::span<const uint8_t> pieces);

 private:
  scenix::Bytes buffer_;
  scenix::SharedRef<ScenixWebRequestReceiveArgs> arguments_ =
      std::make_shared<ScenixWebRequestReceiveArgs>();
};

}  // namespace Druv::Base
