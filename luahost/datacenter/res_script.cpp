#include "luahost/datacenter/res_script.h"

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/base/text.h"
#include "luahost/datacenter/xml_node_accessor.h"

namespace basetools {

const std::string& CResObject2::GetObjectName() const {
  return m_strObjName;
}

uint32_t CResObject2::GetID() const {
  return m_iID;
}

int32_t CResObject2::GetSubObjectCount() const {
  return static_cast<int32_t>(m_lsChildren.size());
}

const CResObject2* CResObject2::GetSubObjectByName(std::string_view strObjectName) const {
  for (const CResObject2* child : m_lsChildren) {
    if (child->m_strObjName == strObjectName) return child;
  }
  return nullptr;
}

const CResObject2* CResObject2::GetSubObjectByIndex(int32_t iIndex) const {
  return iIndex < 0 || iIndex >= GetSubObjectCount() ? nullptr : m_lsChildren[iIndex];
}

std::string CResObject2::GetPropertyString(std::string_view strPropertyName,
                                           std::string_view strDefaultVal) const {
  const std::string* value = m_mapProperty.Find(strPropertyName);
  return value == nullptr ? std::string(strDefaultVal) : *value;
}

int32_t CResObject2::GetPropertyInt(std::string_view strPropertyName, int32_t iDefaultValue) const {
  const std::string* value = m_mapProperty.Find(strPropertyName);
  if (value == nullptr) return iDefaultValue;
  if (const auto number = scenix::ParseInt32(*value)) return *number;
  throw scenix::Error(scenix::Format("{0}: {1}=\"{2}\" is no 32-bit number", m_strObjName,
                                     strPropertyName, *value));
}

bool CResObject2::SetPropertyString(std::string_view strPropertyName, std::string_view strValue) {
  if (CReserveKey::IsReserved(strPropertyName)) return false;
  m_mapProperty.Set(strPropertyName, std::string(strValue));
  return true;
}

CResObject2& CResObject2::CreateChildObject() {
  CResObject2& child = m_oScript->NewNode();
  child.m_oParentObj = this;
  child.m_iID = m_oScript->AllocNodeID();
  m_lsChildren.push_back(&child);
  m_oScript->RegisterNode(child.m_iID, child);
  return child;
}

CResScript2::CResScript2(uint32_t dwStartID, uint32_t dwKey)
    : m_dwKey(dwKey), m_dwMaxNodeID(dwStartID), m_pRootObject(&NewNode()) {
  m_pRootObject->SetObjectName("root");
  m_pRootObject->SetID(dwStartID);
  RegisterNode(dwStartID, *m_pRootObject);
}

CResObject2& CResScript2::NewNode() {
  return *m_lsNodes.emplace_back(std::make_unique<CResObject2>(*this));
}

bool CResScript2::RegisterNode(uint32_t dwNodeID, CResObject2& oResObj) {
  return m_mapAllObjects.emplace(dwNodeID, &oResObj).second;
}

const CResObject2& CResScript2::GetResObjectRoot() const {
  return *m_pRootObject;
}

const std::string& CResScript2::GetLastError() const {
  return m_strLastError;
}

bool CResScript2::LoadResScript(const std::string& strFileName,
                                const scenix::SharedRef<IExternalFileSystem>& pFileSystem) {
  CResScriptSerializer serializer(m_dwKey);
  const auto document = serializer.LoadFromFile(
      strFileName, pFileSystem ? pFileSystem : std::make_shared<CDefaultFileSystem>(), m_bEncrypt);
  if (document == nullptr) {
    m_strLastError = serializer.GetLastError();
    return false;
  }
  m_enFileEncode = CResScriptSerializer::GetXmlEncoding(*document);
  m_pRootObject->ClearAllChildren();
  m_pRootObject->ClearAllPropertys();
  const pugi::xml_node element = document->document_element();
  if (CXMLNodeAccessor(element).IsResScriptXML()) return LoadStructured(element);
  CRawXMLNodeAccessor(element).AssignToResObject(*m_pRootObject);
  return true;
}

bool CResScript2::LoadStructured(const pugi::xml_node& oDocumentElement) {
  const CXMLNodeAccessor document(oDocumentElement);
  const auto root = document.GetFirstChild();
  if (!root) {
    m_strLastError =
        "RootElement 结点为null, 脚本文件已经损坏. 如果不是手工编辑文件, 请联系开发人员.";
    return false;
  }
  root->AssignToResObject(*m_pRootObject);
  m_dwMaxNodeID = document.GetMaxNodeID();
  m_mapAllObjects.clear();
  return RegisterTree(*m_pRootObject);
}

bool CResScript2::RegisterTree(CResObject2& oResObj) {
  const uint32_t id = oResObj.GetID();
  if (m_mapAllObjects.contains(id)) {
    m_strLastError = scenix::Format("注册结点时发现重复的ObjID: {0}", id);
    return false;
  }
  if (id > m_dwMaxNodeID) {
    m_strLastError =
        scenix::Format("注册结点时ID产生异常,  ObjID: {0}     MaxObjID:{1} ", id, m_dwMaxNodeID);
    return false;
  }
  RegisterNode(id, oResObj);
  for (CResObject2* child : oResObj.GetChildren()) {
    if (!RegisterTree(*child)) return false;
  }
  return true;
}

void CResObject2::SetObjectName(std::string_view strObjName) {
  m_strObjName = strObjName;
}

void CResObject2::SetID(uint32_t iID) {
  m_iID = iID;
}

void CResObject2::ClearAllPropertys() {
  m_mapProperty = {};
}

void CResObject2::ClearAllChildren() {
  m_lsChildren.clear();
}

uint32_t CResScript2::AllocNodeID() {
  return ++m_dwMaxNodeID;
}

}  // namespace basetools
