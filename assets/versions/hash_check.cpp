/*
 * Reads a list of bundles out of JSON or serialized bytes, drops the bundles whose marks aren't
 * chosen, and answers questions about the rest. Parse runs Read and then ChooseMark; ParseBytes
 * turns its fields back into JSON for the same Read and drops nothing. The text and number getters
 * go through Entries, and each way of writing the list out goes through ToValue. One mutex guards
 * the table and the dirty flag. It isn't recursive, so a method that holds it must not call
 * another that takes it.
 */
#include "assets/versions/hash_check.h"

#include <algorithm>
#include <charconv>
#include <exception>
#include <unordered_set>
#include <utility>

#include <simdjson.h>

#include "assets/versions/entry_table_type.h"
#include "core/config/config.h"
#include "core/crypto/binary_format.h"
#include "core/logging/string_ex.h"
#include "engine/base/log.h"
#include "engine/device/preferences.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

// Where each text stands in an entry's array. The order is the stored format: a name put in front
// of these would make GetHash read the size.
enum Position { kVersion, kHash, kSize, kCheckSum, kEngineCrc };

template <class T>
T ToNumber(std::string_view text) {
  T number = 0;
  const char* end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  // The whole text must be a number that fits T. "1x" stops before the end, an empty text has no
  // digits and "4294967295" is out of range for int32_t, so each of them gives 0.
  return read.ec == std::errc() && read.ptr == end ? number : 0;
}

std::vector<std::string> ReadTexts(simdjson::dom::element value) {
  std::vector<std::string> texts;
  // A value that isn't an array, or an element that isn't text, throws here, which ends the
  // reading of the whole list.
  for (simdjson::dom::element text : value.get_array()) {
    texts.emplace_back(std::string_view(text));
  }
  return texts;
}

std::optional<hashCheck::TextLists> ReadTextLists(simdjson::dom::element value) {
  // A null stays apart from an empty object, so that ToValue can write null back.
  if (value.is_null()) return std::nullopt;
  hashCheck::TextLists lists;
  for (const auto [key, texts] : value.get_object()) lists.Set(key, ReadTexts(texts));
  return lists;
}

scenix::Value ToValue(const std::optional<hashCheck::TextLists>& lists) {
  return lists ? scenix::ToValue(*lists) : scenix::Value();
}

// The marks that a key chooses. A key that the list doesn't know is a mark of its own.
void AddMarks(const hashCheck::TextLists& key2mark, const std::string& key,
              std::unordered_set<std::string>& marks) {
  const std::vector<std::string>* chosen = key2mark.Find(key);
  // A key with an empty array counts as unknown too: with "empty": [] the key "empty" chooses the
  // mark "empty".
  if (chosen == nullptr || chosen->empty()) {
    marks.insert(key);
  } else {
    marks.insert(chosen->begin(), chosen->end());
  }
}

// A key that a stored preference forces, the first one in the list's order.
std::optional<std::string> FindForced(const hashCheck::TextLists& key2mark, const char* prefix,
                                      bool (*fits)(std::string_view)) {
  for (const auto& [key, marks] : key2mark) {
    // The test of the name comes first, so no preference is read for a key that doesn't fit.
    if (fits(key) && scenix::Preferences::GetInt(prefix + key) == 1) return key;
  }
  return std::nullopt;
}

// A forced key takes the place of the one asked for and is kept in Config::HookResKey. Without
// one, Config stays as it was.
std::string ForceResKey(const hashCheck::TextLists& key2mark, std::string key) {
  const auto forced = FindForced(key2mark, "mgame_", [](std::string_view) { return true; });
  if (!forced) return key;
  StringEx::PrintError({}, {"hook res_key", key, "to", *forced});
  return Config::HookResKey = *forced;
}

// Unlike the resource key, a forced channel key doesn't replace anything: ChooseMark adds its
// marks to those of the keys it was given.
std::optional<std::string> ForceChResKey(const hashCheck::TextLists& key2mark) {
  const auto forced = FindForced(key2mark, "ch_res_", &Config::IsChResName);
  if (!forced) return std::nullopt;
  StringEx::PrintError({}, {"hook ch_res_key", Config::HookChResKey, "to", *forced});
  return Config::HookChResKey = *forced;
}

}  // namespace

