/*
 * Keeps asking and changing apart: a left click or a submit ends in InternalToggle, which raises
 * onValueWillChanged with the opposite value and leaves m_IsOn alone. The change comes when a
 * listener or other code calls Set or SetOn, which moves the knob and has PlayEffect bring the
 * mark in line.
 */
#include "ui/buttons/pre_heat_toggle.h"

#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

using namespace scenix;

namespace {
constexpr float kFadeSeconds = 0.1f;
}  // namespace

bool PreHeatToggle::IsOn() const {
  return m_IsOn;
}

void PreHeatToggle::SetOn(bool value) {
  Set(value);
}

void PreHeatToggle::Set(bool value, bool /*sendCallback*/) {
  // The knob moves by a step, not to a place, so a value that is already set must stop here. With
  // the default offset a knob at x 100 goes to 137 for on and back to 100 for off; a second on
  // would take it to 174.
  if (value == m_IsOn || !switchImage) return;
  Transform& knob = *switchImage->GetTransform();
  knob.SetPosition(knob.GetPosition() + (value ? offset : -offset));
  // Must come before PlayEffect, which reads m_IsOn to choose the alpha.
  m_IsOn = value;
  PlayEffect(toggleTransition == ToggleTransition::None);
}

void PreHeatToggle::PlayEffect(bool instant) {
  if (graphic) graphic->CrossFadeAlpha(m_IsOn ? 1 : 0, instant ? 0 : kFadeSeconds);
}

void PreHeatToggle::InternalToggle() {
  if (IsUsable()) Raise(onValueWillChanged, !m_IsOn);
}

void PreHeatToggle::Rebuild(int) {}
void PreHeatToggle::LayoutComplete() {}
void PreHeatToggle::GraphicUpdateComplete() {}

void PreHeatToggle::OnDidApplyAnimationProperties() {
  if (!graphic) return;
  const bool isVisible = !Approximately(graphic->GetTint().a, 0);
  // m_IsOn first goes back to what the mark shows, since Set ignores a value that is already
  // there. If a clip wrote true while the mark's alpha is 0, m_IsOn becomes false and Set(true)
  // then moves the knob and shows the mark.
  if (std::exchange(m_IsOn, isVisible) != isVisible) Set(!isVisible);
}

void PreHeatToggle::OnPointerClick(const PointerData& eventData) {
  if (eventData->button == PointerButton::Left) InternalToggle();
}

void PreHeatToggle::OnSubmit(const PointerData&) {
  InternalToggle();
}

void PreHeatToggle::OnEnable() {
  UISelectable::OnEnable();
  // Sets the mark alone; the knob must already be laid out to suit the stored m_IsOn.
  PlayEffect(true);
}

void PreHeatToggle::Start() {
  PlayEffect(true);
}

namespace {
using Transition = PreHeatToggle::ToggleTransition;
const bool kTransitions = RegisterEnum<Transition, Transition::None, Transition::Fade>();
const auto kPreHeatToggle = Register<PreHeatToggle, UISelectable>()
                                .Field<&PreHeatToggle::toggleTransition>()
                                .Field<&PreHeatToggle::graphic>()
                                .Field<&PreHeatToggle::switchImage>()
                                .Field<&PreHeatToggle::offset>()
                                .Field<&PreHeatToggle::m_IsOn>()
                                .Field<&PreHeatToggle::onValueWillChanged>()
                                .Stored()
                                .Property<&PreHeatToggle::IsOn, &PreHeatToggle::SetOn>("isOn")
                                .Method<&PreHeatToggle::Set>(true)
                                .Method<&PreHeatToggle::PlayEffect>()
                                .Method<&PreHeatToggle::InternalToggle>()
                                .Method<&PreHeatToggle::Rebuild>()
                                .Method<&PreHeatToggle::LayoutComplete>()
                                .Method<&PreHeatToggle::GraphicUpdateComplete>()
                                .Method<&PreHeatToggle::OnDidApplyAnimationProperties>()
                                .Method<&PreHeatToggle::OnPointerClick>()
                                .Method<&PreHeatToggle::OnSubmit>();
}  // namespace

}  // namespace Druv::UI
