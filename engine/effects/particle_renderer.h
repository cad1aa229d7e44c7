#pragma once

#include "engine/draw/renderer.h"

namespace scenix {

// The materials and the place in the drawing order of the particle system on its object. Particles
// have no places here, so pictures don't show them.
class ParticleRenderer final : public Renderer {};

}  // namespace scenix
