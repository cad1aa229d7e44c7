/*
 * Looks up the ids of the baking shader's properties once, while statics are initialized, and
 * registers their holder and the exporter component with the engine.
 */
#include "tools/baking/region_tex.h"

#include "engine/object/register.h"

namespace global {

using namespace scenix;
using Params = RegionTexBake_ShaderParams;

// Each string has to match the property's name in the shader exactly. Until these initializers
// have run the ids are 0, which a static initializer in another source file may still see.
const int32_t Params::_REdgeWidth = ShaderProperty("_REdgeWidth").id;
const int32_t Params::_BEdgeWidth = ShaderProperty("_BEdgeWidth").id;
const int32_t Params::_GEdgeWidth = ShaderProperty("_GEdgeWidth").id;
const int32_t Params::_Offset = ShaderProperty("_Offset").id;
const int32_t Params::_GEdgeTex = ShaderProperty("_GEdgeTex").id;
const int32_t Params::_BlurSize = ShaderProperty("_BlurSize").id;
const int32_t Params::_Scale = ShaderProperty("_Scale").id;
const int32_t Params::_EnableBicubic = ShaderProperty("_EnableBicubic").id;
const int32_t Params::_AlphaTex = ShaderProperty("_AlphaTex").id;
const int32_t Params::_HasAlphaChannel = ShaderProperty("_HasAlphaChannel").id;

namespace {
// Stands below the ids because statics of one source file are initialized from top to bottom.
const auto kParams = Register<Params>()
                         .Field<&Params::_REdgeWidth>()
                         .Field<&Params::_BEdgeWidth>()
                         .Field<&Params::_GEdgeWidth>()
                         .Field<&Params::_Offset>()
                         .Field<&Params::_GEdgeTex>()
                         .Field<&Params::_BlurSize>()
                         .Field<&Params::_Scale>()
                         .Field<&Params::_EnableBicubic>()
                         .Field<&Params::_AlphaTex>()
                         .Field<&Params::_HasAlphaChannel>();
// Registered with its base class alone, without fields or methods.
const auto kRegionTexExporter = Register<RegionTexExporter, Component>();
}  // namespace

}  // namespace global
