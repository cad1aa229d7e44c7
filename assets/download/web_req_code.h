#pragma once

#include <string_view>

namespace Druv::Base {

// How a transfer ended, as its handler is told.
enum class WEB_REQ_CODE {
  Success = 0,
  NotSupportChunk = -1,
  NotSupportGzip = -2,
  HeadError = -3,
  ConnectFailure = -4,
  SystemError = -5,
  TaskCanceled = -6,
  HttpError = -7,
  ThreadStop = -8,
  Exception = -9,
  NotSupportRedirection = -10
};

// The steps of a transfer, for scripts.
enum class ASYNC_STATE { Connect = 0, Recive = 1, Send = 2 };

class WEB_REQ_CODE_DESC {
 public:
  // Empty for any other value.
  static std::string_view GetCodeDesc(int code);
};

}  // namespace Druv::Base
