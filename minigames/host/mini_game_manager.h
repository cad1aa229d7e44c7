#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/component.h"
#include "minigames/host/game_protocol.h"

namespace MiniGame::Preload {

// The host of one mini-game. When the preloader has the manifest, it takes the game from the static
// "Instance" of the entry class and opens it; when the game sends "Finish", it closes it and ends
// its own object. An entry class may have the static methods InitEvent and CloseEvent, which are
// called before and after. Main thread.
class MiniGameManager : public scenix::Component {
 public:
  static inline scenix::Ref<MiniGameManager> Instance;
  // The short or full name of the entry class; the manifest is named after it.
  static inline std::string MiniGameEnterCSharp;

  std::string MiniGameEnterLua;
  scenix::SharedRef<zerk::IFGame> miniGameCtr;
  scenix::Delegate<void()> loadGameFinish;  // called at the host's end, however that comes
  int32_t levelId = 1;                      // of the next opening

  // MiniGameEnterCSharp, which gets its default here.
  static const std::string& GetEntryName();
  // Null when there is no such class.
  const scenix::Class* MiniGameEnterCSharpType();
  // The game in a static member of the class or of the nearest base that has one; else null.
  scenix::SharedRef<zerk::IFGame> GetProperty(const scenix::Class* type,
                                              std::string_view propertyName);

  void InitGame();
  void InitLoadMgr();

  // What the game is handed. Load gives the first asset of one of the mini-game's bundles.
  void Load(const std::string& assetBundleName, zerk::IFGame::Loaded cb);
  void OnMessage(const std::string& eventname, const scenix::ValueList& args);

  // Switches the pointer input and the camera of the start-up screen.
  static void SetUpdateCanvasActive(bool active);
  scenix::Routine WaitHideLoadCanvas();
  static void Print(const scenix::ValueList& args);

  // For editing tools, which fill in the name of a file.
  void OnMiniGameEnterCSharpChange();
  void OnMiniGameEnterLuaChange();

  void Awake() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void CallEntry(std::string_view method);

  const scenix::Class* miniGameEnterCSharpType = nullptr;
  bool isFinished_ = false;
};

}  // namespace MiniGame::Preload
