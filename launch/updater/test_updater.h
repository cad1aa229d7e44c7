/*
 * Gives the updater's tests a game that starts at the scene "update" and notes the error codes
 * raised on the way. Begin opens the scene and starts a fresh list of errors; Update and Idle
 * build on it, one for a whole run and one for the bare component. Finish needs an updater in the
 * scene, so one of them has to come first.
 */
#pragma once

#include "engine/scene/scene_object.h"
#include "launch/test_launch_game.h"
#include "launch/updater/assets_updator.h"

namespace Launch {

// The game from the scene "update" on.
class UpdaterTest : public LaunchGame {
 protected:
  using U = global::AssetsUpdator;

  using LaunchGame::LaunchGame;
  // OnError is static and outlives the fixture, while the handler holds this.
  ~UpdaterTest() override { U::OnError.Remove(noteError_); }

  void Begin() {
    Open("update");
    errors.clear();
    // Begin may be called several times in a test; without the removal an error would be noted
    // once per call.
    U::OnError.Remove(noteError_);
    U::OnError.Add(noteError_);
  }
  // A whole run. False when it doesn't complete.
  bool Update(double pace = kSlow) {
    Begin();
    return RunUntilScene("start1", pace);
  }
  // The component, without a run.
  U& Idle() {
    Begin();
    U::first = false;
    RunUntilScene("update");
    return *Updater();
  }
  static scenix::Ref<U> Updater() { return scenix::SceneObject::FindComponent<U>(); }
  static bool Finish(scenix::Routine routine) {
    const scenix::RoutineHandle running = Updater()->StartRoutine(std::move(routine));
    return RunUntil([&] { return !running.IsRunning(); }, kQuick);
  }

  std::vector<U::ErrCode> errors;

 private:
  // Kept as one constant object so that the same delegate is passed to both Add and Remove.
  const scenix::Delegate<void(U::ErrCode, const std::string&)> noteError_ =
      [this](U::ErrCode code, const std::string&) { errors.push_back(code); };
};

}  // namespace Launch
