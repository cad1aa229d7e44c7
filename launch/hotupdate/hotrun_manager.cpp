#include "launch/hotupdate/hotrun_manager.h"

#include "assets/bundles/bundle_addresses.h"
#include "core/config/config.h"
#include "core/config/game_config.h"
#include "core/crypto/aes.h"
#include "core/crypto/signature.h"
#include "engine/asset/package_reader.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/web_request.h"
#include "launch/hotupdate/script_types.h"

namespace global {

using Druv::Common::Aes;
using scenix::Bytes;
using scenix::CodeLoader;
using scenix::Log;

namespace {

constexpr char kTrustedCode[] = "TRUSTED_CODE_SHA256";

bool IsTrusted(const std::string& path, const Bytes& code) {
  const auto packaged = scenix::PackageReader::NameOf(path);
  if (packaged && scenix::WhyOutside(*packaged).empty()) return true;
  const std::string listed = Druv::Base::GameConfig::TryGetString(kTrustedCode).value_or("") + "," +
                             scenix::ToText(Druv::Base::Config::GetConfigValue(kTrustedCode, ""));
  return scenix::ToLower(listed).find(Druv::Common::Sha256(code)) != std::string::npos;
}

}  // namespace

scenix::Ref<HotrunManager> HotrunManager::Instance() {
  if (!_instance) {
    const auto object = scenix::SceneObject::Create("HotrunManager");
    object->KeepAcrossScenes();
    _instance = object->AddComponent<HotrunManager>();
  }
  return _instance;
}

void HotrunManager::LoadMetadataForAOTAssembly(const Bytes& data) try {
  CodeLoader::RegisterMetadata(data);
} catch (const std::exception& error) {
  Log::Error(error.what());
}

void HotrunManager::LoadAssembly(const Bytes& data) try {
  LoadAssemblyForLuaEnv(CodeLoader::LoadAssembly(data));
} catch (const std::exception& error) {
  Log::Error(error.what());
}

void HotrunManager::LoadAssemblyForLuaEnv(
    const scenix::SharedRef<const scenix::Assembly>& assembly) {
  Launch::ShowTypesToScripts(*assembly,
                             [](const std::exception& error) { Log::Error(error.what()); });
  Log::Info("LoadAssemblyForLuaEnv complete!");
}

Bytes HotrunManager::Decryptor(const Bytes& origin, const std::string& abName) {
  return Aes::Decryptor(origin, Druv::Base::BundleAddresses::UpdateConfigEncryptKey(),
                        Aes::IvOfName(abName));
}

void HotrunManager::LoadCasualGameByPath(const std::string& path,
                                         const scenix::Delegate<void()>& completeHandler) {
  StartRoutine(DownloadLoadCasualGame(path, completeHandler));
}

scenix::Routine HotrunManager::DownloadLoadCasualGame(std::string path,
                                                      scenix::Delegate<void()> completeHandler) {
  const auto request = scenix::WebRequest::Send({.url = path});
  co_await request;
  if (const auto error = request->GetError())
    Log::Error(*error);
  else if (!IsTrusted(path, request->GetBody()))
    Log::Error("{0} is not loaded: {1} doesn't have its digest", path, kTrustedCode);
  else
    LoadAssembly(request->GetBody());
  if (completeHandler) completeHandler();
}

const std::vector<const scenix::Class*>& HotrunAOTGenericReference::allTypes() {
  static const std::vector<const scenix::Class*> types = {
      &scenix::SharedClass<std::vector<int32_t>>(), &scenix::SharedClass<std::vector<float>>(),
      &scenix::SharedClass<std::vector<std::string>>(),
      &scenix::SharedClass<scenix::OrderedMap<std::string, std::string>>()};
  return types;
}

namespace {

const auto kManager = scenix::Register<HotrunManager, scenix::Component>()
                          .Property<&HotrunManager::Instance>()
                          .Method<&HotrunManager::LoadMetadataForAOTAssembly>()
                          .Method<&HotrunManager::LoadAssembly>()
                          .Method<&HotrunManager::LoadAssemblyForLuaEnv>()
                          .Method<&HotrunManager::Decryptor>()
                          .Method<&HotrunManager::LoadCasualGameByPath>()
                          .Method<&HotrunManager::DownloadLoadCasualGame>();
const auto kReference =
    scenix::Register<HotrunAOTGenericReference>().Property<&HotrunAOTGenericReference::allTypes>();

}  // namespace

}  // namespace global
