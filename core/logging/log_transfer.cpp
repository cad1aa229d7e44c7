#include <cstdint>
#include <exception>
#include <string>
#include <utility>

#include "core/logging/thread_log_operator.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/frame/dispatcher.h"
#include "engine/object/register.h"
#include "engine/web/ftp.h"
#include "engine/web/web_form.h"

namespace Druv::Base {

using scenix::Log;

void LogDebug::SendFileToFtp(const std::string& filePath, const std::string& url,
                             const std::string& ftpUserName, const std::string& ftpPassworld) {
  scenix::FtpTarget target{url, ftpUserName, ftpPassworld};
  try {
    scenix::StoreByFtp(target, scenix::ReadFile(filePath));
    Log::Info("File uploaded successfully using WebClient");
    return;
  } catch (const std::exception& error) {
    Log::Warning("WebClient upload failed: {0}. Trying fallback method...", error.what());
  }
  target.direct = true;
  try {
    const std::string status = scenix::StoreByFtp(target, scenix::ReadFile(filePath));
    Log::Info("Upload status: {0}", status);
  } catch (const std::exception& error) {
    Log::Error("FTP upload failed (fallback method): {0}", error.what());
  }
}

void ThreadLogOperator::SendFileToFtp(const std::string& filePath, const std::string& url,
                                      const std::string& ftpUserName,
                                      const std::string& ftpPassworld) {
  const scenix::Bytes content = scenix::ReadFile(filePath);
  if (!url.starts_with("ftp")) {
    Log::Error("Do not support write, url:{0}", url);
    return;
  }
  try {
    scenix::StoreByFtp({url, ftpUserName, ftpPassworld}, content);
  } catch (const std::exception& error) {
    Log::Error("{0}", error.what());
  }
}

namespace {

SCENIX_REPLACEABLE scenix::Routine ScenixWebReqAsy(std::string uri, std::string fileName,
                                                   scenix::Bytes data, LogDebug::Answer callback,
                                                   std::string filedName) {
  const scenix::WebFormPart file{filedName, fileName, "application/octet-stream", data};
  scenix::WebRequestOptions form = scenix::MakeMultipartForm(uri, {&file, 1});
  form.timeoutSeconds = 10;
  const auto request = scenix::WebRequest::Send(std::move(form));
  co_await request;
  if (callback) callback(request);
}

const auto kUploadStep = scenix::Extend<ThreadLogOperator>().Step<&ScenixWebReqAsy>();

}  // namespace

void ThreadLogOperator::ScenixWebReqPostBytes(const std::string& uri, const std::string& fileName,
                                              const scenix::Bytes& data, int32_t size,
                                              const LogDebug::Answer& callback) {
  ScenixWebReqPostBytesWithFiled(uri, fileName, data, size, callback, "file");
}

void ThreadLogOperator::ScenixWebReqPostBytesWithFiled(const std::string& uri,
                                                       const std::string& fileName,
                                                       const scenix::Bytes& data, int32_t,
                                                       const LogDebug::Answer& callback,
                                                       const std::string& filedName) {
  scenix::Dispatcher::StartRoutine(ScenixWebReqAsy(uri, fileName, data, callback, filedName));
}

}  // namespace Druv::Base
