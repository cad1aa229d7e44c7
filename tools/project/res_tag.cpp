/*
 * Moves a tag item's list to and from the clipboard, answers questions about the tags, and
 * registers the types with their members. Import appends to the list, while export leaves it as it
 * is. Pasted text is normalised before it is split, so that an accented name is stored in one form
 * however it was typed.
 */
#include "tools/project/res_tag.h"

#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>

#include "core/logging/obj_ex.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "tools/diagnostics/log_help.h"

namespace global {

using namespace scenix;

namespace {

// Letters and their accents as one character, where there is one.
std::string Compose(const std::string& text) {
  // ICU functions return at once when the status already holds a failure, so one check after both
  // calls is enough. Without a normaliser the pointer is null, and the status says why.
  UErrorCode status = U_ZERO_ERROR;
  std::string composed;
  icu::StringByteSink<std::string> sink(&composed);
  if (const auto* form = icu::Normalizer2::getNFCInstance(status))
    form->normalizeUTF8(0, text, sink, nullptr, status);
  if (U_FAILURE(status)) throw Error(Format("can't normalise a text: {0}", u_errorName(status)));
  return composed;
}

}  // namespace

void ResTagItem::addList() {}

void ResTagItem::ClearAddList() {
  adds.clear();
}

void ResTagItem::ClearList() {
  list.clear();
}

void ResTagItem::ExportTag() {
  Export("");
}

std::optional<std::vector<std::string>> ResTagItem::Export(const std::string&) {
  return std::nullopt;
}

// The last entry gets a line break too: "a" and "b" become "a\nb\n". Importing that text again
// gives a single entry, because only blanks separate there.
void ResTagItem::ExportClipBoard() {
  std::string text;
  for (const std::string& entry : list) text += entry + "\n";
  LogHelp::SetClipboard(text);
  ObjEx::Print({}, ValueList{"已经添加到粘贴板"});
}

void ResTagItem::ImportClipBoard() {
  // Two blanks in a row leave an empty entry between them. The pieces belong to a temporary list,
  // so they can be moved out.
  for (std::string& piece : Split(Compose(LogHelp::GetClipboard()), ' '))
    list.push_back(std::move(piece));
}

// Empty slots are passed over, so a position in the result can differ from the one in tags.
std::vector<std::string> ResTag::GetTags() const {
  std::vector<std::string> names;
  for (const auto& item : tags) {
    if (item) names.push_back(item->tag);
  }
  return names;
}

// The current tag is static and thus shared by all books, unlike cTag and tags.
std::string ResTag::GetCurcentTag() {
  return curTag;
}

std::string ResTag::ToJson(const Value& o) {
  return WriteRecordJson(o);
}

namespace {
const auto kResTagItem = Register<ResTagItem>()
                             .Field<&ResTagItem::tag>()
                             .Field<&ResTagItem::adds>()
                             .Field<&ResTagItem::list>()
                             .Field<&ResTagItem::clist>()
                             .Method<&ResTagItem::addList>()
                             .Method<&ResTagItem::ClearAddList>()
                             .Method<&ResTagItem::ClearList>()
                             .Method<&ResTagItem::ExportTag>()
                             .Method<&ResTagItem::Export>()
                             .Method<&ResTagItem::ExportClipBoard>()
                             .Method<&ResTagItem::ImportClipBoard>();
// A template can't be registered as such, so its instance for Value takes the plain name ToObj.
const auto kResTag = Register<ResTag, Component>()
                         .Field<&ResTag::cTag>()
                         .Field<&ResTag::tags>()
                         .Stored()
                         .Field<&ResTag::curTag>()
                         .Field<&ResTag::parseList>()
                         .Field<&ResTag::parsefile>()
                         .Method<&ResTag::GetTags>()
                         .Method<&ResTag::GetCurcentTag>()
                         .Method<&ResTag::ToJson>()
                         .MethodNamed<&ResTag::ToObj<Value>>("ToObj");
const auto kSpaceExplorationMapLineEditHelper =
    Register<SpaceExplorationMapLineEditHelper, Component>();
}  // namespace

}  // namespace global
