#pragma once

#include <cstdint>
#include <optional>
#include <pugixml.hpp>

namespace basetools {

class CResObject2;

// An element of a description that names and numbers its nodes itself.
class CXMLNodeAccessor {
 public:
  explicit CXMLNodeAccessor(const pugi::xml_node& oElement) : m_oElement(oElement) {}

  // Of the document element: whether the document has this form.
  bool IsResScriptXML() const;
  uint32_t GetMaxNodeID() const;
  // The first child node, unless it is something else than an element.
  std::optional<CXMLNodeAccessor> GetFirstChild() const;
  // Throws Error for an element without a proper number.
  void AssignToResObject(CResObject2& oDstResObject) const;

 private:
  pugi::xml_node m_oElement;
};

// An element of any other XML document.
class CRawXMLNodeAccessor {
 public:
  explicit CRawXMLNodeAccessor(const pugi::xml_node& oElement) : m_oElement(oElement) {}

  void AssignToResObject(CResObject2& oDstResObject) const;

 private:
  pugi::xml_node m_oElement;
};

}  // namespace basetools
