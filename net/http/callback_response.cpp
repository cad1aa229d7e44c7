#include "net/http/callback_response.h"

#include <algorithm>

#include <unistd.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "core/logging/string_ex.h"
#include "core/util/text_encoding.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/enum_name.h"
#include "engine/object/given.h"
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

const std::string& CCallbackResponse::text() {
  if (_text.empty()) _text = GetText();
  return _text;
}

std::string CCallbackResponse::GetText() {
  if (_dataS.empty()) return {};
  const std::string encoding = GetTextEncoder();
  if (encoding == "utf-16" || encoding == "utf-16be") return Common::DecodeText(_dataS, encoding);
  return basetools::StringEncoding(encoding).Decode(
      {reinterpret_cast<const char*>(_dataS.data()), _dataS.size()});
}

std::string CCallbackResponse::GetTextEncoder() const {
  const size_t equals = mContentType.find('=', scenix::ToLower(mContentType).find("charset"));
  if (equals == std::string::npos) return kUtf8;
  const std::string_view rest = std::string_view(mContentType).substr(equals + 1);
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

void CCallbackResponse::Init(const std::vector<std::shared_ptr<IRequest>>& args) {
  AssetBundleManager::TrackEvent("VeziDiva",
                                 {{"url", url}, {"num", _id}, {"method", EnumName(cMethod)}});
  if (!args.empty()) pRequest = args.front();
}

void CCallbackResponse::ReceiveDownloadLength(int64_t total, const std::string& contentType,
                                              const std::string&) {
  m_totalByteLength = total;
  mContentType = contentType;
}

bool CCallbackResponse::OnDataStream(const scenix::Bytes& pData, uint32_t dwLen, float fProgress,
                                     const std::string&) {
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
  if (!_error.empty()) {
    StringEx::PrintThread("", {"OnResponse out when _error", int32_t{gettid()}, GetDesc(),
                               m_nowLength, m_totalByteLength});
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
  _error = scenix::Format("{0}|{1}", dwError, err);
  StringEx::PrintError("", {_error});
}

void CCallbackResponse::OnLocation(const std::string&, const std::string&) {}

void CCallbackResponse::CompleteTask() {
  OnCallback(shared_from_this(), _error.empty());
}

// `callback` belongs to the main thread, so it is only looked at there.
void CCallbackResponse::OnCallback(const std::shared_ptr<CCallbackResponse>& cCallback,
                                   bool success) {
  if (scenix::Dispatcher::IsMainThread() && !callback) return;
  scenix::Dispatcher::Post([self = shared_from_this(), cCallback, success] {
    self->CallOwner(scenix::Given(cCallback), success);
  });
}

void CCallbackResponse::CallOwner(const CCallbackResponse& named, bool success) {
  if (!callback) return;
  if (!_error.empty()) {
    StringEx::PrintError("", {"OnCallbackErr", _error});
    success = false;
  }
  AssetBundleManager::TrackEvent("VeziDivaEnd",
                                 {{"mark", success ? 0 : 1},
                                  {"url", named.url},
                                  {"num", _id},
                                  {"timeSinceStartup", timeSinceStartup()},
                                  {"method", EnumName(named.cMethod)},
                                  {"err", _error.empty() ? scenix::Value() : _error}});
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
