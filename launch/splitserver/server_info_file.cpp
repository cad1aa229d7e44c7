#include "launch/splitserver/server_info_file.h"

#include <filesystem>

#include "engine/object/json.h"
#include "engine/object/register.h"
#include "launch/fetch/documents.h"
#include "launch/splitserver/config_mgr.h"
#include "launch/splitserver/config_request.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"

namespace Druv::Res {

using scenix::Value;

template <class Twin>
SplitServerConfigStore::Map ServerInfoFile<Twin>::DesSplitServerInfo(const std::string& content,
                                                                     std::string& errorMsg) {
  const Value document = scenix::TryParseJson(content).value_or(Value());
  if (document.IsNone()) {
    errorMsg = "DeserializeObject fail";
    SplitLog::LogWarning(0, errorMsg);
    return nullptr;
  }
  try {
    errorMsg.clear();
    return scenix::FromValue<Map>(document);
  } catch (const scenix::Error& error) {
    errorMsg = error.what();
    SplitLog::LogWarning(0, "DeserializeObject error, Exception: {0}", errorMsg);
    return nullptr;
  }
}

template <class Twin>
void ServerInfoFile<Twin>::UpdateSplitServerInfo(const Map& splitServerInfo, const std::string& key,
                                                 const Value& value) {
  if (!splitServerInfo)
    SplitLog::LogWarning(0, "splitServerInfo can not null in UpdateSplitServerInfo");
  else if (key.empty())
    SplitLog::LogWarning(0, "key can not null in UpdateSplitServerInfo");
  else
    splitServerInfo->Set(key, value);
}

template <class Twin>
SplitServerConfigStore::Map ServerInfoFile<Twin>::LoadLocalSplitServerInfo() {
  std::string path;
  try {
    path = SplitServerPathMgr::GetSplitServerSavePath();
    if (!std::filesystem::exists(path)) {
      SplitLog::LogWarning(0, "local [{0}] failed,is not exist", path);
      return nullptr;
    }
    const std::string text = Launch::ReadText(path);
    std::string errorMsg;
    const Map info = DesSplitServerInfo(text, errorMsg);
    if (info)
      SplitLog::LogWarning(2, "local [{0}] json: {1}", path, text);
    else
      SplitLog::LogWarning(0, "DeserializeObject fail");
    return info;
  } catch (const std::exception& error) {
    SplitLog::LogWarning(0, "local [{0}] failed! error:{1}", path, error.what());
    return nullptr;
  }
}

template <class Twin>
bool ServerInfoFile<Twin>::IsDictionary(const Value& obj) {
  return obj.OpenTable().AsMap() != nullptr;
}

template <class Twin>
bool ServerInfoFile<Twin>::IsObjectListType(const Value& obj) {
  return obj.OpenTable().AsList() != nullptr || IsStringArrType(obj);
}

template <class Twin>
bool ServerInfoFile<Twin>::IsStringArrType(const Value& obj) {
  const auto* shared = obj.As<scenix::SharedObject>();
  return shared != nullptr && shared->type == &scenix::SharedClass<std::vector<std::string>>();
}

template <class Twin>
Value ServerInfoFile<Twin>::TakeInfo(const std::string& url, const std::string& content,
                                     std::string& errorMsg) {
  SplitLog::LogWarning(2, "request [{0}] json: {1}", url, content);
  errorMsg.clear();
  return Twin::IsDeserializeSplitSerConfig ? Value(DesSplitServerInfo(content, errorMsg))
                                           : Value(content);
}

template class ServerInfoFile<SplitServerConfigMgr>;
template class ServerInfoFile<SplitServerConfigRequest>;

namespace {

template <class Twin>
bool RegisterInfoFile() {
  using File = ServerInfoFile<Twin>;
  return scenix::Extend<Twin>()
      .template Method<&File::DesSplitServerInfo>()
      .template Method<&File::UpdateSplitServerInfo>()
      .template Method<&File::LoadLocalSplitServerInfo>()
      .template Method<&File::IsDictionary>()
      .template Method<&File::IsObjectListType>()
      .template Method<&File::IsStringArrType>();
}

const bool kInfoFiles =
    RegisterInfoFile<SplitServerConfigMgr>() && RegisterInfoFile<SplitServerConfigRequest>();

}  // namespace

}  // namespace Druv::Res