scenix::SharedRef<hashCheck> hashCheck::Parse(std::string_view s, const std::string& res_key,
                                              const std::string& ch_res_key) {
  if (s.empty()) return nullptr;
  scenix::SharedRef<hashCheck> list;
  try {
    // Read fills an object of its own, so when it throws, `list` is still null and that is what
    // goes back.
    auto read = std::make_shared<hashCheck>();
    read->Read(s);
    list = std::move(read);
    ChooseMark(list, {res_key, ch_res_key});
  } catch (const std::exception& error) {
    scenix::Log::Warning("{0}|{1}", error.what(), scenix::CallStack());
  }
  return list;
}

// entries_ points to an optional from the start, and only the optional says whether there is a
// list. Code here may therefore use *entries_ freely, but must test it before using **entries_.
hashCheck::hashCheck() : entries_(std::make_unique<std::optional<EntryTable>>()) {}
// Defined here because the header only declares EntryTable, and destroying the optional needs the
// complete type.
hashCheck::~hashCheck() = default;

// Takes no lock and hands out a reference, which is why its registration as a field names lock_ as
// well.
std::optional<EntryTable>& hashCheck::LocateList() {
  return *entries_;
}

// The caller must hold lock_ and copy what it needs before letting go, since the result can be the
// live table.
const EntryTable& hashCheck::Entries() const {
  static const EntryTable none;
  return *entries_ ? **entries_ : none;
}

// Fields with other names are passed over. A field of the wrong type throws when those before it
// are already set, so the caller has to drop the object then.
void hashCheck::Read(std::string_view json) {
  simdjson::dom::parser parser;
  const simdjson::dom::object fields = parser.parse(json.data(), json.size());
  for (const auto [field, value] : fields) {
    if (field == "isDirty") {
      isDirty_ = value.get_bool();
    } else if (field == "list" && !value.is_null()) {
      *entries_ = EntryTable(value.get_object(), json.size());
    } else if (field == "key2mark") {
      key2mark = ReadTextLists(value);
    } else if (field == "mark2list") {
      mark2list = ReadTextLists(value);
    } else if (field == "langkey2mark") {
      langkey2mark = ReadTextLists(value);
    } else if (field == "langmark2list") {
      langmark2list = ReadTextLists(value);
    } else if (field == "collection2mark") {
      // The parser owns its elements and ends with this method, so the value is written out as
      // text and parsed again into one that lasts.
      collection2mark = scenix::ParseJson(simdjson::minify(value));
    } else if (field == "acc" && !value.is_null()) {
      acc = ReadTexts(value);
    }
  }
}

// Works by removal. With key2mark {"k1": ["m1"], "long2": ["m2"]} and the key "k1", m2 isn't
// chosen and its bundles go, even one that m1 lists too. Bundles stay if their marks appear under
// no key, because the loop never comes to those marks.
scenix::SharedRef<hashCheck> hashCheck::ChooseMark(const scenix::SharedRef<hashCheck>& n,
                                                   const scenix::ValueList& keys) {
  if (!n || !n->key2mark) return n;
  const TextLists& key2mark = *n->key2mark;
  std::string first = keys.empty() ? "" : scenix::ToText(keys[0]);
  // "allmarks" is then looked up like any other key, and is a mark itself if the list doesn't know
  // it.
  if (first.empty()) first = "allmarks";

  std::unordered_set<std::string> chosen;
  AddMarks(key2mark, ForceResKey(key2mark, first), chosen);
  if (keys.size() > 1) {
    // Parse passes two keys even when the channel's is empty, so a forced channel counts there
    // too. It doesn't for a caller that gives the resource key alone.
    if (const auto channel = ForceChResKey(key2mark)) AddMarks(key2mark, *channel, chosen);
    for (size_t i = 1; i < keys.size(); ++i) {
      const std::string key = scenix::ToText(keys[i]);
      if (!key.empty()) AddMarks(key2mark, key, chosen);
    }
  }

  if (!n->mark2list) return n;
  std::lock_guard lock(n->lock_);
  for (const auto& [key, marks] : key2mark) {
    for (const std::string& mark : marks) {
      const std::vector<std::string>* bundles =
          chosen.contains(mark) ? nullptr : n->mark2list->Find(mark);
      if (bundles == nullptr || !*n->entries_) continue;
      // This is the table's Remove. The one of this class would take the lock a second time and
      // set isDirty_.
      for (const std::string& bundle : *bundles) (*n->entries_)->Remove(bundle);
    }
  }
  return n;
}

