#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/object/ref.h"
#include "pools/asset_loader_loader.h"

namespace Druv::Base {

enum class LoadState { NONE = 0, LOADING = 1, LOADED = 2, LOADFAILED = 3, STOP = 4 };

// Copies of one template out of a bundle. GameObjectPool keeps one for each bundle and asset. Main
// thread.
class ObjectPool : public std::enable_shared_from_this<ObjectPool> {
 public:
  using Element = scenix::Ref<scenix::Object>;
  using Action = scenix::Delegate<void(const Element&)>;
  using Callback = scenix::Delegate<void(const Element& obj, bool fromCache)>;

  struct Actions {
    Action onGet;
    Action onRelease;
    scenix::Delegate<void(const Element&, const scenix::SharedRef<ObjectPool>&)> onAdd;
    scenix::Delegate<void(const Element&, const scenix::SharedRef<ObjectPool>&)> onRemove;
  };

  ObjectPool(std::string assetBundleName, std::string assetName, Actions actions);
  void StartLoad(bool autoRelease);

  void Touch();  // a request was accepted
  void Process(const Callback& callback);
  Element Get(bool& bCached);  // absent when there is no template, or it can't be copied
  void Release(const Element& element);

  // Ends the idle copies; with none out, or by force, also gives the template back and answers
  // true.
  bool Clear(bool bDestroy);
  // For a pool whose template was destroyed: ends the idle copies and gives the template back.
  bool ClearCorrupted(bool bDestory);
  bool IsCorrupted() const;
  // Nothing more comes out of it.
  bool IsOver() const {
    return m_LoadState == LoadState::STOP || m_LoadState == LoadState::LOADFAILED;
  }

  LoadState GetLoadState() const;
  const std::string& GetBundleName() const;
  const std::string& GetAssetName() const;

  scenix::Ref<scenix::Object> prefab;
  int32_t countActive = 0;  // accepted requests without those that came back

 private:
  void TakeTemplate(const scenix::Value& asset);
  void EndIdle(bool atOnce);
  void GiveBack(LoadState after);

  std::string m_AssetBundleName;
  std::string m_AssetName;
  Actions actions_;
  std::vector<Element> m_Stack;  // idle copies, the latest last
  scenix::SharedRef<AssetLoader_Loader> assetLoader;
  LoadState m_LoadState = LoadState::NONE;
};

}  // namespace Druv::Base
