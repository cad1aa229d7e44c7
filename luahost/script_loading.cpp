// The ways that scripts come in: the script bundle, packs out of bundles, packs compiled here.

#include <algorithm>
#include <exception>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/hash_lists.h"
#include "assets/versions/running_version.h"
#include "core/crypto/crc32.h"
#include "engine/asset/asset.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "luahost/lua_environment.h"
#include "luahost/lua_manager.h"
#include "luahost/lua_vfs.h"
#include "luahost/script_names.h"

namespace Druv::Script {

using Base::AssetLoader;
using Base::BundleAddresses;
using Base::HashLists;
using scenix::Log;
using scenix::Preferences;
using scenix::Routine;
namespace fs = std::filesystem;

namespace {

// Drops folders and the last ending: lang_exec/words.asset gives words.
std::string StemOf(const std::string& name) {
  return fs::path(name).stem();
}

std::string PackFile(const std::string& name) {
  return ::LuaVFS::LuaVFS::Root() + name + ".luapack";
}

// The newest list. A client that is being reviewed has no remote one.
HashLists::List GetNewestList() {
  // The result may still be null, when neither list is there; callers test it.
  const auto remote = HashLists::GetHashRemote();
  return remote ? remote : HashLists::hashStreamingAssets;
}

// The newest checksum of a bundle's file: digits, as it becomes part of a file's name.
std::string RemoteCheckSum(const std::string& assetName) {
  const auto list = GetNewestList();
  const std::string text = list ? list->GetCheckSumStr(assetName) : "0";
  // all_of holds for an empty text too, so that is tested apart. A bundle that isn't listed, or
  // has a text like 12a, gets 0.
  const bool isNumber = !text.empty() && std::all_of(text.begin(), text.end(),
                                                     [](char c) { return c >= '0' && c <= '9'; });
  return isNumber ? text : "0";
}

// Which content a delivered pack was made from, kept beside it.
std::string SourceKey(const std::string& packFile) {
  return "vfs_source_" + packFile;
}

void DropPack(const std::string& name) {
  std::error_code ignored;
  // A file that is already gone is no error. With the preferences deleted as well, neither
  // IsCompiled nor LoadVFSCoro takes the pack for a usable one.
  fs::remove(PackFile(name), ignored);
  Preferences::Delete(name);
  Preferences::Delete(SourceKey(name));
  Preferences::Delete(CheckSumKey(name));
}

// Whether every host has been asked for the bundle in vain.
bool AreOutOfReach(const std::string& bundle) {
  const auto record = Base::AssetBundleManager::GetLoadState(bundle);
  // More failures than hosts: with three hosts, the fourth failure decides. A bundle without a
  // record hasn't failed.
  return record && record->failures > std::ssize(BundleAddresses::resource_urls);
}

bool IsCompiled(const std::string& rawName) {
  std::error_code ignored;
  return Preferences::GetInt(rawName) == 1 && fs::exists(PackFile(rawName), ignored);
}

// Of an unlisted bundle the name doesn't tell which content the pack was made from.
bool IsCompiledForGood(const std::string& rawName) {
  // RemoteCheckSum gives 0 for such a bundle, and GetCacheRawName puts it at the end of the name.
  return !rawName.ends_with("_0") && IsCompiled(rawName);
}

const scenix::TextAsset* AsText(const scenix::Value& asset) {
  const auto* object = asset.As<scenix::Ref<scenix::Object>>();
  return object == nullptr ? nullptr : dynamic_cast<const scenix::TextAsset*>(object->Get());
}

}  // namespace

std::string LuaManager::GetCacheRawName(const std::string& assetName) {
  // With the checksum in the name, new content gets a new pack: scripts.zip with 123 becomes
  // scripts_123, which is no longer asked for once the checksum is another.
  return StemOf(assetName) + "_" + RemoteCheckSum(assetName);
}

bool LuaManager::HasByteCodeCache(const std::string& assetName) {
  Log::Warning("check remote checksum: {0}: {1}", assetName, RemoteCheckSum(assetName));
  return IsCompiled(GetCacheRawName(assetName));
}

// Tries the ways in order: delivered packs, packs compiled earlier, then the script bundle. An
// error in the first two leads to the last, so a damaged pack doesn't stop the start.
Routine LuaManager::LoadScripts() {
  const std::string scripts = LuaScriptAssetBundleNameWithSeason() + ".zip";
  const std::string protocols = PBAssetBundleNameWithSeason();
  try {
    if (isVFSLoader) {
      co_await LoadVFSCoro(LuaScriptVFSAssetBundleNameWithSeason(), bNonLua, nullptr);
      co_await LoadVFSCoro(PBAssetVFSBundleNameWithSeason(), false, nullptr);
      co_return;
    }
    if (bIsByteCodeLoader && HasByteCodeCache(scripts) && HasByteCodeCache(protocols)) {
      Log::Warning("Byte code cache found");
      bIsCoreScriptLoadFromVFS = true;
      co_await LoadByteCodeCoro(GetCacheRawName(scripts), nullptr);
      co_await LoadByteCodeCoro(GetCacheRawName(protocols), nullptr);
      co_return;
    }
  } catch (const std::exception& error) {
    Log::Error("the script packs can't be used: {0}", error.what());
  }
  // Outside the handler, since co_await isn't allowed in one. The flags are cleared, as a pack may
  // have failed after one was set.
  isVFSLoader = bIsCoreScriptLoadFromVFS = false;
  Log::Warning("Byte code cache not found");
  co_await LoadScriptBundle();
}

Routine LuaManager::LoadScriptBundle() {
  // The answer may come after the manager is gone, so it is held by a Ref that is tested first.
  const auto take = [self = scenix::Ref<LuaManager>(this)](const scenix::Value& assets) {
    if (self) self->TakeScriptBundle(assets);
  };
  AssetLoader::LoadAssetBundleLoadAllAssetsAsync(LuaScriptAssetBundleNameWithSeason(), take);
  while (!OnWaitUntilDecrytorComplete()) {
    if (bundleFailed_ || AreOutOfReach(LuaScriptAssetBundleNameWithSeason())) {
      // The restart ends this routine.
      if (Base::RunningVersion::GiveUp("it has no scripts")) co_await scenix::NextFrame();
    }
    // Reset at once, so that later rounds see only a failure of the next request.
    if (std::exchange(bundleFailed_, false)) {
      // Ask again after a while: an update may bring a sound one.
      AssetLoader::UnloadAssetBundle(LuaScriptAssetBundleNameWithSeason(), false);
      co_await scenix::Seconds(3);
      AssetLoader::LoadAssetBundleLoadAllAssetsAsync(LuaScriptAssetBundleNameWithSeason(), take);
    }
    co_await scenix::NextFrame();
  }
}

bool LuaManager::OnWaitUntilDecrytorComplete() {
  // Progress by time, not by work: 1 second gives 0.05, and from 4 seconds on it stays at 0.2.
  const double spent = scenix::Time::SinceStartup() - decryptorStartTime;
  const auto percent = static_cast<float>(std::clamp(spent / 4, 0.0, 1.0) * 0.2);
  if (percent != decryptorPercent) SetDecryptorPercent(decryptorPercent = percent);
  return !m_ScriptTextBytes.empty();
}

void LuaManager::TakeScriptBundle(const scenix::Value& assets) {
  const scenix::ValueList* list = assets.AsList();
  if (list == nullptr) {
    Log::Error("文本加载失败");
    bundleFailed_ = true;
    return;
  }
  // Made anew for each bundle, so a second attempt doesn't add to the files of the first.
  pbCompileInfo = std::make_unique<CompileInfo>();
  pbCompileInfo->rawName = GetCacheRawName(PBAssetBundleNameWithSeason());
  for (const scenix::Value& asset : *list) {
    const scenix::TextAsset* text = AsText(asset);
    if (text == nullptr) continue;
    const std::string& name = text->GetName();
    // Protocols go into binaryPBData under the shortened name and into the pack to compile under
    // the full one. Of the scripts only one kind is taken, bytes files or others, as useBytesFile
    // says.
    if (name.ends_with(kProtocolEnd)) {
      binaryPBData.emplace_back(RemoveBinaryPBPostFix(name), text->GetBytes());
      pbCompileInfo->files.emplace_back(name, text->GetBytes());
    } else if (useBytesFile && IsBytesFile(name)) {
      m_ScriptTextBytes[RemoveLuaBytesShortPostfix(name)] = text->GetBytes();
    } else if (!useBytesFile && !IsBytesFile(name)) {
      m_ScriptTextBytes[name] = text->GetBytes();
    }
  }
  if (m_ScriptTextBytes.empty()) {
    Log::Error("文本资源错误");
    bundleFailed_ = true;
  } else if (bIsByteCodeLoader) {
    // The .zip makes this the name that LoadScripts looks up at a later start.
    std::string rawName = GetCacheRawName(LuaScriptAssetBundleNameWithSeason() + ".zip");
    if (IsCompiledForGood(rawName)) return;  // and waits for the protocols
    compiler_->Queue({std::move(rawName), {m_ScriptTextBytes.begin(), m_ScriptTextBytes.end()}});
  }
}

// The arguments are taken by value: the routine goes on after LoadVFSAsync has returned and its
// caller's strings may be gone.
Routine LuaManager::LoadVFSCoro(std::string packName, bool bDeleteCache,
                                scenix::Delegate<void()> callback) {
  Log::Info("check load vfs coro " + packName);
  const auto list = GetNewestList();
  // The list may have the pack with or without the .zip, and the checksum is looked up under the
  // listed name.
  const std::string listed =
      list && list->Contains(packName + ".zip") ? packName + ".zip" : packName;
  const std::string fileName = StemOf(packName);
  bool isMapped = false;
  if (HashLists::IsLocalFile(listed) && !bDeleteCache) {
    // An update brings another pack under the same name, so the name alone doesn't tell.
    std::error_code ignored;
    const bool isCurrent = fs::exists(PackFile(fileName), ignored) &&
                           Preferences::GetText(SourceKey(fileName)) == RemoteCheckSum(listed);
    Log::Info("vfs {0} cache {1}", PackFile(fileName), isCurrent ? "found" : "not found");
    if (isCurrent) {
      try {
        // On a failure MapPack has removed the pack, and isMapped stays false, so it is taken from
        // the bundle again.
        co_await MapPack(fileName);
        isMapped = true;
      } catch (const std::exception& error) {
        Log::Error(error.what());
      }
    }
  }
  if (!isMapped) {
    co_await TakePack(packName);
    // Noted after the pack is written: if the routine ends before this, an old note of other
    // content doesn't match and the pack is taken again.
    Preferences::SetText(SourceKey(fileName), RemoteCheckSum(listed));
    co_await MapPack(fileName);
  }
  AssetLoader::UnloadAssetBundle(packName, false);
  if (callback) callback();
}

// Writes the pack that a bundle holds into the pack folder.
Routine LuaManager::TakePack(std::string bundle) {
  // Shared with the callback, which may run after this routine has ended. The optional tells an
  // answer that is null from none at all.
  const auto answer = std::make_shared<std::optional<scenix::Value>>();
  AssetLoader::LoadAssetBundleLoadAllAssetsAsync(
      bundle, [answer](const scenix::Value& assets) { *answer = assets; });
  while (!answer->has_value()) {
    // At the start the script bundle takes its place, if there is one.
    if (luaEnv == nullptr && AreOutOfReach(bundle) &&
        HashLists::GetHashCheck(LuaScriptAssetBundleNameWithSeason())) {
      AssetLoader::UnloadAssetBundle(bundle, false);
      throw scenix::Error("no server gives the script pack " + bundle);
    }
    co_await scenix::NextFrame();
  }
  const scenix::TextAsset* pack = AsText((**answer)[size_t{0}]);
  if (pack == nullptr) throw scenix::Error("bundle " + bundle + " holds no script pack");
  Log::Info("check exec vfs data {0}", pack->GetName());
  // The checksum is taken from the bytes in memory, not from the file, so that MapPack notices
  // what went wrong in writing or later.
  scenix::WriteFileAtomic(PackFile(StemOf(bundle)), pack->GetBytes());
  Preferences::SetText(CheckSumKey(StemOf(bundle)),
                       scenix::ToText(Common::Crc32(pack->GetBytes())));
}

// Comes back when the scripts of the pack can be required. A damaged one is removed, so that it is
// made anew.
Routine LuaManager::MapPack(std::string fileName) {
  try {
    // The runtime trusts byte code: it would end the process over a single wrong bit.
    const std::string checkSum = Preferences::GetText(CheckSumKey(fileName));
    if (checkSum != scenix::ToText(Common::Crc32OfFile(PackFile(fileName)))) {
      throw scenix::Error("the script pack " + fileName + " is damaged");
    }
    ::LuaVFS::LuaVFS::InitAsync(fileName);
    while (!::LuaVFS::LuaVFS::CheckLoadState(fileName)) co_await scenix::NextFrame();
  } catch (const std::exception&) {
    // The error goes on to the caller: LoadVFSCoro turns to the bundle if this was the cached
    // pack, and LoadScripts to the script bundle.
    DropPack(fileName);
    throw;
  }
}

Routine LuaManager::LoadByteCodeCoro(std::string packName, scenix::Delegate<void()> callback) {
  co_await MapPack(StemOf(packName));
  if (callback) callback();
}

void LuaManager::LoadVFSAsync(const std::string& packName,
                              const scenix::Delegate<void()>& callback) {
  StartRoutine(LoadVFSCoro(packName, false, callback));
}

void LuaManager::LoadByteCodeAsync(const std::string& packName,
                                   const scenix::Delegate<void()>& callback) {
  StartRoutine(LoadByteCodeCoro(packName, callback));
}

void LuaManager::AddRKLoader(scenix::Ref<Common::ResKey> resKey) {
  Log::Warning("check addrk " + resKey->GetName());
  if (resKey->GetName().find("exec_pb") != std::string::npos) {
    // With isVFSLoader set, LoadScripts has asked for the protocols as a pack of their own.
    if (!isVFSLoader) AddProtocols(*resKey);
  } else {
    AddScripts(*resKey);
  }
}

void LuaManager::AddProtocols(const Common::ResKey& resKey) {
  // There may be no environment yet; then, as with a missing table, there is nowhere to put the
  // protocols and they are dropped.
  scenix::LuaEnv* environment = LuaEnvironment::GetIfMade();
  const auto protocols =
      environment == nullptr
          ? std::nullopt
          : environment->GetGlobals().Get<scenix::LuaTable>(EssentialPBTableName);
  if (!protocols) {
    Log::Error("the protocols of {0} come before the scripts run", resKey.GetName());
    return;
  }
  for (const auto& [key, value] : resKey.keys) {
    protocols->Set(RemoveBinaryPBPostFix(key), value);
    if (pbCompileInfo) pbCompileInfo->files.emplace_back(key, value);
  }
  // Queues a copy and keeps the original, so a later call queues a pack with all protocols so far.
  // There is nothing to queue unless TakeScriptBundle made pbCompileInfo.
  if (bIsByteCodeLoader && pbCompileInfo) compiler_->Queue(*pbCompileInfo);
}

void LuaManager::AddScripts(const Common::ResKey& resKey) {
  const std::string& name = resKey.GetName();
  const bool isLanguage = name.find("exec_lang") != std::string::npos;
  // The folder matters only for the checksum's lookup; StemOf drops it from the pack's name.
  CompileInfo job{GetCacheRawName((isLanguage ? "lang_exec/" : "") + name + ".asset"), {}};
  for (const auto& [key, value] : resKey.keys) {
    if (!useBytesFile) {
      if (IsBytesFile(key)) continue;
      m_ScriptTextBytes[key] = value;
      job.files.emplace_back(key, value);
    } else if (IsBytesFile(key)) {
      // The bytes file wins in either order: if it comes first, it keeps the other out of the
      // backup; if it comes later, it erases it there.
      const std::string module = RemoveLuaBytesShortPostfix(key);
      m_ScriptTextBytes[module] = value;
      m_backupScriptTextBytes.erase(module);
    } else if (!m_ScriptTextBytes.contains(key)) {
      m_backupScriptTextBytes[key] = value;
    }
  }
  if (bIsByteCodeLoader && !IsCompiledForGood(job.rawName)) compiler_->Queue(std::move(job));
  Log::Warning("check lua file count:{0}", m_ScriptTextBytes.size());
}

}  // namespace Druv::Script
