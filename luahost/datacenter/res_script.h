#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/shared_ref.h"
#include "luahost/datacenter/external_file_system.h"
#include "luahost/datacenter/res_script_serializer.h"

namespace basetools {

class CResScript2;

// A node of a description: a name, text properties and child nodes. It lives as long as its script.
class IResObject2 {
 public:
  virtual ~IResObject2() = default;
  virtual const std::string& GetObjectName() const = 0;
  virtual uint32_t GetID() const = 0;
  virtual int32_t GetSubObjectCount() const = 0;
  // The first of that name, or null.
  virtual const IResObject2* GetSubObjectByName(std::string_view strObjectName) const = 0;
  // Null when out of range.
  virtual const IResObject2* GetSubObjectByIndex(int32_t iIndex) const = 0;
  virtual std::string GetPropertyString(std::string_view strPropertyName,
                                        std::string_view strDefaultVal) const = 0;
  // Throws Error when the property is no 32-bit number.
  virtual int32_t GetPropertyInt(std::string_view strPropertyName, int32_t iDefaultValue) const = 0;
};

// Attributes of the file format that are no properties.
struct CReserveKey {
  static constexpr std::string_view kNodeID = "_r_nid_";
  static constexpr std::string_view kNodeName = "_r_nname_";
  static bool IsReserved(std::string_view strKey) {
    return strKey == kNodeID || strKey == kNodeName;
  }
};

class CResObject2 final : public IResObject2 {
 public:
  explicit CResObject2(CResScript2& oScript) : m_oScript(&oScript) {}

  const std::string& GetObjectName() const override;
  uint32_t GetID() const override;
  int32_t GetSubObjectCount() const override;
  const CResObject2* GetSubObjectByName(std::string_view strObjectName) const override;
  const CResObject2* GetSubObjectByIndex(int32_t iIndex) const override;
  std::string GetPropertyString(std::string_view strPropertyName,
                                std::string_view strDefaultVal) const override;
  int32_t GetPropertyInt(std::string_view strPropertyName, int32_t iDefaultValue) const override;

  void SetObjectName(std::string_view strObjName);
  void SetScript(CResScript2& oScript) { m_oScript = &oScript; }
  void SetParentObj(CResObject2* oParentObj) { m_oParentObj = oParentObj; }
  void SetID(uint32_t iID);
  // False for a reserved name.
  bool SetPropertyString(std::string_view strPropertyName, std::string_view strValue);
  void ClearAllPropertys();
  void ClearAllChildren();
  const std::vector<CResObject2*>& GetChildren() const { return m_lsChildren; }
  // The last child from now on, with the script's next identifier.
  CResObject2& CreateChildObject();

 private:
  std::string m_strObjName;
  uint32_t m_iID = 0;
  CResObject2* m_oParentObj = nullptr;
  CResScript2* m_oScript;
  std::vector<CResObject2*> m_lsChildren;
  scenix::OrderedMap<std::string, std::string> m_mapProperty;
};

// A description read from a file: a tree of nodes.
class IResScript2 {
 public:
  virtual ~IResScript2() = default;
  // False on failure; GetLastError says why. Without a file system the local files are read. Throws
  // Error for an identifier that is no number.
  virtual bool LoadResScript(const std::string& strFileName,
                             const scenix::SharedRef<IExternalFileSystem>& pFileSystem) = 0;
  virtual const IResObject2& GetResObjectRoot() const = 0;
  virtual const std::string& GetLastError() const = 0;
};

class CResScript2 final : public IResScript2 {
 public:
  // `dwKey` opens scrambled files.
  CResScript2(uint32_t dwStartID, uint32_t dwKey);

  bool LoadResScript(const std::string& strFileName,
                     const scenix::SharedRef<IExternalFileSystem>& pFileSystem) override;
  const CResObject2& GetResObjectRoot() const override;
  const std::string& GetLastError() const override;

  uint32_t AllocNodeID();
  // False when the identifier is taken.
  bool RegisterNode(uint32_t dwNodeID, CResObject2& oResObj);
  CResObject2& NewNode();

  ENCODE_MODE GetFileEncode() const { return m_enFileEncode; }
  bool IsEncrypt() const { return m_bEncrypt; }

 private:
  bool LoadStructured(const pugi::xml_node& oDocumentElement);
  bool RegisterTree(CResObject2& oResObj);

  uint32_t m_dwKey;
  uint32_t m_dwMaxNodeID;
  std::vector<std::unique_ptr<CResObject2>> m_lsNodes;
  std::unordered_map<uint32_t, CResObject2*> m_mapAllObjects;
  std::string m_strLastError;
  ENCODE_MODE m_enFileEncode = enAnsi;
  bool m_bEncrypt = false;
  CResObject2* m_pRootObject;
};

}  // namespace basetools
