/*
 * Keeps what is drawn in two frames, the current one and the one before. Submissions, matrices,
 * passes and blits gather in the current frame; the Input step moves them to the previous one, and
 * the Drawing step drops that just before the cameras draw. Passes with a target of their own are
 * painted when recorded, those for the screen only when PaintScreen is called. Whatever submits,
 * blits or asks for BeforeCameras calls Start, which enters these steps once.
 */
#include "engine/draw/drawing.h"

#include <algorithm>
#include <glm/ext/matrix_clip_space.hpp>
#include <ranges>
#include <utility>

#include <fmt/core.h>

#include "engine/base/guard.h"
#include "engine/device/screen.h"
#include "engine/draw/camera_pass.h"
#include "engine/draw/painter.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// What one frame draws.
struct Frame {
  std::vector<Draw> submitted;
  std::vector<Draw> overlay;
  std::vector<Matrix4> matrices;
  std::vector<Pass> passes;
  std::vector<Blit> blits;
  // Counts from the front of `passes`, so these must be painted in order and only appended to.
  size_t painted = 0;  // of the passes, on the screen
};

Frame current;
Frame previous;  // the screen shows it until the current one is drawn
std::vector<std::vector<Draw>> spare_lists;

// Each pass mostly gets back its own list. Room that a small one has from a large one is given up,
// or in time all lists would have that of the largest.
void Recycle(std::vector<Draw>& list) {
  constexpr size_t kSmall = 64;
  // With 100 draws a list may have room for 400, with 10 for 64; beyond that it is not kept.
  if (list.capacity() > std::max(kSmall, 4 * list.size())) return;
  list.clear();
  spare_lists.push_back(std::move(list));
}

void Empty(Frame& frame) {
  // Spare lists are taken from the back, so returning them in reverse gives the first pass its own
  // list again.
  for (Pass& pass : std::views::reverse(frame.passes)) Recycle(pass.draws);
  frame.submitted.clear();
  frame.overlay.clear();
  frame.matrices.clear();
  frame.passes.clear();
  frame.blits.clear();
  frame.painted = 0;
}

void BeginFrame() {
  Empty(previous);
  std::swap(current, previous);
}

Pass OverlayPass(std::vector<Draw> list) {
  const Vector2 size = Screen::GetSize();
  Pass pass;
  // One unit is one pixel, with the origin in the lower left corner.
  pass.worldToClip = glm::ortho(0.0f, size.x, 0.0f, size.y);
  pass.draws = std::exchange(current.overlay, std::move(list));
  return pass;
}

// The defaults for material and pass repeat those of the declaration and have to change with them.
const auto kDrawing = Register<Drawing>().Method<&Drawing::BlitTo>(Ref<Material>(), -1);

}  // namespace

void Drawing::Start() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  FrameLoop::AddStep(FrameLoop::Phase::Input, &BeginFrame);
  FrameLoop::AddStep(FrameLoop::Phase::Drawing, [] {
    RaiseGuarded(BeforeCameras());
    // Only now, so that listeners of BeforeCameras can still read the last picture, yet before the
    // cameras, which reuse its lists.
    Empty(previous);
    for (const Ref<Camera>& camera : Camera::GetEnabled()) {
      // The hooks of an earlier camera may have ended or disabled this one.
      if (camera && camera->IsActiveAndEnabled()) camera->Render();
    }
    if (!current.overlay.empty()) Record(OverlayPass(TakeSpareList()));
    CameraPass::SettleVisibility();
  });
  FrameLoop::AddStep(FrameLoop::Phase::Reset, [] {
    current = {};
    previous = {};
    spare_lists = {};
  });
}

Event<>& Drawing::BeforeCameras() {
  static Event<> event;
  Start();
  return event;
}

Event<const Camera&, std::vector<Draw>&>& Drawing::Collecting() {
  static Event<const Camera&, std::vector<Draw>&> event;
  return event;
}

void Drawing::Submit(Draw draw) {
  Start();
  current.submitted.push_back(std::move(draw));
}

void Drawing::SubmitInstanced(Draw draw, std::span<const Matrix4> toWorld) {
  // Tested before anything is stored, so a refused call leaves the frame unchanged. Exactly 1023
  // still pass.
  if (toWorld.size() > kMostInstances) {
    throw Error(fmt::format("{} instances don't fit into one draw", toWorld.size()));
  }
  if (toWorld.empty()) return;
  draw.instances = static_cast<int>(toWorld.size());
  // An index, as the shared list may move when it grows: with 5 matrices stored, 3 more give
  // firstMatrix 5 and instances 3.
  draw.firstMatrix = static_cast<int>(current.matrices.size());
  current.matrices.insert(current.matrices.end(), toWorld.begin(), toWorld.end());
  Submit(std::move(draw));
}

void Drawing::SubmitOverlay(Draw draw) {
  Start();
  current.overlay.push_back(std::move(draw));
}

void Drawing::BlitTo(Ref<Texture> source, Ref<RenderTarget> destination, Ref<Material> material,
                     int pass) {
  Start();
  RenderTarget& target = destination ? *destination : RenderTarget::GetScreen();
  if (source)
    target.Draw(*source);
  else
    target.Discard();
  Blit blit{source, destination, {target.GetWidth(), target.GetHeight()}, material, pass, {}, {}};
  if (material) {
    // Copies the values, since the material may change before somebody reads the blit.
    blit.properties = *material;
    blit.keywords = material->keywords;
  }
  current.blits.push_back(std::move(blit));
}

// The span points into a growing list, so the next Submit may invalidate it.
std::span<const Draw> Drawing::GetSubmitted() noexcept {
  return current.submitted;
}
std::span<const Pass> Drawing::GetPasses() noexcept {
  return current.passes;
}
std::span<const Blit> Drawing::GetBlits() noexcept {
  return current.blits;
}
// Looks into the current frame's matrices, so a draw kept from an earlier frame would get the
// wrong ones.
std::span<const Matrix4> Drawing::GetMatrices(const Draw& draw) noexcept {
  return MatricesOf(draw, current.matrices);
}

std::vector<Draw> Drawing::TakeSpareList() noexcept {
  if (spare_lists.empty()) return {};
  std::vector<Draw> list = std::move(spare_lists.back());
  spare_lists.pop_back();
  return list;
}

void Drawing::Record(Pass pass) {
  if (pass.target) Paint(pass, current.matrices, *pass.target);
  current.passes.push_back(std::move(pass));
}

void Drawing::PaintScreen(RenderTarget& screen) {
  for (Frame* frame : {&previous, &current}) {
    while (frame->painted < frame->passes.size()) {
      // Counted before it is painted, so no pass is painted twice. After two of three passes, the
      // next call paints only the third.
      const Pass& pass = frame->passes[frame->painted++];
      if (pass.target.GetInstanceId() == 0) Paint(pass, frame->matrices, screen);
    }
  }
}

}  // namespace scenix
