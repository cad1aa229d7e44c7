/*
 * Copies XML elements into a tree of CResObject2 by recursion: an accessor fills the object it is
 * given, then wraps a child element in a new accessor and hands it a newly created child object.
 * CXMLNodeAccessor takes the object's name and number from attributes, so a bad number ends the
 * copy with an exception, while CRawXMLNodeAccessor uses the tag name and sets no number.
 */
#include "luahost/datacenter/xml_node_accessor.h"

#include <charconv>
#include <string_view>
#include <system_error>

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/base/text.h"
#include "luahost/datacenter/res_script.h"

namespace basetools {

namespace {

uint32_t ToNodeID(const pugi::xml_attribute& attribute, const pugi::xml_node& element) {
  const std::string_view text = scenix::Trim(attribute.value());
  uint32_t number = 0;
  // std::from_chars stops at the first foreign character, so "12a" yields 12 without an error and
  // only the check of end refuses it. Empty text, "-1" and "4294967296" are refused through error.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) {
    throw scenix::Error(
        scenix::Format("<{0}>: \"{1}\" is no node identifier", element.name(), attribute.value()));
  }
  return number;
}

void TakeProperties(const pugi::xml_node& element, CResObject2& object) {
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    object.SetPropertyString(attribute.name(), attribute.value());
  }
}

}  // namespace

bool CXMLNodeAccessor::IsResScriptXML() const {
  return std::string_view(m_oElement.attribute("magic").value()) == "tw562";
}

uint32_t CXMLNodeAccessor::GetMaxNodeID() const {
  const pugi::xml_attribute largest = m_oElement.attribute("maxobjid");
  // A missing attribute gives 0, but one that is present and malformed throws.
  return largest ? ToNodeID(largest, m_oElement) : 0;
}

std::optional<CXMLNodeAccessor> CXMLNodeAccessor::GetFirstChild() const {
  const pugi::xml_node child = m_oElement.first_child();
  // An element without children gives pugixml's null node, whose type fails this test as well.
  if (child.type() != pugi::node_element) return std::nullopt;
  return CXMLNodeAccessor(child);
}

void CXMLNodeAccessor::AssignToResObject(CResObject2& oDstResObject) const {
  oDstResObject.SetObjectName(m_oElement.attribute(CReserveKey::kNodeName.data()).value());
  // pugixml reads a missing attribute as empty text, which ToNodeID refuses.
  oDstResObject.SetID(ToNodeID(m_oElement.attribute(CReserveKey::kNodeID.data()), m_oElement));
  TakeProperties(m_oElement, oDstResObject);
  // The null node after the last sibling ends the loop, and so does the first node that is not an
  // element.
  for (pugi::xml_node child = m_oElement.first_child(); child.type() == pugi::node_element;
       child = child.next_sibling()) {
    CXMLNodeAccessor(child).AssignToResObject(oDstResObject.CreateChildObject());
  }
}

void CRawXMLNodeAccessor::AssignToResObject(CResObject2& oDstResObject) const {
  oDstResObject.SetObjectName(m_oElement.name());
  TakeProperties(m_oElement, oDstResObject);
  for (const pugi::xml_node& child : m_oElement.children()) {
    if (child.type() != pugi::node_element) continue;
    CRawXMLNodeAccessor(child).AssignToResObject(oDstResObject.CreateChildObject());
  }
}

}  // namespace basetools
