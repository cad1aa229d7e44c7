#include "tools/diagnostics/game_object_life.h"

#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace global {

using namespace scenix;

void GameObjectLifeTest::Awake() {
  Tell("Awake");
}

void GameObjectLifeTest::Start() {
  Tell("Start");
}

void GameObjectLifeTest::OnEnable() {
  startTime = Time::Now();
  Tell(Format("OnEnable;  startTime:{0}", startTime));
}

void GameObjectLifeTest::OnDisable() {
  Tell(Format("OnDisable;  durTimer:{0}", Time::Now() - startTime));
}

void GameObjectLifeTest::OnBecameVisible() {
  Tell("OnBecameVisible");
}

void GameObjectLifeTest::OnBecameInvisible() {
  Tell("OnBecameInvisible");
}

void GameObjectLifeTest::OnDestroy() {
  Tell("OnDestroy");
}

void GameObjectLifeTest::Tell(std::string_view event) const {
  Log::Warning("GameObjectLifeTest----name:{0};event:{1}", GetName(), event);
}

namespace {
const auto kGameObjectLifeTest = Register<GameObjectLifeTest, Component>();
}  // namespace

}  // namespace global
