/*
 * Finds the path asset of the current casual game and registers both asset classes with their
 * fields. Instance() decides anew at each call: the static instance comes first, then the asset
 * held by the current TulmGame. SetInstance() and that second case both write _Instance. The two
 * constants further down are namespace-scope objects, so initialising them carries out the
 * registration.
 */
#include "minigames/casualgame/root/tulm_game_path.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar::TulmG {

// Returns instance without touching _Instance. Only when instance is empty does it take the root's
// asset, and it stores that in _Instance on the way out, so a mere read can change the field. With
// neither at hand the result is an empty Ref, which callers must test before they use it.
scenix::Ref<TulmGamePath> TulmGamePath::Instance() {
  if (instance) return instance;
  if (TulmGame::Instance) return _Instance = TulmGame::Instance->TulmGamePath;
  scenix::Log::Info("TulmGame.Instance null, 打包运行时可能会有问题");
  return nullptr;
}

// Writes _Instance alone; instance, which the getter looks at first, keeps its value.
void TulmGamePath::SetInstance(scenix::Ref<TulmGamePath> path) {
  _Instance = path;
}

namespace {

// A folder added to the class needs its line here as well, or the registration does not list it.
const auto kPlugin = scenix::Register<TulmPlugin, scenix::DataAsset>()
                         .Field<&TulmPlugin::description>()
                         .Field<&TulmPlugin::pluginName>()
                         .Field<&TulmPlugin::pluginPath>()
                         .Field<&TulmPlugin::artFolderCur>()
                         .Field<&TulmPlugin::artFolderTar>()
                         .Field<&TulmPlugin::dataFolderCur>()
                         .Field<&TulmPlugin::dataFolderTar>()
                         .Field<&TulmPlugin::luaFolderCur>()
                         .Field<&TulmPlugin::luaFolderTar>()
                         .Field<&TulmPlugin::matFolderCur>()
                         .Field<&TulmPlugin::matFolderTar>()
                         .Field<&TulmPlugin::otherFolderCur>()
                         .Field<&TulmPlugin::otherFolderTar>()
                         .Field<&TulmPlugin::prefabFolderCur>()
                         .Field<&TulmPlugin::prefabFolderTar>()
                         .Field<&TulmPlugin::scriptFolderCur>()
                         .Field<&TulmPlugin::scriptFolderTar>()
                         .Field<&TulmPlugin::shaderFolderCur>()
                         .Field<&TulmPlugin::shaderFolderTar>();

// Art to Shader are compile-time constants, so they go in without a setter. Instance is the
// property made of the two functions above, whereas instance and _Instance are plain static
// fields: a write to either goes past SetInstance().
const auto kPath = scenix::Register<TulmGamePath, scenix::DataAsset>()
                       .Constant<&TulmGamePath::Art>()
                       .Constant<&TulmGamePath::Data>()
                       .Constant<&TulmGamePath::Lua>()
                       .Constant<&TulmGamePath::Mat>()
                       .Constant<&TulmGamePath::Other>()
                       .Constant<&TulmGamePath::Prefab>()
                       .Constant<&TulmGamePath::Script>()
                       .Constant<&TulmGamePath::Shader>()
                       .Property<&TulmGamePath::Instance, &TulmGamePath::SetInstance>()
                       .Field<&TulmGamePath::instance>()
                       .Field<&TulmGamePath::_Instance>()
                       .Field<&TulmGamePath::GameNameStatic>()
                       .Field<&TulmGamePath::gameName>()
                       .Field<&TulmGamePath::gamePath>()
                       .Field<&TulmGamePath::artPath>()
                       .Field<&TulmGamePath::dataPath>()
                       .Field<&TulmGamePath::luaPath>()
                       .Field<&TulmGamePath::matPath>()
                       .Field<&TulmGamePath::otherPath>()
                       .Field<&TulmGamePath::prefabPath>()
                       .Field<&TulmGamePath::scriptPath>()
                       .Field<&TulmGamePath::shaderPath>()
                       .Field<&TulmGamePath::PoolReferSo>()
                       .Field<&TulmGamePath::savePath>()
                       .Field<&TulmGamePath::FolderPath>()
                       .Field<&TulmGamePath::AssetBundlePrefix>()
                       .Field<&TulmGamePath::softShadowHiddenFolder>()
                       .Field<&TulmGamePath::softShadowUIFolder>()
                       .Field<&TulmGamePath::plugins>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG
