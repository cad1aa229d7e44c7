/*
 * Implements the type descriptions: a structure owns its fields in order, and a field points to
 * its type. Whether an element is a base type or a structure depends on its base type identifier
 * alone.
 */
#include "luahost/datacenter/struct_element.h"

#include <utility>

namespace basetools::DataCenterLite {

const std::string& CStructFieldElement::GetName() const {
  return m_strName;
}
const IStructElement& CStructFieldElement::GetFieldTypeElement() const {
  return *m_pFieldType;
}
int32_t CStructFieldElement::GetCountProperty() const {
  return m_iCountProperty;
}
bool CStructFieldElement::IsPointerType() const {
  return m_bIsPointer;
}

std::string_view CStructElement::GetName() const {
  // A base type ignores the name it was given: the one defined as int8 answers sbyte.
  return IsBaseType() ? CBasetype::GetCSTypeName(m_enBaseTypeID) : m_strName;
}

int32_t CStructElement::GetFieldCount() const {
  return static_cast<int32_t>(m_arrField.size());
}

const CStructFieldElement* CStructElement::GetFieldByIndex(int32_t iIndex) const {
  return iIndex < 0 || iIndex >= GetFieldCount() ? nullptr : &m_arrField[iIndex];
}

const CStructFieldElement* CStructElement::GetFieldByName(std::string_view strFieldName) const {
  // A linear search with exact, case-sensitive comparison.
  for (const CStructFieldElement& field : m_arrField) {
    if (field.GetName() == strFieldName) return &field;
  }
  return nullptr;
}

bool CStructElement::IsBaseType() const {
  return m_enBaseTypeID != en_DATATYPE_MAX;
}

EN_DATATYPE_ID CStructElement::GetBaseTypeID() const {
  return m_enBaseTypeID;
}

bool CStructElement::AddField(CStructFieldElement pFieldElement) {
  if (GetFieldByName(pFieldElement.GetName()) != nullptr) return false;
  // The vector may move its elements here, so field pointers fetched earlier are no longer valid.
  // Finish adding fields before handing any out.
  m_arrField.push_back(std::move(pFieldElement));
  return true;
}

void CStructFieldElement::SetCountProperty(int32_t iCount) {
  m_iCountProperty = iCount;
}

void CStructFieldElement::SetAsPointer(bool bIsPointer) {
  m_bIsPointer = bIsPointer;
}

void CStructElement::SetBaseTypeID(EN_DATATYPE_ID enBaseTypeID) {
  m_enBaseTypeID = enBaseTypeID;
}

}  // namespace basetools::DataCenterLite
