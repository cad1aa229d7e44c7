/*
 * Turns the end of a lone touch into a tap and offers it to the handlers, newest first. The switch
 * `s_EnableInput` is static, so it holds for all instances at once. It is tested in Update only: a
 * direct call of UpdateTouch or ExcuteOnClick works even while it is off.
 */
#include "battle/playback/layout/battle_input.h"

#include <algorithm>

#include "battle/playback/layout/battle_component_hub.h"
#include "engine/base/guard.h"
#include "engine/device/input.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

void BattleInput::Update() {
  if (s_EnableInput) UpdateTouch();
}

void BattleInput::UpdateTouch() {
  const std::vector<Touch>& touches = Input::GetTouches();
  if (touches.size() == 1 && touches[0].phase == TouchPhase::Ended) {
    ExcuteOnClick(touches[0].position);
  }
}

void BattleInput::ExcuteOnClick(Vector2 position) {
  // A copy, because a handler may register or deregister others while it runs, which would
  // invalidate the iterators. One removed during the tap can still be offered it.
  const std::vector<ClickHandler> handlers = clickHandlers;
  for (auto handler = handlers.rbegin(); handler != handlers.rend(); ++handler) {
    bool isTaken = false;
    // A handler that fails leaves `isTaken` false, so the tap passes to the next one.
    Guard([&] { isTaken = !handler->HasEnded() && (*handler)(position); }, this);
    if (isTaken) return;
  }
}

void BattleInput::RegisterOnClickHandler(const ClickHandler& handler) {
  if (handler) clickHandlers.push_back(handler);
}

// Removes one entry per call, the oldest that is equal, so a handler registered twice needs two
// calls.
void BattleInput::DeregisterOnClickHandler(const ClickHandler& handler) {
  const auto found = std::find(clickHandlers.begin(), clickHandlers.end(), handler);
  if (found != clickHandlers.end()) clickHandlers.erase(found);
}

namespace {
const auto kInput = Register<BattleInput, Component>()
                        .Method<&BattleInput::Update>()
                        .Method<&BattleInput::UpdateTouch>()
                        .Method<&BattleInput::ExcuteOnClick>()
                        .Method<&BattleInput::RegisterOnClickHandler>()
                        .Method<&BattleInput::DeregisterOnClickHandler>()
                        .Field<&BattleInput::s_EnableInput>()
                        .Field<&BattleInput::hub>()
                        .Field<&BattleInput::clickHandlers>();
}  // namespace

}  // namespace Druv::Battle
