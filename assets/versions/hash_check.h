#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "assets/download/bundle_catalog.h"
#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/object/value.h"

namespace Druv::Base {

class EntryTable;
class hashCheck;
class LoadedAssetBundle;

// Starts the load of a bundle from the place that a list stands for.
using HashCheckLoadFunc = scenix::Delegate<void(
    const scenix::SharedRef<hashCheck>& hc, const std::string& abname,
    const scenix::SharedRef<LoadedAssetBundle>& lab, bool isManifest, bool isEnc)>;

// One version's list of bundles, and the marks that say which of them belong to a resource key, a
// channel or a language. It doesn't know where it came from: its owner gives it a name, a path
// function and a load function.
//
// An entry is an array of text: version folder, content hash, size, CRC-32 of the stored file, CRC
// of the bundle's content, and in lists of older versions where the bundle lies. Shorter ones are
// legal. Any thread; the functions, the name and the marks belong to the main thread.
class hashCheck : public BundleList {
 public:
  using Entry = std::vector<std::string>;
  using TextLists = scenix::OrderedMap<std::string, std::vector<std::string>>;

  hashCheck();
  ~hashCheck() override;

  std::optional<TextLists> key2mark;
  std::optional<TextLists> mark2list;
  std::optional<TextLists> langkey2mark;
  std::optional<TextLists> langmark2list;
  scenix::Value collection2mark;
  std::optional<std::vector<std::string>> acc;
  scenix::Delegate<std::string(const std::string& abname)> pathFunc;
  HashCheckLoadFunc loadFunc;
  std::string name;

  // The list out of JSON, without the bundles whose marks the two keys don't choose. Null, with a
  // warning, for what can't be read.
  static scenix::SharedRef<hashCheck> Parse(std::string_view s, const std::string& res_key,
                                            const std::string& ch_res_key);
  static scenix::SharedRef<hashCheck> ParseBytes(const scenix::Bytes& bs, int32_t index,
                                                 int32_t size);
  // Leaves out the bundles whose marks the keys don't choose: the resource key, the channel's and
  // any further ones. Gives `n` back.
  static scenix::SharedRef<hashCheck> ChooseMark(const scenix::SharedRef<hashCheck>& n,
                                                 const scenix::ValueList& keys);

  // For a name that the list doesn't hold, or an entry too short: "current", no text, 0 or "0".
  std::string GetVer(std::string_view key) const;
  std::string GetHash(std::string_view key) const override;
  int32_t GetSize(std::string_view key) const override;
  int64_t GetCheckSum(std::string_view key) const override;
  std::string GetCheckSumStr(std::string_view key) const;
  int64_t GetScenixCrc(std::string_view key) const;

  std::optional<Entry> Get(std::string_view key) const;
  bool CheckSame(std::string_view key, const std::optional<Entry>& hashR) const;
  // Takes a copy of the entry. False, and no change, for an empty key or no entry.
  bool Update(std::string_view key, const std::optional<Entry>& hashR);
  bool Remove(std::string_view abname);

  std::vector<std::string> GetListKeys() const override;  // in the list's order
  std::optional<TextLists> GetList() const;               // a copy of all entries
  // The entry itself: what the caller changes in it changes the list.
  scenix::SharedRef<Entry> GetListKeyContent(std::string_view key);
  bool Contains(std::string_view key) const;
  size_t Count() const;

  std::string ToJson() const;
  std::string ToIndentedJson() const;
  scenix::Bytes ToBytes() const;

  bool IsDirty() const override;
  void SetDirty(bool dirty);

  // Lets go of everything; the list is not used afterwards.
  void Dispose();

 private:
  static const bool kHasList;  // registers the next as the field "list"
  std::optional<EntryTable>& LocateList();
  const EntryTable& Entries() const;  // empty when there is no list
  scenix::Value ToValue() const;
  void Read(std::string_view json);

  mutable std::mutex lock_;
  bool isDirty_ = false;
  std::unique_ptr<std::optional<EntryTable>> entries_;
};

}  // namespace Druv::Base
