#include "net/http/download_handler.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

bool ScenixWebDownloadHandler::ReceivePieces(std::span<const uint8_t> pieces) {
  while (!pieces.empty()) {
    const auto chunk = pieces.first(std::min<size_t>(pieces.size(), BUFFER_SIZE));
    buffer_.assign(chunk.begin(), chunk.end());
    if (!ReceiveData(buffer_, static_cast<int32_t>(chunk.size()))) return false;
    pieces = pieces.subspan(chunk.size());
  }
  return true;
}

bool ScenixWebDownloadHandler::ReceiveData(const scenix::Bytes& data, int32_t length) {
  if (data.empty()) {
    scenix::Log::Error("CScenixWebRequest ReceivedData null ");
    return false;
  }
  arguments_->data = data;
  arguments_->length = length;
  ReceiveDataEvent.RaiseToCaller(shared_from_this(), arguments_);
  return true;
}

void ScenixWebDownloadHandler::ReceiveContentLength(int32_t length) {
  ReceiveDownloadLengthEvent.RaiseToCaller(length);
}

void ScenixWebDownloadHandler::CompleteContent() {
  CompleteEvent.RaiseToCaller();
}

namespace {
using Handler = ScenixWebDownloadHandler;
const auto kArguments = scenix::Register<ScenixWebRequestReceiveArgs>()
                            .Constructor<scenix::Bytes, int32_t>()
                            .Field<&ScenixWebRequestReceiveArgs::data>()
                            .Field<&ScenixWebRequestReceiveArgs::length>();
const auto kScenixWebDownloadHandler = scenix::Register<Handler>()
                                           .Constant<&Handler::BUFFER_SIZE>()
                                           .Field<&Handler::CompleteEvent>()
                                           .Field<&Handler::ReceiveDownloadLengthEvent>()
                                           .Field<&Handler::ReceiveDataEvent>()
                                           .Method<&Handler::ReceiveData>()
                                           .Method<&Handler::ReceiveContentLength>()
                                           .Method<&Handler::CompleteContent>();
}  // namespace

}  // namespace Druv::Base
