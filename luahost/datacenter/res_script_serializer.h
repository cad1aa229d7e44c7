#pragma once

#include <cstdint>
#include <memory>
#include <pugixml.hpp>
#include <string>

#include "engine/object/shared_ref.h"
#include "luahost/datacenter/external_file_system.h"

namespace basetools {

enum ENCODE_MODE : uint32_t { enAnsi = 0, enUtf8 = 1 };

// Reads the XML document of a description, plain or scrambled.
class CResScriptSerializer {
 public:
  explicit CResScriptSerializer(uint32_t dwKey) : m_dwKey(dwKey) {}

  // Null on failure. `bNeedDecrypt` tells whether the file was scrambled.
  std::unique_ptr<pugi::xml_document> LoadFromFile(
      const std::string& strFile, const scenix::SharedRef<IExternalFileSystem>& pFileSystem,
      bool& bNeedDecrypt);
  static ENCODE_MODE GetXmlEncoding(const pugi::xml_document& oSrcXml);
  const std::string& GetLastError() const { return m_strLastError; }

 private:
  std::unique_ptr<pugi::xml_document> Fail(std::string strError);

  uint32_t m_dwKey;
  std::string m_strLastError;
};

}  // namespace basetools
