#include "net/http/callback_response.h"

#include <algorithm>

#include <unistd.h>

#include "assets/bundles/track_events.h"
#include "core/logging/string_ex.h"
#include "core/util/text_encoding.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "engine/web/download_limit.h"
#include "luahost/datacenter/string_encoding.h"

namespace Druv::Base {

using scenix::EnumName;

namespace {

constexpr char kUtf8[] = "utf-8";

std::string_view WithoutQuotes(std::string_view text) {
  constexpr std::string_view kAround = " \t'\"";
  text.remove_prefix(std::min(text.find_first_not_of(kAround), text.size()));
  return text.substr(0, text.find_last_not_of(kAround) + 1);
}

}  // namespace

CCallbackResponse::CCallbackResponse() : _id(_gid++), _start(scenix::Time::SinceStartup()) {}

double CCallbackResponse::timeSinceStartup() const {
  return scenix::Time::SinceStartup() - _start;
}

scenix::Bytes CCallbackResponse::data() const {
  std::lock_guard lock(mutex_);
  return _dataS;
}

std::string CCallbackResponse::text() {
  std::unique_lock lock(mutex_);
  if (!_text.empty()) return _text;
  const bool isWhole = !isServing_;
  lock.unlock();
  std::string decoded = GetText();
  lock.lock();
  if (isWhole) _text = decoded;
  return decoded;
}

std::string CCallbackResponse::error() const {
  std::lock_guard lock(mutex_);
  return _error;
}

scenix::SharedRef<IRequest> CCallbackResponse::GetRequest() const {
  std::lock_guard lock(mutex_);
  return pRequest.lock();
}

std::string CCallbackResponse::GetText() {
  const scenix::Bytes body = data();
  if (body.empty()) return {};
  const std::string encoding = GetTextEncoder();
  if (encoding == "utf-16" || encoding == "utf-16be") return Common::DecodeText(body, encoding);
  return basetools::StringEncoding(encoding).Decode(
      {reinterpret_cast<const char*>(body.data()), body.size()});
}

std::string CCallbackResponse::GetTextEncoder() const {
  std::unique_lock lock(mutex_);
  const std::string type = mContentType;
  lock.unlock();
  const size_t equals = type.find('=', scenix::ToLower(type).find("charset"));
  if (equals == std::string::npos) return kUtf8;
  const std::string_view rest = std::string_view(type).substr(equals + 1);
  const std::string_view name = WithoutQuotes(rest.substr(0, rest.find(';')));
  if (name.empty()) return kUtf8;
  try {
    const basetools::StringEncoding known(name);
    return scenix::ToLower(name);
  } catch (const scenix::Error& error) {
    scenix::Log::Warning("Unsupported encoding '{0}': {1}", name, error.what());
    return kUtf8;
  }
}

std::string CCallbackResponse::GetDesc() {
  return scenix::Format("{0:f2},id:{1},{2},{3}", timeSinceStartup(), _id, EnumName(cMethod), url);
}

std::string CCallbackResponse::ToString() {
  return GetDesc();
}

EMHTTP_METHOD CCallbackResponse::GetCurrentHttpMethod() {
  return cMethod;
}

void CCallbackResponse::Init(const std::vector<scenix::SharedRef<IRequest>>& args) {
  {
    std::lock_guard lock(mutex_);
    if (isServing_ && !pRequest.expired()) {
      throw scenix::Error("the handler serves another request: " + url);
    }
    isServing_ = true;
    if (!args.empty()) pRequest = args.front();
  }
  Analytics::TrackEvent("VeziDiva", {{"url", url}, {"num", _id}, {"method", EnumName(cMethod)}});
}

void CCallbackResponse::ReceiveDownloadLength(int64_t total, const std::string& contentType,
                                              const std::string&) {
  std::lock_guard lock(mutex_);
  m_totalByteLength = total;
  mContentType = contentType;
}

bool CCallbackResponse::OnDataStream(const scenix::Bytes& pData, uint32_t dwLen, float fProgress,
                                     const std::string&) {
  std::lock_guard lock(mutex_);
  if (pData.empty()) {
    m_nowLength = static_cast<int64_t>(static_cast<double>(m_totalByteLength) * fProgress);
  } else {
    Append(pData, 0, dwLen);
    m_nowLength += dwLen;
  }
  return true;
}

void CCallbackResponse::OnResponse(const scenix::Bytes& pContent, uint32_t dwLen,
                                   const std::string&) {
  std::unique_lock lock(mutex_);
  if (!_error.empty()) {
    const int64_t now = m_nowLength;
    const int64_t total = m_totalByteLength;
    lock.unlock();
    StringEx::PrintThread("",
                          {"OnResponse out when _error", int32_t{gettid()}, GetDesc(), now, total});
  } else if (!pContent.empty() && m_nowLength < dwLen) {
    Append(pContent, std::max<int64_t>(m_nowLength, 0), dwLen);
    m_nowLength = dwLen;
  }
}

void CCallbackResponse::Append(const scenix::Bytes& from, size_t begin, size_t end) {
  if (end > from.size()) {
    throw scenix::Error(scenix::Format("can't take {0} of {1} bytes", end, from.size()));
  }
  if (std::max(m_totalByteLength, int64_t{std::ssize(_dataS)}) > scenix::kLargestDownload) {
    throw scenix::Error(scenix::kTooLargeForMemory);
  }
  _dataS.insert(_dataS.end(), from.begin() + begin, from.begin() + end);
}

void CCallbackResponse::OnError(uint32_t dwError, const std::string& err, const std::string&) {
  const std::string text = scenix::Format("{0}|{1}", dwError, err);
  std::unique_lock lock(mutex_);
  _error = text;
  lock.unlock();
  StringEx::PrintError("", {text});
}

void CCallbackResponse::OnLocation(const std::string&, const std::string&) {}

void CCallbackResponse::CompleteTask() {
  std::unique_lock lock(mutex_);
  isServing_ = false;
  lock.unlock();
  OnCallback(shared_from_this(), error().empty());
}

// `callback` belongs to the main thread, so it is only looked at there.
void CCallbackResponse::OnCallback(const scenix::SharedRef<CCallbackResponse>& cCallback,
                                   bool success) {
  if (scenix::Dispatcher::IsMainThread() && !callback) return;
  scenix::Dispatcher::Post(
      [self = shared_from_this(), cCallback, success] { self->CallOwner(*cCallback, success); });
}

void CCallbackResponse::CallOwner(const CCallbackResponse& named, bool success) {
  if (!callback) return;
  const std::string failure = error();
  if (!failure.empty()) {
    StringEx::PrintError("", {"OnCallbackErr", failure});
    success = false;
  }
  Analytics::TrackEvent("VeziDivaEnd", {{"mark", success ? 0 : 1},
                                        {"url", named.url},
                                        {"num", _id},
                                        {"timeSinceStartup", timeSinceStartup()},
                                        {"method", EnumName(named.cMethod)},
                                        {"err", failure.empty() ? scenix::Value() : failure}});
  std::exchange(callback, nullptr)(shared_from_this(), success);
}

void CCallbackResponse::CleanupStaticVariables() {
  _gid = 0;
}

int CCallbackResponse::GetCleanupPriority() {
  return 300;
}

std::string CCallbackResponse::GetCleanupTargetName() {
  return "CCallbackResponse";
}

namespace {
using R = CCallbackResponse;
const auto kResponse = scenix::Register<R, HTTP_Response_Handler>()
                           .Field<&R::cMethod>()
                           .Field<&R::callback>()
                           .Field<&R::url>()
                           .Field<&R::param>()
                           .Property<&R::data>()
                           .Property<&R::text>()
                           .Property<&R::error>()
                           .Property<&R::timeSinceStartup>()
                           .Property<&R::GetRequest>("pRequest")
                           .Method<&R::GetText>()
                           .Method<&R::GetTextEncoder>()
                           .Method<&R::ToString>()
                           .Method<&R::OnCallback>()
                           .Method<&R::CleanupStaticVariables>()
                           .Method<&R::GetCleanupPriority>()
                           .Method<&R::GetCleanupTargetName>();
}  // namespace

}  // namespace Druv::Base
