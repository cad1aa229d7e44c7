// Scripts don't use the classes that read a data set, but can replace those of their steps that
// take and give values. The others work on raw memory, on nodes of the document, or on Lua's own
// stack.
#include "engine/object/register.h"
#include "luahost/datacenter/data_center.h"
#include "luahost/datacenter/data_chunk.h"
#include "luahost/datacenter/data_chunk_reader.h"
#include "luahost/datacenter/external_file_system.h"
#include "luahost/datacenter/file_manager.h"
#include "luahost/datacenter/res_script.h"
#include "luahost/datacenter/struct_element.h"

namespace basetools {
namespace {

using scenix::Register;

const auto kCDefaultFileSystem = Register<CDefaultFileSystem, IExternalFileSystem>()
                                     .Step<&CDefaultFileSystem::ReadAllBytes>()
                                     .Step<&CDefaultFileSystem::IsFileExist>()
                                     .Step<&CDefaultFileSystem::GetLastError>();
const auto kCResObject2 = Register<CResObject2>()
                              .Step<&CResObject2::GetObjectName>()
                              .Step<&CResObject2::GetID>()
                              .Step<&CResObject2::GetSubObjectCount>()
                              .Step<&CResObject2::GetPropertyString>()
                              .Step<&CResObject2::GetPropertyInt>()
                              .Step<&CResObject2::SetObjectName>()
                              .Step<&CResObject2::SetID>()
                              .Step<&CResObject2::SetPropertyString>()
                              .Step<&CResObject2::ClearAllPropertys>()
                              .Step<&CResObject2::ClearAllChildren>();
const auto kCResScript2 = Register<CResScript2>()
                              .Step<&CResScript2::LoadResScript>()
                              .Step<&CResScript2::GetLastError>()
                              .Step<&CResScript2::AllocNodeID>();

}  // namespace
}  // namespace basetools

namespace basetools::DataCenterLite {
namespace {

const auto kCDataCenterLite = Register<CDataCenterLite, IDataCenterLite>();
const auto kCFileManager = Register<CFileManager>().Step<&CFileManager::GetFileNums>();
const auto kCDataChunk = Register<CDataChunk>().Step<&CDataChunk::Init>();
const auto kCDataChunkImporter = Register<CDataChunkImporter>()
                                     .Step<&CDataChunkImporter::ReadUINT8>()
                                     .Step<&CDataChunkImporter::ReadUINT16>()
                                     .Step<&CDataChunkImporter::ReadUINT32>()
                                     .Step<&CDataChunkImporter::ReadUINT64>()
                                     .Step<&CDataChunkImporter::ReadINT8>()
                                     .Step<&CDataChunkImporter::ReadINT16>()
                                     .Step<&CDataChunkImporter::ReadINT32>()
                                     .Step<&CDataChunkImporter::ReadINT64>()
                                     .Step<&CDataChunkImporter::ReadFLOAT>()
                                     .Step<&CDataChunkImporter::ReadDOUBLE>()
                                     .Step<&CDataChunkImporter::ReadSTRING>()
                                     .Step<&CDataChunkImporter::ReadUINT8_Array>()
                                     .Step<&CDataChunkImporter::ReadUINT16_Array>()
                                     .Step<&CDataChunkImporter::ReadUINT32_Array>()
                                     .Step<&CDataChunkImporter::ReadUINT64_Array>()
                                     .Step<&CDataChunkImporter::ReadINT8_Array>()
                                     .Step<&CDataChunkImporter::ReadINT16_Array>()
                                     .Step<&CDataChunkImporter::ReadINT32_Array>()
                                     .Step<&CDataChunkImporter::ReadINT64_Array>()
                                     .Step<&CDataChunkImporter::ReadFLOAT_Array>()
                                     .Step<&CDataChunkImporter::ReadDOUBLE_Array>()
                                     .Step<&CDataChunkImporter::ReadSTRING_Array>();
const auto kCStructFieldElement = Register<CStructFieldElement>()
                                      .Step<&CStructFieldElement::GetName>()
                                      .Step<&CStructFieldElement::GetCountProperty>()
                                      .Step<&CStructFieldElement::IsPointerType>()
                                      .Step<&CStructFieldElement::SetCountProperty>()
                                      .Step<&CStructFieldElement::SetAsPointer>();
const auto kCStructElement = Register<CStructElement>()
                                 .Step<&CStructElement::GetName>()
                                 .Step<&CStructElement::GetFieldCount>()
                                 .Step<&CStructElement::IsBaseType>()
                                 .Step<&CStructElement::GetBaseTypeID>()
                                 .Step<&CStructElement::SetBaseTypeID>();

}  // namespace
}  // namespace basetools::DataCenterLite
