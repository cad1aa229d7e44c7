#include "engine/animation/animated.h"

#include <vector>

#include "engine/base/guard.h"
#include "engine/frame/frame_loop.h"

namespace scenix {

namespace {
std::vector<Animated*> stages[3];  // null for one that has left
}

void Animated::OnEnable() {
  static_assert(std::size(stages) == static_cast<size_t>(Stage::Count));
  std::vector<Animated*>& turns = stages[static_cast<size_t>(stage_)];
  turn_ = turns.size();
  turns.push_back(this);
}

void Animated::OnDisable() {
  stages[static_cast<size_t>(stage_)][turn_] = nullptr;
}

void Animated::AdvanceAll() {
  for (std::vector<Animated*>& turns : stages) {
    if (std::erase(turns, nullptr) != 0) {
      for (size_t i = 0; i < turns.size(); ++i) turns[i]->turn_ = i;
    }
    // Who enters meanwhile has the first turn in the next frame, so nobody has two.
    for (size_t i = 0, count = turns.size(); i < count; ++i) {
      if (Animated* each = turns[i]) Guard([each] { each->Advance(); }, each);
    }
  }
}

const bool Animated::kEntered =
    (FrameLoop::AddStep(FrameLoop::Phase::Animation, &Animated::AdvanceAll), true);

}  // namespace scenix
