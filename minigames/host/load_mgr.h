#pragma once

#include <string>

#include "core/runtime/singleton.h"
#include "minigames/host/game_protocol.h"

namespace scenix {
class SceneObject;
class Texture;
}  // namespace scenix

namespace zerk::MiniGameBase {

// How a mini-game asks for its assets. All throw NullReference until the host has given a loader.
class LoadMgr : public Druv::Base::Singleton<LoadMgr> {
 public:
  template <class T>
  using Handler = scenix::Delegate<void(T)>;

  IFGame::Loader loadFunc;

  void Create(IFGame::Loader loader);
  void LoadAsset(const std::string& path, IFGame::Loaded handler);
  // A new copy of the template. It is an Error when something else arrives.
  void LoadPrefab(const std::string& path, Handler<scenix::Ref<scenix::SceneObject>> handler);
  // Absent when something else arrives.
  void LoadTexture2D(const std::string& path, Handler<scenix::Ref<scenix::Texture>> handler);
  // It is an Error when no text asset arrives.
  void LoadText(const std::string& path, Handler<const std::string&> handler);
  void TestLoader(const std::string& path, IFGame::Loaded handler);  // does nothing
};

}  // namespace zerk::MiniGameBase
