#pragma once

#include "engine/draw/property_block.h"
#include "engine/scene/component.h"

namespace global {

// The ids of the values of the material that draws the edges of regions.
struct RegionTexBake_ShaderParams {
  static const int32_t _REdgeWidth, _BEdgeWidth, _GEdgeWidth, _Offset, _GEdgeTex, _BlurSize, _Scale,
      _EnableBicubic, _AlphaTex, _HasAlphaChannel;
};

// Marks the object that region textures are exported from.
class RegionTexExporter : public scenix::Component {};

}  // namespace global
