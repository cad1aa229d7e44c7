/*
 * Collects the developer texts of one frame: the first call of Pass hooks RunPass into the drawing
 * phase, and RunPass empties the list before it raises the event whose listeners refill it through
 * Label.
 */
#include "engine/ui/immediate.h"

#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/frame/frame_loop.h"

namespace scenix {

namespace {

std::vector<ImmediateLabel> labels;

void RunPass() {
  labels.clear();
  RaiseGuarded(Immediate::Pass());
}

}  // namespace

Event<>& Immediate::Pass() {
  static Event<> event = (FrameLoop::AddStep(FrameLoop::Phase::Drawing, &RunPass), Event<>());
  return event;
}

void Immediate::Label(const Rect& place, std::string text, const ImmediateStyle& style) {
  labels.push_back({place, std::move(text), style});
}

std::span<const ImmediateLabel> Immediate::GetLabels() noexcept {
  return labels;
}

}  // namespace scenix
