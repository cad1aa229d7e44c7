#include "luahost/datacenter/lua_record_builder.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <type_traits>
#include <utility>

#include <fmt/core.h>

#include "engine/base/format.h"

namespace basetools::DataCenterLite {

namespace {

// What a record holds for a field: a pointer to "int8" is a text.
EN_DATATYPE_ID BaseTypeOf(const IStructFieldElement& field) {
  const EN_DATATYPE_ID id = field.GetFieldTypeElement().GetBaseTypeID();
  return id == en_DATATYPE_INT8 && field.IsPointerType() ? en_DATATYPE_STRING : id;
}

constexpr char kNoStaticArray[] =
    "__SelectMethod 类型发生未预期情况. 发现非基础类型的静态数组 pFieldType={0}";
constexpr char kNoDynamicArray[] =
    "__SelectMethod 类型发生未预期情况. 发现非基础类型的动态数组 pFieldType={0}";
constexpr char kNoData[] =
    "__SelectMethod 类型发生未预期情况. 预期的动态数组类型不带data字段.  pFieldType={0}";

// As a script text that means nothing but these bytes.
std::string Quote(std::string_view bytes) {
  std::string quoted = "'";
  for (const char byte : bytes) quoted += fmt::format("\\{:03}", static_cast<uint8_t>(byte));
  return quoted + "'";
}

}  // namespace

const CLuaRecordBuilder::Kind* CLuaRecordBuilder::FindKind(EN_DATATYPE_ID id) {
  static constexpr auto kOf = []<auto One, auto Array>() {
    return Kind{&CLuaRecordBuilder::BuildValue<One>, &CLuaRecordBuilder::BuildStaticArray<Array>,
                &CLuaRecordBuilder::BuildDynamicArray<Array>};
  };
#define KIND(name) \
  kOf.template operator()<&IDataChunk::Read##name, &IDataChunk::Read##name##_Array>()
  static constexpr std::array<Kind, en_DATATYPE_MAX> kKinds = {
      KIND(INT8),   KIND(INT16),  KIND(INT32), KIND(INT64),  KIND(UINT8), KIND(UINT16),
      KIND(UINT32), KIND(UINT64), KIND(FLOAT), KIND(DOUBLE), Kind{},      KIND(STRING)};
#undef KIND
  return id >= en_DATATYPE_MAX || kKinds[id].single == nullptr ? nullptr : &kKinds[id];
}

bool CLuaRecordBuilder::BuildRule(const IStructElement& pStructElement) {
  for (int32_t i = 0; i < pStructElement.GetFieldCount(); ++i) {
    const IStructFieldElement& field = *pStructElement.GetFieldByIndex(i);
    const TBuildMethod method = __SelectMethod(field);
    if (method == nullptr) return false;
    m_arrBuildSteps.push_back({field.GetName(), field.GetCountProperty(), method});
  }
  size_t first = 0;
  do {
    m_arrMakers.push_back(WriteMaker(first));
  } while ((first += kGroup) < m_arrBuildSteps.size());
  return true;
}

CLuaRecordBuilder::TBuildMethod CLuaRecordBuilder::__SelectMethod(
    const IStructFieldElement& field) {
  const IStructElement& type = field.GetFieldTypeElement();
  const Kind* kind = FindKind(BaseTypeOf(field));
  if (field.GetCountProperty() > 1) {
    return kind != nullptr ? kind->staticArray : Fail(kNoStaticArray, type);
  }
  if (type.IsBaseType()) return kind != nullptr ? kind->single : Fail(kNoDynamicArray, type);
  const IStructFieldElement* data = type.GetFieldByName("data");
  if (data == nullptr) return Fail(kNoData, type);
  const Kind* element = FindKind(BaseTypeOf(*data));
  return element != nullptr ? element->dynamicArray : Fail(kNoDynamicArray, type);
}

CLuaRecordBuilder::TBuildMethod CLuaRecordBuilder::Fail(const char* message,
                                                        const IStructElement& type) {
  m_strLastError = scenix::Format(message, type.GetName());
  return nullptr;
}

std::string CLuaRecordBuilder::WriteMaker(size_t first) const {
  const size_t end = std::min(first + kGroup, m_arrBuildSteps.size());
  std::string parameters = "record";
  std::string fields;
  for (size_t i = first; i < end; ++i) {
    const std::string value = "v" + scenix::ToText(i);
    parameters += "," + value;
    fields += first == 0 ? "[" : "record[";
    fields += Quote(m_arrBuildSteps[i].strFieldName) + "]=" + value + ";";
  }
  const std::string body = first == 0 ? "return {" + fields + "}" : fields + "return record";
  return "return function(" + parameters + ") " + body + " end";
}

void CLuaRecordBuilder::PushMakers(ILuaInstance& pLua) {
  pLua.lua_createtable(static_cast<int32_t>(m_arrMakers.size()), 0);
  m_iMakersPos = pLua.lua_gettop();
  int32_t index = 0;
  for (const std::string& maker : m_arrMakers) {
    pLua.luaL_loadstring(maker);
    pLua.lua_call(0, 1);
    pLua.lua_rawseti(m_iMakersPos, ++index);
  }
}

void CLuaRecordBuilder::BuildRecord(ILuaInstance& pLua, IDataChunk& pDataChunk) {
  m_pLuaInst = &pLua;
  m_pDataSource = &pDataChunk;
  pLua.lua_pushnumber(0);  // no record yet
  auto step = m_arrBuildSteps.begin();
  for (size_t group = 0; group < m_arrMakers.size(); ++group) {
    pLua.lua_rawgeti(m_iMakersPos, static_cast<int32_t>(group + 1));
    pLua.lua_insert(-2);
    int32_t values = 0;
    for (; step != m_arrBuildSteps.end() && values < static_cast<int32_t>(kGroup); ++step) {
      (this->*step->fnValueBuilder)(step->iStaticArrayLen);
      ++values;
    }
    pLua.lua_call(values + 1, 1);
  }
}

template <auto Read>
void CLuaRecordBuilder::BuildValue(int32_t) {
  using Result = decltype((m_pDataSource->*Read)());
  if constexpr (std::is_arithmetic_v<Result>) {
    m_pLuaInst->lua_pushnumber(static_cast<double>((m_pDataSource->*Read)()));
  } else {
    m_strText = (m_pDataSource->*Read)();
    m_pLuaInst->lua_pushstring(m_strText);
  }
}

template <auto Read>
void CLuaRecordBuilder::BuildStaticArray(int32_t iStaticArrayLen) {
  TakeArray<Read>(iStaticArrayLen);
  PushArray();
}

template <auto Read>
void CLuaRecordBuilder::BuildDynamicArray(int32_t) {
  TakeArray<Read>(-1);
  m_pLuaInst->lua_createtable(0, 2);
  m_pLuaInst->lua_pushstring("count");
  m_pLuaInst->lua_pushnumber(static_cast<double>(m_arrNumbers.size()));
  m_pLuaInst->lua_settable(-3);
  m_pLuaInst->lua_pushstring("data");
  PushArray();
  m_pLuaInst->lua_settable(-3);
}

template <auto Read>
void CLuaRecordBuilder::TakeArray(int32_t iLength) {
  m_arrNumbers.clear();
  m_arrTexts.clear();
  auto values = (m_pDataSource->*Read)(iLength);
  if constexpr (std::is_arithmetic_v<typename decltype(values)::value_type>)
    m_arrNumbers.assign(values.begin(), values.end());
  else
    m_arrTexts = std::move(values);
}

void CLuaRecordBuilder::PushArray() {
  m_pLuaInst->lua_createtable(static_cast<int32_t>(m_arrNumbers.size() + m_arrTexts.size()), 0);
  int32_t index = 0;
  for (const double number : m_arrNumbers) {
    m_pLuaInst->lua_pushnumber(number);
    m_pLuaInst->lua_rawseti(-2, index++);
  }
  for (const std::string& text : m_arrTexts) {
    m_pLuaInst->lua_pushstring(text);
    m_pLuaInst->lua_rawseti(-2, index++);
  }
}

}  // namespace basetools::DataCenterLite
