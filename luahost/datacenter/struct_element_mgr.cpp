/*
 * Builds the table of types that field descriptions refer to by name. The constructor enters the
 * base types and the built-in arrays, then LoadStruct adds a structure for each child of the
 * description node, resolving field types against what is already there. Fields hold bare pointers
 * to types, which stay valid when the map grows because the elements are allocated separately.
 */
#include "luahost/datacenter/struct_element_mgr.h"

#include <cstdint>
#include <utility>

#include "engine/base/format.h"

namespace basetools::DataCenterLite {

CStructElementMgr::CStructElementMgr() {
  for (uint32_t id = en_DATATYPE_MIN; id < en_DATATYPE_MAX; ++id) {
    const auto type = static_cast<EN_DATATYPE_ID>(id);
    // The base types have to come first, since AddArrayType looks them up without checking for
    // null.
    Define(CBasetype::GetOrmTypeName(type)).SetBaseTypeID(type);
  }
  AddArrayType("TInt8Array", en_DATATYPE_INT8);
  AddArrayType("TUint8Array", en_DATATYPE_UINT8);
  AddArrayType("TInt16Array", en_DATATYPE_INT16);
  AddArrayType("TUint16Array", en_DATATYPE_UINT16);
  AddArrayType("TInt32Array", en_DATATYPE_INT32);
  AddArrayType("TUint32Array", en_DATATYPE_UINT32);
  AddArrayType("TInt64Array", en_DATATYPE_INT64);
  AddArrayType("TUint64Array", en_DATATYPE_UINT64);
  AddArrayType("TFloatArray", en_DATATYPE_FLOAT);
  AddArrayType("TDoubleArray", en_DATATYPE_DOUBLE);
}

CStructElement& CStructElementMgr::Define(std::string_view name) {
  auto structure = std::make_unique<CStructElement>();
  structure->SetName(name);
  return *(m_mapStructDef[std::string(name)] = std::move(structure));
}

// Such an array is a structure of two fields: an int32 `count`, then `data`, a pointer to the
// element type.
void CStructElementMgr::AddArrayType(std::string_view name, EN_DATATYPE_ID element) {
  CStructFieldElement count(*GetStructByName("int32"));
  count.SetName("count");
  CStructFieldElement data(*GetStructByName(std::string(CBasetype::GetOrmTypeName(element))));
  data.SetName("data");
  data.SetAsPointer(true);
  CStructElement& type = Define(name);
  type.AddField(std::move(count));
  type.AddField(std::move(data));
}

const IStructElement* CStructElementMgr::GetStructByName(const std::string& strStructName) const {
  const auto found = m_mapStructDef.find(strStructName);
  return found == m_mapStructDef.end() ? nullptr : found->second.get();
}

bool CStructElementMgr::LoadStruct(const IResObject2* pStructInfoNode) {
  if (pStructInfoNode == nullptr) return Fail("pStructInfoNode == null");
  for (int32_t i = 0; i < pStructInfoNode->GetSubObjectCount(); ++i) {
    const IResObject2& node = *pStructInfoNode->GetSubObjectByIndex(i);
    const std::string& name = node.GetObjectName();
    // This also refuses the names of base types and built-in arrays, such as int32 or TInt32Array.
    if (GetStructByName(name) != nullptr) return Fail(scenix::Format("{0}  定义已经存在", name));
    auto structure = std::make_unique<CStructElement>();
    structure->SetName(name);
    if (!AddFields(*structure, node)) return false;
    // Entered only once its fields are complete, so a structure can't name itself as a field type
    // and nesting always ends. If a later structure fails, the earlier ones stay defined.
    m_mapStructDef[name] = std::move(structure);
  }
  return true;
}

bool CStructElementMgr::AddFields(CStructElement& structure, const IResObject2& node) {
  const std::string_view owner = structure.GetName();
  for (int32_t i = 0; i < node.GetSubObjectCount(); ++i) {
    const IResObject2& description = *node.GetSubObjectByIndex(i);
    const std::string name = description.GetPropertyString("NAME", "");
    if (name.empty()) {
      // The position in the message counts from 0.
      return Fail(scenix::Format("{0} 结构中, 第{1}个字段的名称为空", owner, i));
    }
    const int32_t count = description.GetPropertyInt("FIELD_COUNT", 1);
    const std::string typeName = description.GetPropertyString("FIELD_TYPE", "");
    const IStructElement* type = GetStructByName(typeName);
    // Also reached when FIELD_TYPE is absent or names a structure that is described further down.
    if (type == nullptr) {
      return Fail(scenix::Format("{0}.{1} 数据类型异常,  Type:{2}  ", owner, name, typeName));
    }
    CStructFieldElement field(*type);
    field.SetName(name);
    // Both 0 and 1 mean no static array and are stored as 0, while 5 stays 5.
    field.SetCountProperty(count == 1 ? 0 : count);
    field.SetAsPointer(description.GetPropertyInt("IS_POINTER", 0) != 0);
    // Fails when the structure already has a field of this name.
    if (!structure.AddField(std::move(field))) {
      return Fail(scenix::Format("{0}.{1} ({2})无法添加到结构定义中, 请联系开发人员查证.", owner,
                                 name, typeName));
    }
  }
  return true;
}

bool CStructElementMgr::Fail(std::string strError) {
  m_strLastError = std::move(strError);
  return false;
}

}  // namespace basetools::DataCenterLite
