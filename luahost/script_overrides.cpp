#include "luahost/script_overrides.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "core/config/game_config.h"
#include "core/crypto/crc32.h"
#include "core/logging/log_debug.h"
#include "core/logging/string_ex.h"
#include "core/util/ftp_proxy.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/web/web_request.h"
#include "luahost/lua_manager.h"

namespace Druv::Script {

using Base::BundlePaths;
using Base::HashLists;
using scenix::Log;
using scenix::Preferences;

bool LuaUpdateTest::IsAllowed() {
  return Base::GameConfig::TryGetBool("ALLOW_DEVELOPER_SCRIPTS", false);
}

std::optional<scenix::Bytes> LuaUpdateTest::LoadHotFixTest(const std::string& moduleName) {
  const auto found = luaBytes.find(moduleName);
  if (found == luaBytes.end()) return std::nullopt;
  return found->second;
}

scenix::Routine LuaUpdateTest::Download() {
  const std::string url = Preferences::GetText("luaoneupdate");
  luaBytes.clear();  // of the start before
  if (url.size() <= 10 || !IsAllowed()) co_return;
  if (!url.starts_with("https://")) {
    Log::Error("scripts are fetched over https only, not from " + url);
    co_return;
  }
  const std::string root = url + "/Brevok/";
  const int64_t ticks = scenix::Time::UtcTicks();
  const auto list = scenix::WebRequest::Send(
      {.url = scenix::Format("{0}{1}?time={2}", root, hotfixModuleFileName, ticks),
       .timeoutSeconds = 5});
  co_await list;
  if (list->GetResult() != scenix::WebResult::Success) co_return;

  const std::string text = scenix::Replace(list->GetText(), "\r\n", "\n");
  for (const std::string& line : scenix::Split(text, '\n')) {
    if (line.empty()) continue;
    const std::string path = scenix::Replace(line, ".txt", "");
    const std::string module = path.substr(path.find_last_of('/') + 1);
    const auto request = scenix::WebRequest::Send(
        {.url = scenix::Format("{0}/Lua/{1}?time={2}", root, line, ticks), .timeoutSeconds = 10});
    co_await request;
    if (request->GetResult() != scenix::WebResult::Success) continue;
    Log::Info("==更新文件：" + module);
    luaBytes[module] = request->GetBody();
  }
}

namespace {

// Fetches the script bundle of the server mark that the tester chose. False, with the reason
// logged, when there is no whole one; the present bundle then stays in use.
bool FetchScriptBundle(const std::string& bundle) {
  const auto list = HashLists::hashPersistent;
  if (!list || !list->pathFunc) return false;
  const auto setting = [](const char* key) {
    return Base::LogDebug::Instance()->GetServerMarkConfigByKey(key).value_or("");
  };
  const std::string folder = setting("FTP_FOLDER");
  std::string mark = Preferences::GetText("ServerMarkSet");
  if (mark.empty()) mark = "ServerMark";
  const std::string name = "ServerMark/" + mark + "_luascript";
  Base::StringEx::print("", {"s_path", list->pathFunc(bundle), folder + name});
  // Beside the present one: the client for FTP only logs its failures.
  const std::string saved = list->pathFunc(bundle);
  const std::string fetched = saved + ".new";
  std::error_code error;
  std::filesystem::remove(fetched, error);
  std::filesystem::create_directories(std::filesystem::path(saved).parent_path(), error);
  scenix::Guard([&] {
    Base::FtpProxy(folder, "", setting("FTP_ACCOUNT"), setting("FTP_PASS"))
        .Download(fetched, name + ".zip");
  });
  std::filesystem::rename(fetched, saved, error);
  return !error;
}

// What a list has to say of a bundle that a tester has put there: its own size and checksum, and no
// checksum of its content.
void DescribeFile(const std::string& path, Base::hashCheck::Entry& entry) {
  const auto content = scenix::TryReadFile(path);
  if (!content) return;  // then the server's will be fetched
  entry.resize(5);
  entry[2] = scenix::ToText(content->size());
  entry[3] = scenix::ToText(Common::Crc32(*content));
  entry[4] = "0";
}

}  // namespace

// Follows the stored switches that say where the script bundle comes from.
void LuaManager::ApplyServerMarks() {
  const bool isAllowed = LuaUpdateTest::IsAllowed();
  bNonLua = isAllowed && Preferences::GetInt("ServerMarkFix") == 1;
  bDeleteLua = isAllowed && Preferences::GetInt("ServerMarkDelete") == 1;
  bCachingLua = isAllowed && Preferences::GetInt("ServerMarkCaching") == 1;
  const std::string scripts = LuaScriptAssetBundleNameWithSeason();
  const std::string used = isVFSLoader ? LuaScriptVFSAssetBundleNameWithSeason() : scripts;
  Log::Warning("bNonLua= {0}, LuaScriptAssetBundleName = {1}, bCachingLua = {2}", bNonLua, scripts,
               bCachingLua);
  if (bNonLua) {
    if (FetchScriptBundle(scripts)) UsePersistentFiles(scripts);
  } else if (bCachingLua) {
    UsePersistentFiles(used);
  }
  if (bDeleteLua) {
    RemoveHastAssetByABName(used, HashLists::hashPersistent, "hash_persistent_assets");
  }
  Log::Warning("bDeleteLua={0}LuaScriptAssetBundleName={1}", bDeleteLua, scripts);
}

void LuaManager::RemoveHastAssetByABName(const std::string& abName,
                                         const scenix::SharedRef<Base::hashCheck>& list,
                                         const std::string& desc) {
  if (!list) {
    Log::Warning(desc + "' hashChk is nill.");
    return;
  }
  Log::Warning("{0}' hashChk have ab: {1}, zip: {2}", desc, list->Contains(abName),
               list->Contains(abName + ".zip"));
  list->Remove(abName);
  list->Remove(abName + ".zip");
}

void LuaManager::UsePersistentFiles(const std::string& abName) {
  RemoveHastAssetByABName(abName, HashLists::hashStreamingAssets, "hash_sctreaming_assets");
  RemoveHastAssetByABName(abName, HashLists::GetHashCaching(), "hash_caching_assets");
  const std::string stored = BundlePaths::GetEncryAssetBundleName(abName);
  if (!HashLists::hashPersistent) {
    Log::Info("AssetBundleManager.hashPersistent is null.");
    return;
  }
  const auto remote = HashLists::GetHashRemote();
  auto entry = remote ? remote->Get(stored) : std::nullopt;
  if (entry && HashLists::hashPersistent->pathFunc) {
    DescribeFile(HashLists::hashPersistent->pathFunc(abName), *entry);
    remote->Update(stored, entry);
  }
  Log::Warning("UsePersistentFiles----abName:{0}, arr:{1},GetCheckSumStr:{2}", stored,
               entry ? scenix::Join(*entry, ",") : "",
               remote ? remote->GetCheckSumStr(stored) : "");
  if (entry)
    HashLists::hashPersistent->Update(stored, entry);
  else
    Log::Error("serverMark 数组为空-----验证失败");
}

namespace {
const auto kLuaUpdateTest = scenix::Register<LuaUpdateTest>()
                                .Step<&LuaUpdateTest::Download>()
                                .Step<&LuaUpdateTest::LoadHotFixTest>();
}  // namespace

}  // namespace Druv::Script
