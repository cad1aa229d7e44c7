/*
 * Turns the pages of a book by handing materials to two meshes, the turning page and the one
 * beneath it. OnEnable starts the ring, and OnFlip and OnFlipLast move it on. Stop only changes
 * the state; later calls of OnFlipLast then count the remaining turns, show the last page and lead
 * through Finish to the handler.
 */
#include "ui/images/flip_book_controller.h"

#include "engine/object/register.h"
#include "ui/util/item_at.h"

namespace Druv::UI {

using namespace scenix;

// Call Stop after this, as the state goes back to Flipping here. di_mesh is required; image may be
// missing.
void FlipBookController::OnEnable() {
  state = FlippingState::Flipping;
  loopCount = 0;
  di_mesh->GetSceneObject()->SetActive(true);
  di_index = 0;
  FlipToNext();
  if (image) image->GetSceneObject()->SetActive(true);
}

// Afterwards di_index is the page beneath, which turns next. With three pages and di_index 2, the
// turning mesh gets page 2 and the one beneath gets page 0. There has to be at least one page, as
// their number is the divisor.
void FlipBookController::FlipToNext() {
  mesh->SetSharedMaterial(ItemAt(page_material, di_index, *this));
  di_index = (di_index + 1) % static_cast<int>(page_material.size());
  di_mesh->SetSharedMaterial(page_material[di_index]);
}

void FlipBookController::OnFlip() {
  FlipToNext();
  if (state == FlippingState::Lastpage) Finish();
}

void FlipBookController::OnFlipLast() {
  if (state == FlippingState::Flipping) return FlipToNext();
  if (state == FlippingState::WaitForLast) {
    // With minLoop 2, two more calls turn a page and the third ends the book; with 0 the first one
    // ends it. Stop doesn't reset the count.
    if (loopCount < minLoop) {
      ++loopCount;
      return FlipToNext();
    }
    ShowLastPage();
  }
  Finish();
}

void FlipBookController::Stop(const Delegate<void()>& handler) {
  onFlipEnd = handler;
  state = FlippingState::WaitForLast;
}

// The handler may ask for the next stop.
void FlipBookController::CallBack() {
  if (const auto handler = std::exchange(onFlipEnd, nullptr)) handler();
}

// The turning mesh takes over the page that lay beneath it, so that page stays in view once
// di_mesh is hidden.
void FlipBookController::ShowLastPage() {
  if (mesh && HasItemAt(page_material, di_index)) mesh->SetSharedMaterial(page_material[di_index]);
  if (di_mesh) di_mesh->GetSceneObject()->SetActive(false);
  if (image) image->GetSceneObject()->SetActive(false);
  state = FlippingState::Lastpage;
}

void FlipBookController::Finish() {
  // Going back to Flipping right away keeps another OnFlipLast before the callback from finishing
  // twice.
  state = FlippingState::Flipping;
  StartRoutine(CallBackNextFrame());
}

Routine FlipBookController::CallBackNextFrame() {
  co_await NextFrame();
  CallBack();
}

namespace {
using State = FlipBookController::FlippingState;
const bool kStates = RegisterEnum<State, State::Flipping, State::WaitForLast, State::Lastpage>();
const auto kBook = Register<FlipBookController, Component>()
                       .Field<&FlipBookController::cover_material>()
                       .Field<&FlipBookController::page_material>()
                       .Field<&FlipBookController::mesh>()
                       .Field<&FlipBookController::di_mesh>()
                       .Field<&FlipBookController::minLoop>()
                       .Field<&FlipBookController::di_index>()
                       .Field<&FlipBookController::loopCount>()
                       .Field<&FlipBookController::image>()
                       .Field<&FlipBookController::onFlipEnd>()
                       .Field<&FlipBookController::state>()
                       .Method<&FlipBookController::FlipToNext>()
                       .Method<&FlipBookController::OnFlip>()
                       .Method<&FlipBookController::OnFlipLast>()
                       .Method<&FlipBookController::Stop>()
                       .Method<&FlipBookController::CallBack>();
}  // namespace

}  // namespace Druv::UI
