#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/scene/scene_object.h"
#include "minigames/casualgame/root/tulm_behv.h"

namespace scenix {
class Camera;
}

namespace CasualGame::lib_Pelvar::TulmG {

class DelegateMgr;
class TulmGamePath;

// Marks a level, for scripts.
class TulmLevel : public TulmBehv {
 public:
  std::string levelPrefix = "level";
  int32_t levelIndex = 0;
};

struct PlayerData {
  bool isCompletedTutorialOne = false;
};

// The root of a casual game's scene: it knows the managers, tells when all of them are ready, and
// holds the function with which the scripts make their side of each object. Its static operations
// are those of the current root; without one they do nothing and give nothing. Main thread.
class TulmGame : public TulmBehv {
 public:
  using Manager = scenix::Ref<scenix::Component>;
  using Action = scenix::Delegate<void()>;
  using ObjectRef = scenix::Ref<scenix::Object>;
  using Parent = scenix::Ref<scenix::Transform>;
  enum class PlayModeChange { EnteredEditMode, ExitingEditMode, EnteredPlayMode, ExitingPlayMode };

  static inline scenix::Ref<TulmGame> Instance;
  static inline bool IsInited = false;                                // until the root ends
  static inline scenix::Event<PlayModeChange> onPlayModeStateChange;  // raised by editing tools

  scenix::Ref<TulmG::TulmGamePath> TulmGamePath;
  bool debugMgr = false;  // the registry logs its steps
  std::string Language;
  // For scripts.
  bool asyncInited = false;
  int32_t levelIndex = 0;
  scenix::Ref<TulmLevel> curSceneLevel;
  scenix::Ref<TulmLevel> curLevel;
  scenix::Ref<scenix::Camera> _mainCam;
  scenix::Ref<scenix::Camera> uiCam;
  // The scripts set it before the scene is inited.
  scenix::Delegate<void(ObjectRef)> createLuaComponentDel;

  void SetAsInstance();
  void SetInstanceAsNull();
  virtual bool isAysncInit() const;
  static bool DebugMgr();
  static bool ApplicationIsQuitting();
  std::optional<std::string> gameName() const;
  scenix::Ref<scenix::Camera> mainCam();  // the engine's, unless one is set
  void SetMainCam(scenix::Ref<scenix::Camera> camera);
  void CreateLuaComponent(ObjectRef go);
  static void DestroyTulm(scenix::Ref<scenix::SceneObject> obj);

  // --- Getting ready. Actions wait for SetInited, and run at once after it.
  static void RegisterOnAsyncInited(Action a);
  static void SetInited();
  static bool IsAllAysncInited();
  static void SetInitBool(Manager singleton, bool bo);

  // --- Managers, by the short name of their class unless another is given. A name that is taken
  // keeps its manager, which is then the result.
  static void AddMgr(const scenix::Class& t, Manager obj);
  static Manager AddMgr(const scenix::Class& t);  // a new one, on a new object below the root
  static Manager AddMgr(Manager tt);
  static Manager AddMgrByName(Manager tt, const std::string& name);
  // One that is only found at or below the root is registered now. Throws Error when a manager of
  // another class has the name.
  static Manager GetMgr(const scenix::Class& t);
  static Manager GetMgrByName(std::string_view name);
  static bool RemoveMgr(const scenix::Class& t);  // and ends its object

  template <class T>
  static scenix::Ref<T> GetMgr() {
    return static_cast<T*>(GetMgr(scenix::ClassOf<T>()).Get());
  }

  // --- The scene's TulmPoolMgr and TulmAsyncPoolMgr. Without that manager nothing happens.
  static void WarmPool(const std::string& poolName, ObjectRef prefab, int32_t size = 2);
  static void AddNewObjectPool(const std::string& poolName, scenix::Ref<scenix::SceneObject> newGo,
                               int32_t size = 1);
  static void AddNewObjectAsyncPool(const std::string& poolName,
                                    scenix::Ref<scenix::SceneObject> newGo, int32_t size = 1);
  static ObjectRef PoolObject(const std::string& poolName, Parent parent = {},
                              bool normalize = true);
  static ObjectRef PoolObject(const std::string& poolName, const scenix::Vector3& position,
                              const scenix::Quaternion& rotation, Parent parent = {});
  // These two give the instance's component of the class.
  static ObjectRef PoolObject(const scenix::Class& t, const std::string& poolName, Parent parent);
  static ObjectRef PoolObject(const scenix::Class& t, const std::string& poolName,
                              const scenix::Vector3& position, const scenix::Quaternion& rotation,
                              Parent parent);
  static void PoolObjectAsync(const std::string& poolName,
                              scenix::Delegate<void(ObjectRef)> callback, Parent parent = {},
                              bool normalize = true);
  static void PoolObjectAsync(const std::string& poolName, const scenix::Vector3& position,
                              const scenix::Quaternion& rotation, Parent parent,
                              scenix::Delegate<void(ObjectRef)> callback);
  static void ReturnObject(ObjectRef clone, bool returnToPool = true, bool reparent = true);
  static void ReturnObjectAsync(ObjectRef clone, bool returnToPool = true, bool reparent = true);
  // For returning an object later, unless it went back before: a second return would destroy it, or
  // take it from its next user.
  class Loan {
   public:
    Loan() = default;
    explicit Loan(ObjectRef clone);
    void Return(bool reparent = true);  // once

   private:
    ObjectRef clone_;
    std::optional<int64_t> use_;
  };
  // The same after seconds of game time.
  static scenix::Routine ReturnObjectAfter(ObjectRef clone, float seconds);
  static bool InPool(const std::string& poolName);
  static bool InAsyncPool(const std::string& poolName);
  static int32_t GetAsyncPoolVersion();

  // --- The scene's DelegateMgr, which is looked for once. Without it there is a warning.
  static void SubAcion(scenix::Ref<TulmBehv> suber, Action action,
                       const std::optional<std::string>& key, ObjectRef targerId = {});
  static void UnSubAction(scenix::Ref<TulmBehv> suber, Action action,
                          const std::optional<std::string>& key, ObjectRef targerId = {});
  static void FireAction(const std::optional<std::string>& key, ObjectRef targerId = {});
  static void UnSubAll(scenix::Ref<TulmBehv> suber);

  void Awake() override;
  void OnApplicationQuit() override;
  void OnDestroy() override;

  bool _applicationIsQuitting = false;
  scenix::OrderedMap<std::string, Manager> mgrDict;
  std::vector<std::string> mgrNameList;
  scenix::OrderedMap<Manager, bool> initDict;  // the managers that are waited for
  static inline scenix::Event<> onInited;

 private:
  // False, after a log line where one is due, when the name is taken.
  bool IsFree(std::string_view key, std::string_view shownAs, bool warns) const;
  void Enter(std::string_view key, const Manager& manager);
  Manager EnterAndName(std::string_view key, const Manager& manager);
  static scenix::Ref<DelegateMgr> FindEventBus();
  void Quit();

  scenix::Ref<DelegateMgr> delegateMgr;
  bool triedGetDelegateMgr = false;
};

}  // namespace CasualGame::lib_Pelvar::TulmG

namespace CasualGame::lib_Pelvar {

// Starts a casual game's scene, from the object of its root: registers the active managers, and
// marks the scene inited in the frame after all of them are ready.
class TulmGameEntry : public scenix::Component {
 public:
  void Awake() override;
  void Start() override;

 private:
  scenix::Routine StartUp();
};

}  // namespace CasualGame::lib_Pelvar
