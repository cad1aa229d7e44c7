#pragma once

#include <vector>

#include "engine/scene/component.h"

namespace scenix {

// A component with what decides its turn: the lower rank, then the earlier made.
struct Ranked {
  explicit Ranked(Component& component);
  friend auto operator<=>(const Ranked&, const Ranked&) = default;

  int rank;
  Ref<Component> component;
};

// The components that have one of the frame's callbacks, in the order of their turns. They may
// enter and leave while the callback runs; who enters then has the first turn in the next call.
class Turns {
 public:
  void Enter(Component& component);
  void Leave(Component& component);

  template <auto Callback>
  void Call();

 private:
  struct Turn {
    Ranked order;
    Component* component;  // null once it left
  };
  void Merge();

  std::vector<Turn> turns_;
  std::vector<Turn> entered_;  // since the last call
  bool hasGaps_ = false;
};

// Calls the running components in each frame.
class FrameCallbacks {
 public:
  // For a component that begins or stops to run. Start comes before its first frame callback.
  static void Enter(Component& component);
  static void Leave(Component& component);

 private:
  static void EnterTurns(Component& component);
  static void RunStarts();
  template <auto Callback, class... A>
  static void TellAll(A... arguments);

  static bool EnterFrame();
  static const bool kEntered;
};

}  // namespace scenix
