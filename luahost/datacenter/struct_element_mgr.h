#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "luahost/datacenter/res_script.h"
#include "luahost/datacenter/struct_element.h"

namespace basetools::DataCenterLite {

// All types of a data set by name: the base types, the arrays of them that say their own length,
// and the structures of the description.
class CStructElementMgr {
 public:
  CStructElementMgr();

  // A structure can use what was defined before it. False on failure. Throws Error for a property
  // that should be a number.
  bool LoadStruct(const IResObject2* pStructInfoNode);
  // Null when there is none. It lives as long as the manager.
  const IStructElement* GetStructByName(const std::string& strStructName) const;
  const std::string& GetLastError() const { return m_strLastError; }

 private:
  CStructElement& Define(std::string_view name);
  void AddArrayType(std::string_view name, EN_DATATYPE_ID element);
  bool AddFields(CStructElement& structure, const IResObject2& node);
  bool Fail(std::string strError);

  std::unordered_map<std::string, std::unique_ptr<CStructElement>> m_mapStructDef;
  std::string m_strLastError;
};

}  // namespace basetools::DataCenterLite
