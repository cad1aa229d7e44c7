/*
 * Static initialisers register each animation holder and its fields for scripts when the program
 * starts. TulmClipTransition also looks clips up by name, which relies on OnLoaded having let the
 * dictionary rebuild its entries from what was stored.
 */
#include "minigames/casualgame/animation/holders.h"

namespace CasualGame::lib_Pelvar::Helper {

using scenix::Component;
using scenix::Register;

std::optional<ClipWithRootMotion> TulmClipTransition::GetByName(const std::string& clipName) const {
  // Gives a copy, so changing the result leaves the stored clip alone. Empty for a null
  // dictionary.
  return clipDict ? clipDict->TryGetValue(clipName) : std::nullopt;
}

void TulmClipTransition::OnLoaded() {
  if (clipDict) clipDict->OnAfterDeserialize();
}

namespace {

const auto kClip = Register<ClipWithRootMotion>()
                       .Field<&ClipWithRootMotion::clip>()
                       .Field<&ClipWithRootMotion::localPosition>()
                       .Field<&ClipWithRootMotion::localEulerAngles>();
const bool kClips = TulmClipTransition::Clips::RegisterAs(
    "CasualGame.lib_Pelvar.TulmG.UDictionary<string,ClipWithRootMotion>");
const auto kClipHolder = Register<TulmClipTransition, Component>()
                             .Field<&TulmClipTransition::clipDict>()
                             .Stored()
                             .Method<&TulmClipTransition::GetByName>();
const auto kTransition =
    Register<TulmITransition, Component>().Field<&TulmITransition::transition>();
const auto kRefers = Register<TulmListRefer, Component>().Field<&TulmListRefer::refers>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::Helper
