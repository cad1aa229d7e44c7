#pragma once

#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/scene/scene_object.h"

namespace zerk {

// A scene without any bundles, the main script environment, and clocks that only frames move.
class MiniScene : public testing::Test {
 protected:
  static constexpr double kFrame = 0.0200001;  // one physics step

  MiniScene();
  ~MiniScene() override;

  // Runs a chunk; its failure is the test's. Scripts have these helpers:
  //   Find(path [, class])   an object, or its component
  //   Note(...)              adds a word to what TakeNotes gives
  //   Noting(name, ...)      a table whose functions of these names note "name.function"
  //   Same(got, wanted), Fails(function, text)
  //   Base, Pelvar, TulmG    the namespaces
  static void Lua(std::string_view chunk);
  static std::string TakeNotes();

  // Adds objects to the scene, as a stored scene lists them. They may refer to assets by name.
  void Place(std::string_view objects);
  void AddAsset(std::string_view name, std::string_view stored);
  void AddTemplate(std::string_view name, std::string_view stored);
  void AddText(std::string_view name, std::string_view text);
  // The root of a casual game, "/Game", with these components beside and objects below it.
  void PlaceGame(std::string_view components = {}, std::string_view children = {});

  static void Frames(int count = 1, double seconds = kFrame);
  // What was logged since the last call, but for plain information.
  std::vector<std::string> TakeProblems();

  template <class T>
  static scenix::Ref<T> Find(std::string_view path) {
    return scenix::SceneObject::Find(path)->GetComponent<T>();
  }

  scenix::LogRecorder log;

 private:
  void Keep(std::string_view name, scenix::Ref<scenix::Object> asset);
  scenix::Ref<scenix::Object> FindAsset(std::string_view name) const;

  std::vector<scenix::Ref<scenix::Object>> assets_;
};

}  // namespace zerk
