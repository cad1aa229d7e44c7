/*
 * Translates the result codes of transfers into fixed Chinese texts and registers the codes, the
 * transfer steps and the look-up. The texts are literals, so the returned views stay valid for the
 * whole run.
 */
#include "assets/download/web_req_code.h"

#include "engine/object/register.h"

namespace Druv::Base {

std::string_view WEB_REQ_CODE_DESC::GetCodeDesc(int code) {
  // Any int may be cast, since the enum's underlying type is int. WebRequest also reports the
  // system's positive error numbers, which match no case and give the empty text.
  switch (static_cast<WEB_REQ_CODE>(code)) {
    case WEB_REQ_CODE::Success:
      return "操作成功";
    case WEB_REQ_CODE::NotSupportChunk:
      return "不支持分块模式";
    case WEB_REQ_CODE::NotSupportGzip:
      return "不支持GZip模式";
    case WEB_REQ_CODE::HeadError:
      return "头部数据解析失败";
    case WEB_REQ_CODE::ConnectFailure:
      return "连接失败";
    case WEB_REQ_CODE::SystemError:
      return "系统错误";
    case WEB_REQ_CODE::TaskCanceled:
      return "任务取消";
    case WEB_REQ_CODE::HttpError:
      return "HTTP返回了错误状态码";
    case WEB_REQ_CODE::ThreadStop:
      return "线程中止";
    case WEB_REQ_CODE::Exception:
      return "异常";
    case WEB_REQ_CODE::NotSupportRedirection:
      return "不支持跳转";
  }
  return "";
}

namespace {

using enum WEB_REQ_CODE;
// Listed by hand: a new code needs an entry here and a case above.
const bool kCodes = scenix::RegisterEnum<WEB_REQ_CODE, Success, NotSupportChunk, NotSupportGzip,
                                         HeadError, ConnectFailure, SystemError, TaskCanceled,
                                         HttpError, ThreadStop, Exception, NotSupportRedirection>();
const bool kSteps = scenix::RegisterEnum<ASYNC_STATE, ASYNC_STATE::Connect, ASYNC_STATE::Recive,
                                         ASYNC_STATE::Send>();
const auto kDescriptions =
    scenix::Register<WEB_REQ_CODE_DESC>().AnyThread().Method<&WEB_REQ_CODE_DESC::GetCodeDesc>();

}  // namespace

}  // namespace Druv::Base
