#pragma once

#include <memory>
#include <string_view>

#include "engine/scene/scene_object.h"

namespace zerk::MiniGameBase {

// What gets the callbacks of a LuaContainer. It may be a table of a script.
class ILuaGameObject {
 public:
  virtual ~ILuaGameObject() = default;
  virtual void OnEnable() = 0;
  virtual void OnDisable() = 0;
  virtual void Update() = 0;
  virtual void FixedUpdate() = 0;
  virtual void LateUpdate() = 0;
  virtual void OnDestroy() = 0;
};

// Hands its callbacks on. Errors of OnDisable and OnDestroy are dropped, and so is a table whose
// environment has ended.
class LuaContainer : public scenix::Component {
 public:
  scenix::SharedRef<ILuaGameObject> luaGameObject;

  void BindLuaGameObject(const scenix::SharedRef<ILuaGameObject>& object);

  void OnEnable() override;
  void OnDisable() override;
  void Update() override;
  void FixedUpdate() override;
  void LateUpdate() override;
  void OnDestroy() override;

 private:
  void Forward(void (ILuaGameObject::*callback)());
  void ForwardQuietly(void (ILuaGameObject::*callback)()) noexcept;
};

// Components of an object, or of its child at a path, for scripts. Absent without such a child.
class GameObjectComs {
 public:
  using Object = scenix::Ref<scenix::SceneObject>;

  static scenix::Ref<scenix::Component> RegisterCom(Object go, const scenix::Class& comType,
                                                    std::string_view path = {});
  static scenix::Ref<scenix::Component> AddCom(Object go, const scenix::Class& comType,
                                               std::string_view path = {});
  static scenix::Ref<LuaContainer> GetLuaContainer(Object go);
  static scenix::Ref<LuaContainer> AddOrGetLuaContainer(Object go);
};

}  // namespace zerk::MiniGameBase