std::string hashCheck::GetVer(std::string_view key) const {
  std::lock_guard lock(lock_);
  // The copy is made before the lock is released. "current" stands in only for a missing text; an
  // empty version comes back empty.
  return std::string(Entries().GetText(key, kVersion, "current"));
}
std::string hashCheck::GetHash(std::string_view key) const {
  std::lock_guard lock(lock_);
  return std::string(Entries().GetText(key, kHash, ""));
}
int32_t hashCheck::GetSize(std::string_view key) const {
  std::lock_guard lock(lock_);
  return ToNumber<int32_t>(Entries().GetText(key, kSize, ""));
}
int64_t hashCheck::GetCheckSum(std::string_view key) const {
  std::lock_guard lock(lock_);
  return ToNumber<int64_t>(Entries().GetText(key, kCheckSum, ""));
}
// Gives the text as it is stored: "1x" stays "1x" here, while GetCheckSum makes 0 of it.
std::string hashCheck::GetCheckSumStr(std::string_view key) const {
  std::lock_guard lock(lock_);
  return std::string(Entries().GetText(key, kCheckSum, "0"));
}
int64_t hashCheck::GetScenixCrc(std::string_view key) const {
  std::lock_guard lock(lock_);
  return ToNumber<int64_t>(Entries().GetText(key, kEngineCrc, ""));
}

std::optional<hashCheck::Entry> hashCheck::Get(std::string_view key) const {
  std::lock_guard lock(lock_);
  return Entries().Get(key);
}

// Get takes the lock, so none is taken here. Entries are equal only with the same texts in the
// same number, and a missing hashR is never the same, even as a missing entry.
bool hashCheck::CheckSame(std::string_view key, const std::optional<Entry>& hashR) const {
  return hashR && Get(key) == hashR;
}

bool hashCheck::Update(std::string_view key, const std::optional<Entry>& hashR) {
  if (key.empty() || !hashR) return false;
  std::lock_guard lock(lock_);
  // A list that was read without a table gets one with its first entry.
  if (!*entries_) entries_->emplace();
  (*entries_)->Set(key, *hashR);
  return isDirty_ = true;
}

bool hashCheck::Remove(std::string_view abname) {
  if (abname.empty()) return false;
  std::lock_guard lock(lock_);
  // A name that isn't there, or a list without a table, still counts as a change: the flag is set
  // and the answer is true.
  if (*entries_) (*entries_)->Remove(abname);
  return isDirty_ = true;
}

std::vector<std::string> hashCheck::GetListKeys() const {
  std::lock_guard lock(lock_);
  const auto names = Entries().GetNames();
  return {names.begin(), names.end()};
}

std::optional<hashCheck::TextLists> hashCheck::GetList() const {
  std::lock_guard lock(lock_);
  if (!*entries_) return std::nullopt;
  TextLists entries;
  // Get can be dereferenced unchecked because the names come from the same table under the same
  // lock.
  for (const std::string_view key : Entries().GetNames()) entries.Set(key, *Entries().Get(key));
  return entries;
}

scenix::SharedRef<hashCheck::Entry> hashCheck::GetListKeyContent(std::string_view key) {
  std::lock_guard lock(lock_);
  return *entries_ ? (*entries_)->Share(key) : nullptr;
}

bool hashCheck::Contains(std::string_view key) const {
  std::lock_guard lock(lock_);
  return Entries().Contains(key);
}

size_t hashCheck::Count() const {
  std::lock_guard lock(lock_);
  return Entries().Size();
}

