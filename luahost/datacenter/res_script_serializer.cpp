/*
 * Turns the bytes of a description into a pugixml document. LoadFromFile reads the file, undoes
 * the scrambling if there is any, then has Parse convert the text to UTF-8 and build the tree.
 * Parse reports trouble by throwing, and LoadFromFile turns that into a null result with a stored
 * message.
 */
#include "luahost/datacenter/res_script_serializer.h"

#include <string_view>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/base/text.h"
#include "luahost/datacenter/res_script_encrypt.h"
#include "luahost/datacenter/string_encoding.h"

namespace basetools {

namespace {

// Who walks the tree calls itself for the children.
class DepthLimit final : public pugi::xml_tree_walker {
 public:
  // Children of the document have depth 0, so a node at depth 500 is the first to stop the walk,
  // which makes traverse return false.
  bool for_each(pugi::xml_node&) override { return depth() < 500; }
};

// The encoding that an XML declaration at the very beginning names, or nothing.
std::string_view DeclaredEncoding(std::string_view document) {
  if (!document.starts_with("<?xml")) return {};
  const std::string_view declaration = document.substr(0, document.find("?>"));
  const size_t name = declaration.find("encoding");
  const size_t open =
      name == std::string_view::npos ? name : declaration.find_first_of("\"'", name);
  if (open == std::string_view::npos) return {};
  // The value ends at the same kind of quote that opened it: encoding='gbk' gives gbk.
  const size_t close = declaration.find(declaration[open], open + 1);
  return declaration.substr(open + 1, close == std::string_view::npos ? close : close - open - 1);
}

std::unique_ptr<pugi::xml_document> Parse(const scenix::Bytes& bytes) {
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  std::string converted;
  const std::string_view encoding = DeclaredEncoding(text);
  // `text` now points into `converted`, which therefore has to live until the parser has taken the
  // buffer.
  if (!encoding.empty()) text = converted = StringEncoding(encoding).Decode(text);

  auto document = std::make_unique<pugi::xml_document>();
  const pugi::xml_parse_result result =  // comments are nodes too: one ends a list of children
      document->load_buffer(text.data(), text.size(), pugi::parse_full,
                            encoding.empty() ? pugi::encoding_auto : pugi::encoding_utf8);
  if (!result) {
    throw scenix::Error(scenix::Format("{0} at byte {1}", result.description(), result.offset));
  }
  DepthLimit limit;
  if (!document->traverse(limit)) throw scenix::Error("Elements are nested too deeply");
  return document;
}

}  // namespace

// Lets a failing path store its message and return null in one statement. Success doesn't clear an
// older message.
std::unique_ptr<pugi::xml_document> CResScriptSerializer::Fail(std::string strError) {
  m_strLastError = std::move(strError);
  return nullptr;
}

std::unique_ptr<pugi::xml_document> CResScriptSerializer::LoadFromFile(
    const std::string& strFile, const scenix::SharedRef<IExternalFileSystem>& pFileSystem,
    bool& bNeedDecrypt) {
  if (pFileSystem == nullptr) return Fail("pFileSystem == null");
  const auto file = pFileSystem->ReadAllBytes(strFile);
  if (!file) return Fail(pFileSystem->GetLastError());
  scenix::Bytes plain;
  if (!CResScriptFileEncrypt(m_dwKey).Decrypt(bNeedDecrypt, plain, *file)) {
    return Fail(scenix::Format("解密文件时发生错误.   file:{0}", strFile));
  }
  try {
    return Parse(bNeedDecrypt ? plain : *file);
  } catch (const scenix::Error& error) {
    // Covers an unknown encoding name as well as malformed or too deeply nested XML.
    return Fail(error.what());
  }
}

// Relies on parse_full, which keeps the declaration as a node. A document that Parse converted
// from gbk still declares gbk and gives enAnsi.
ENCODE_MODE CResScriptSerializer::GetXmlEncoding(const pugi::xml_document& oSrcXml) {
  const pugi::xml_node first = oSrcXml.first_child();
  if (first.type() != pugi::node_declaration) return enUtf8;
  return scenix::ToLower(first.attribute("encoding").value()) == "utf-8" ? enUtf8 : enAnsi;
}

}  // namespace basetools
