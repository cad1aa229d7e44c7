/*
 * Rebuilds layouts at once, in Update for its own rectangle and in a routine for a given one.
 */
#include "ui/motion/layout_rebuild_immediate.h"

#include "engine/object/register.h"
#include "engine/ui/layout/layout.h"

namespace global::UI {

scenix::Routine LayoutRebuildImmediate::UpdateLayout(scenix::Ref<scenix::UIRectangle> rect) {
  // Rebuilds and waits at least once, so the flag is never set within the starting frame; without
  // a width the routine goes on.
  do {
    scenix::UILayout::RebuildNow(rect);
    co_await scenix::EndOfFrame();
  } while (rect->GetSize().x == 0);
  bNeedsUpdate = true;
}

void LayoutRebuildImmediate::Update() {
  scenix::UILayout::RebuildNow(GetRectangle());
}

namespace {
using Self = LayoutRebuildImmediate;
const auto kRebuild = scenix::Register<Self, scenix::UIElement>()
                          .Field<&Self::bNeedsUpdate>()
                          .Method<&Self::UpdateLayout>()
                          .Method<&Self::Update>();
}  // namespace

}  // namespace global::UI
