/*
 * Adds speed times the frame's time to a texture offset and writes the sum to the material, from
 * the offset that Start found and OnDisable writes back.
 */
#include "minigames/effects/uv_scroller.h"

#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar::Morvex {

void UvScroller::Start() {
  initOffset = offset = targetMaterial->GetMainTextureOffset();
}

void UvScroller::Update() {
  offset += scenix::Vector2(speedX, speedY) * scenix::Time::Delta();
  targetMaterial->SetMainTextureOffset(offset);
}

void UvScroller::OnDisable() {
  // initOffset is empty until Start has run, so a disable before that writes nothing.
  if (targetMaterial && initOffset) targetMaterial->SetMainTextureOffset(*initOffset);
}

namespace {
const auto kScroller = scenix::Register<UvScroller, scenix::Component>()
                           .Field<&UvScroller::targetMaterial>()
                           .Field<&UvScroller::speedX>()
                           .Field<&UvScroller::speedY>();
}

}  // namespace CasualGame::lib_Pelvar::Morvex
