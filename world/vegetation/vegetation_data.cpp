/*
 * Enters the baked plant data and the baking tool's own classes into the engine's object registry,
 * with the members named here. The constants exist for what their initialisers do while static
 * objects are built; nothing reads them. The data nests as levels, squares and plants, and each of
 * these types has an entry of its own.
 */
#include "world/vegetation/vegetation_data.h"

#include "engine/object/register.h"

namespace Vegetation {
namespace {

using scenix::Register;

const auto kItem = Register<ItemData>()
                       .Field<&ItemData::m_posWS>()
                       .Field<&ItemData::m_size>()
                       .Field<&ItemData::m_matIndex>()
                       .Field<&ItemData::m_meshIndex>();

const auto kChunk = Register<ChunkData>()
                        .Field<&ChunkData::m_chunkIndex>()
                        .Field<&ChunkData::m_chunkPosition>()
                        .Field<&ChunkData::m_itemDataLst>();

const auto kLevel =
    Register<LODData>().Field<&LODData::m_lodIndex>().Field<&LODData::m_chunkDataLst>();

const auto kData = Register<InstanceData, scenix::DataAsset>()
                       .Field<&InstanceData::m_lodDataLst>()
                       .Field<&InstanceData::m_meshLst>()
                       .Field<&InstanceData::m_matLst>()
                       .Field<&InstanceData::m_chunkSize>();

// m_chunkSize is a whole number here but a Vector3 in InstanceData, so the two entries of that
// name don't interchange.
const auto kSettings = Register<VegetationExporterData, scenix::DataAsset>()
                           .Field<&VegetationExporterData::m_minMaxPoint>()
                           .Field<&VegetationExporterData::m_density>()
                           .Field<&VegetationExporterData::m_treeTemplates>()
                           .Field<&VegetationExporterData::m_templateWeights>()
                           .Field<&VegetationExporterData::m_chunkSize>();

const auto kExporter = Register<VegetationExporter, scenix::Component>();
const auto kDebugLevels =
    scenix::RegisterEnum<DebugLOD, DebugLOD::LOD0, DebugLOD::LOD1, DebugLOD::LOD2>();

}  // namespace
}  // namespace Vegetation