// GetList takes the lock itself, so it has to run before the lock is taken here. The order of the
// fields is the order in the saved JSON.
scenix::Value hashCheck::ToValue() const {
  const auto list = GetList();
  std::lock_guard lock(lock_);
  return scenix::ValueMap{{"isDirty", isDirty_},
                          {"list", Base::ToValue(list)},
                          {"key2mark", Base::ToValue(key2mark)},
                          {"mark2list", Base::ToValue(mark2list)},
                          {"langkey2mark", Base::ToValue(langkey2mark)},
                          {"langmark2list", Base::ToValue(langmark2list)},
                          {"collection2mark", collection2mark},
                          {"acc", acc ? scenix::ToValue(*acc) : scenix::Value()}};
}

std::string hashCheck::ToJson() const {
  return scenix::WriteJson(ToValue());
}

std::string hashCheck::ToIndentedJson() const {
  return scenix::WriteJson(ToValue(), scenix::JsonStyle::Indented);
}

scenix::Bytes hashCheck::ToBytes() const {
  return global::BinaryFormat::Serialize(ToValue());
}

scenix::SharedRef<hashCheck> hashCheck::ParseBytes(const scenix::Bytes& bs, int32_t index,
                                                   int32_t size) {
  const scenix::Value fields = global::BinaryFormat::Deserialize(bs, index, size);
  if (fields.AsMap() == nullptr) return nullptr;
  try {
    auto list = std::make_shared<hashCheck>();
    // Going through JSON text puts the bytes under the same type checks as Parse.
    list->Read(scenix::WriteJson(fields));
    return list;
  } catch (const std::exception& error) {
    scenix::Log::Warning("{0}|{1}", error.what(), scenix::CallStack());
    return nullptr;
  }
}

bool hashCheck::IsDirty() const {
  std::lock_guard lock(lock_);
  return isDirty_;
}
void hashCheck::SetDirty(bool dirty) {
  std::lock_guard lock(lock_);
  isDirty_ = dirty;
}

void hashCheck::Dispose() {
  std::lock_guard lock(lock_);
  // Empties the optional and keeps the pointer, so the getters still find something to test.
  entries_->reset();
  for (auto* marks : {&key2mark, &mark2list, &langkey2mark, &langmark2list}) marks->reset();
  collection2mark = {};
  acc = std::nullopt;
  pathFunc = nullptr;
  loadFunc = nullptr;
  name.clear();
}

namespace {
using L = hashCheck;
// Scripts see GetHash as the indexer, so list.a is the hash of bundle "a". Both ways of parsing
// share the name "Parse" there and differ in their arguments.
const auto kList = scenix::Register<L, BundleList>()
                       .Property<&L::IsDirty, &L::SetDirty>("isDirty")
                       .Field<&L::key2mark>()
                       .Field<&L::mark2list>()
                       .Field<&L::langkey2mark>()
                       .Field<&L::langmark2list>()
                       .Field<&L::collection2mark>()
                       .Field<&L::acc>()
                       .Field<&L::pathFunc>()
                       .Field<&L::name>()
                       .Indexer<&L::GetHash>()
                       .Method<&L::GetVer>()
                       .Method<&L::GetSize>()
                       .Method<&L::GetCheckSum>()
                       .Method<&L::GetCheckSumStr>()
                       .Method<&L::GetScenixCrc>()
                       .Method<&L::CheckSame>()
                       .Method<&L::Update>()
                       .Method<&L::Remove>()
                       .Method<&L::ToJson>()
                       .Method<&L::ToBytes>()
                       .Method<&L::GetListKeys>()
                       .Method<&L::GetListKeyContent>()
                       .Method<&L::Parse>()
                       .MethodNamed<&L::ParseBytes>("Parse")
                       .Method<&L::ChooseMark>()
                       .Method<&L::Dispose>();
}  // namespace

// A static member may name the private LocateList and lock_, which kList can't. It is defined
// after kList, and statics of one file are initialized in that order, so the class is registered
// before it is extended.
const bool L::kHasList = scenix::Extend<L>().FieldAt<&L::LocateList>("list").Locked<&L::lock_>();

}  // namespace Druv::Base
