#pragma once

#include <vector>

#include "engine/draw/renderer.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

// A book whose pages turn in a ring until it is told to stop. Its animation, or a script, tells it
// of each turn.
class FlipBookController : public scenix::Component {
 public:
  enum class FlippingState { Flipping, WaitForLast, Lastpage };

  void FlipToNext();
  void OnFlip();
  void OnFlipLast();  // the end of a turn
  // `handler` is called once, a frame after the last of `minLoop` further turns.
  void Stop(const scenix::Delegate<void()>& handler);
  void CallBack();

  void OnEnable() override;

  scenix::Ref<scenix::Material> cover_material;
  std::vector<scenix::Ref<scenix::Material>> page_material;
  scenix::Ref<scenix::SkinnedMeshRenderer> mesh;  // the page that turns
  scenix::Ref<scenix::MeshRenderer> di_mesh;      // the one beneath it
  int minLoop = 0;
  int di_index = 0;
  int loopCount = 0;  // turns while waiting to stop, since it was enabled
  scenix::Ref<scenix::UIImage> image;
  scenix::Delegate<void()> onFlipEnd;
  FlippingState state = FlippingState::Flipping;

 private:
  void ShowLastPage();
  void Finish();
  scenix::Routine CallBackNextFrame();
};

}  // namespace Druv::UI
