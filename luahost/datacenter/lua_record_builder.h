#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "luahost/datacenter/data_chunk_reader.h"
#include "luahost/datacenter/lua_instance.h"
#include "luahost/datacenter/struct_element.h"

namespace basetools::DataCenterLite {

// Turns records of one structure into script tables, keyed by the fields' names. How each field is
// read is settled once, for all records.
class CLuaRecordBuilder {
 public:
  // False for a field that can't be read; GetLastError says which type it has.
  bool BuildRule(const IStructElement& pStructElement);
  const std::string& GetLastError() const { return m_strLastError; }

  // Both for ILuaInstance::Protect. PushMakers leaves a table on the stack that every record of
  // that stack needs; BuildRecord pushes a record. It throws Error when the file ends too soon.
  void PushMakers(ILuaInstance& pLua);
  void BuildRecord(ILuaInstance& pLua, IDataChunk& pDataChunk);

 private:
  // Reads a value and pushes it.
  using TBuildMethod = void (CLuaRecordBuilder::*)(int32_t iStaticArrayLen);
  struct TBuildEnclosure {
    std::string strFieldName;
    int32_t iStaticArrayLen;
    TBuildMethod fnValueBuilder;
  };
  // The three shapes of one kind of value.
  struct Kind {
    TBuildMethod single, staticArray, dynamicArray;
  };
  static const Kind* FindKind(EN_DATATYPE_ID id);

  // The source of a script function(record, values...) that gives the record with the values of
  // kGroup fields from `first` on. The first group makes the record. That is twice as quick as
  // storing each value through the C interface.
  std::string WriteMaker(size_t first) const;
  static constexpr size_t kGroup = 100;  // a function can't take many more

  TBuildMethod __SelectMethod(const IStructFieldElement& field);
  TBuildMethod Fail(const char* message, const IStructElement& type);

  template <auto Read>
  void BuildValue(int32_t);
  template <auto Read>
  void BuildStaticArray(int32_t iStaticArrayLen);
  template <auto Read>
  void BuildDynamicArray(int32_t);
  template <auto Read>
  void TakeArray(int32_t iLength);
  void PushArray();

  std::vector<TBuildEnclosure> m_arrBuildSteps;
  std::vector<std::string> m_arrMakers;
  ILuaInstance* m_pLuaInst = nullptr;
  int32_t m_iMakersPos = 0;
  IDataChunk* m_pDataSource = nullptr;
  std::string m_strLastError;

  // What was read and is being pushed. It is held here because a script error would jump past the
  // end of local variables.
  std::string m_strText;
  std::vector<std::string> m_arrTexts;
  std::vector<double> m_arrNumbers;
};

}  // namespace basetools::DataCenterLite
