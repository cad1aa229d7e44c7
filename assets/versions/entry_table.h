#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <simdjson.h>

#include "engine/object/shared_ref.h"

namespace Druv::Base {

// The entries of a file list by name, in the list's order. There are tens of thousands, mostly only
// compared, so their texts stay together in one block until somebody asks for an entry itself. One
// thread at a time.
class EntryTable {
 public:
  using Entry = std::vector<std::string>;

  EntryTable() = default;
  // Reads a JSON object whose text is `size` bytes long at most. Names that could lead out of a
  // folder are left out. Throws simdjson_error when the values aren't lists of text.
  EntryTable(simdjson::dom::object entries, size_t size);

  size_t Size() const noexcept { return size_; }
  std::vector<std::string_view> GetNames() const;
  const std::string_view& GetFirstName() const;  // of a table that isn't empty
  bool Contains(std::string_view name) const { return Find(name) != nullptr; }
  std::optional<Entry> Get(std::string_view name) const;
  // One text of an entry; `fallback` when the entry is missing or too short.
  std::string_view GetText(std::string_view name, size_t place, std::string_view fallback) const;
  // The entry itself: what the caller changes in it changes the table. Null when it is missing.
  scenix::SharedRef<Entry> Share(std::string_view name);

  void Set(std::string_view name, Entry entry);
  void Remove(std::string_view name);

 private:
  static constexpr size_t kInRow = 6;

  struct Row {
    std::string_view name;
    // Of the texts, which lie behind the name; an entry that doesn't fit is an Entry from the
    // start.
    uint16_t sizes[kInRow] = {};
    uint16_t count = 0;
    bool isRemoved = false;
    uint32_t hash = 0;
    scenix::SharedRef<Entry> entry;  // once it is set, it counts instead

    std::string_view GetText(size_t place, std::string_view fallback) const;
    Entry Copy() const;
  };

  void Read(std::string_view name, simdjson::dom::array texts);
  std::string_view Keep(std::string_view text);
  // The slot that has the name's row, or the free one where it belongs.
  uint32_t& SlotOf(std::string_view name, uint32_t hash);
  const Row* Find(std::string_view name) const;
  void Reserve(size_t rows);

  std::unique_ptr<char[]> texts_;
  char* end_ = nullptr;            // of what is used of them
  std::deque<std::string> names_;  // of the rows that weren't read
  std::vector<Row> rows_;
  std::vector<uint32_t> slots_;  // by hash: a row's place and 1 more; 0: free
  size_t size_ = 0;
};

}  // namespace Druv::Base
