// The picture behind the update scene.
#include <filesystem>

#include "engine/base/file.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/ui/graphics/image.h"
#include "engine/web/web_request.h"
#include "launch/fetch/picture.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/launch_ui.h"
#include "launch/updater/assets_updator.h"

namespace global {

using scenix::Format;
using scenix::Preferences;
using scenix::Ref;
using scenix::Routine;
using scenix::SceneObject;
using U = AssetsUpdator;

namespace {

// Does nothing without a target or without an image component on it, so callers may pass the
// result of Find unchecked. The image is enabled last, when it already has its new picture.
void Show(const Ref<SceneObject>& target, const Ref<scenix::Texture>& picture) {
  const auto image = target ? target->GetComponent<scenix::UIRawImage>() : nullptr;
  if (!image) return;
  image->SetTexture(picture);
  image->SetEnabled(true);
}

// False when the shipped picture has to do.
bool LoadSeasonPicture(const std::string& path, Ref<scenix::Texture>& picture) try {
  if (!std::filesystem::exists(path)) {
    U::Log(
        "LoadPersistentBg22: persistentBgPath not found，use streamingAssetsBg! persistentBgPath=" +
        path);
    return false;
  }
  const scenix::Bytes file = scenix::ReadFile(path);
  U::Log(Format("LoadPersistentBg: fileData.Length={0}", file.size()));
  const bool isLoaded = Launch::LoadPicture(picture, file);
  U::Log(Format("LoadPersistentBg: texture.width={0} texture.height={1}", picture->GetWidth(),
                picture->GetHeight()));
  if (!isLoaded) U::LogError("LoadPersistentBg: 无法加载图片数据: " + path);
  return isLoaded;
} catch (const std::exception& error) {
  // An unreadable file is logged and reported like a missing one, so the caller shows the shipped
  // picture and the update scene isn't stopped.
  U::LogError("LoadPersistentBg: 读取文件失败: " + path + ", 错误: " + error.what());
  return false;
}

}  // namespace

// Chooses by the mark saved for the last world: for world 12 the preference is
// "split_ser_res_se_mark_12". Without a mark the shipped picture is shown.
Routine U::LoadLoadingBg(std::string prefFile, std::string imgPath) {
  Log("LoadLoadingBg: usePersistentBg");
  const int32_t world = Preferences::GetInt("worldid");
  const std::string mark = Preferences::GetText(Format("split_ser_res_se_mark_{0}", world));
  Log(Format("LoadLoadingBg: curSeMark={0} lastworldId={1}", mark, world));
  if (mark.empty()) {
    co_await loadStreamingAssetsBg(prefFile, imgPath);
  } else {
    co_await LoadPersistentBg(mark, prefFile, imgPath);
  }
}

Routine U::LoadPersistentBg(std::string seMark, std::string prefFile, std::string imgPath) {
  // Mark "3" gives loadingbg_season_3.png, or loadingbg_season_3_width.png if prefFile contains
  // "Width" with a capital W.
  const bool isWide = prefFile.find("Width") != std::string::npos;
  const std::string name =
      "ui/texture/SeasonLoading/loadingbg_season_" + seMark + (isWide ? "_width.png" : ".png");
  const std::string path = PersistentFolder() + name;
  Log("LoadPersistentBg: persistentBgPath=" + path);
  // The mark is part of the path, so the name is checked to stay inside the folder before the file
  // is touched. Either failure leads to the shipped picture.
  if (!scenix::WhyOutside(name).empty() || !LoadSeasonPicture(path, background_)) {
    co_await loadStreamingAssetsBg(prefFile, imgPath);
    co_return;
  }
  Log("LoadPersistentBg: texture.LoadImage success");
  const auto target = SceneObject::Find(imgPath);
  Log("LoadPersistentBg: loginBg=" + (target ? target->GetName() : ""));
  // The scene may lack the object. The picture is then loaded into background_ but not shown.
  if (!target) co_return;
  Log("LoadPersistentBg: loginBg not null");
  Show(target, background_);
}

Routine U::loadStreamingAssetsBg(std::string prefFile, std::string imgPath) {
  // With a launcher present its picture is used, and both arguments are ignored.
  if (HybridLoadBg()) co_return;
  if (prefFile.empty()) prefFile = Launch::kShippedPictureName;
  if (imgPath.empty()) imgPath = kBackgroundPath;
  // A name with "://" is already a full address and is requested as it is. Any other is taken
  // relative to the package's folder.
  const bool isAddress = prefFile.find("://") != std::string::npos;
  const Request request = scenix::WebRequest::Send(
      {.url = isAddress ? prefFile : scenix::Device::StreamingAssetsPath() + "/" + prefFile});
  co_await request;
  // A failed request or a body that is no picture is only logged, and Show isn't called, so the
  // image keeps what it had.
  if (request->GetError())
    LogError(*request->GetError());
  else if (Launch::LoadPicture(background_, request->GetBody()))
    Show(SceneObject::Find(imgPath), background_);
  else
    LogError(request->GetUrl() + " is no picture");
}

// True means that a launcher exists, not that a picture was shown: Show may have found no image,
// and the caller still loads nothing else.
bool U::HybridLoadBg() {
  const auto launcher = Launch::LaunchMgr::Ins;
  if (!launcher) return false;
  Show(SceneObject::Find(kBackgroundPath), launcher->LaunchUI->GetBackground());
  return true;
}

}  // namespace global
