/*
 * Keeps the entries as rows in list order, with a hash table of places beside them. Rows that were
 * read point into one text block; rows that were set, shared or too big carry an Entry of their
 * own, which then takes precedence. Lookups go from Find to SlotOf to the row. Removing marks a
 * row instead of erasing it, so order, places and probe runs stay as they were.
 */
#include "assets/versions/entry_table.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <numeric>
#include <utility>

#include "engine/base/file.h"

namespace Druv::Base {

namespace {

uint32_t HashOf(std::string_view name) {
  return static_cast<uint32_t>(std::hash<std::string_view>()(name));
}

}  // namespace

// Copied texts lose their quotes, and escapes don't grow when decoded, so `size` bytes hold all
// names and texts; Keep checks no bound and relies on this.
EntryTable::EntryTable(simdjson::dom::object entries, size_t size)
    : texts_(new char[size]), end_(texts_.get()) {
  Reserve(entries.size());
  for (const auto [name, texts] : entries) Read(name, texts.get_array());
}

void EntryTable::Read(std::string_view name, simdjson::dom::array texts) {
  Row read;
  // The name goes first and its texts right behind: "a" with "7" and "h" lies as a7h, and GetText
  // adds up the sizes to find a text.
  read.name = Keep(name);
  bool fits = true;
  for (const simdjson::dom::element value : texts) {
    const std::string_view text = value;
    fits = fits && read.count < kInRow && text.size() <= UINT16_MAX;
    if (fits) read.sizes[read.count++] = static_cast<uint16_t>(Keep(text).size());
  }
  if (!scenix::WhyOutside(name).empty()) return;
  if (!fits) {
    Entry entry;
    for (const simdjson::dom::element text : texts) entry.emplace_back(std::string_view(text));
    return Set(name, std::move(entry));
  }
  // Has to come before SlotOf, as Reserve refills slots_ and may leave the reference dangling.
  if (rows_.size() == rows_.capacity()) Reserve(rows_.size() * 2);
  read.hash = HashOf(name);
  uint32_t& slot = SlotOf(name, read.hash);
  if (slot != 0) {  // the later one counts
    rows_[slot - 1] = std::move(read);
    return;
  }
  rows_.push_back(std::move(read));
  slot = static_cast<uint32_t>(rows_.size());
  ++size_;
}

std::string_view EntryTable::Keep(std::string_view text) {
  char* const begin = end_;
  end_ = std::copy(text.begin(), text.end(), begin);
  return {begin, text.size()};
}

void EntryTable::Reserve(size_t rows) {
  rows_.reserve(rows);
  // A power of two, for the mask in SlotOf, and more than twice the rows: 16 rows give
  // bit_ceil(33), 64 slots. Some slots are thus free, and the probing there ends.
  slots_.assign(std::bit_ceil(2 * rows_.capacity() + 1), 0);
  for (uint32_t place = 0; place < rows_.size(); ++place) {
    const Row& row = rows_[place];
    if (!row.isRemoved) SlotOf(row.name, row.hash) = place + 1;
  }
}

uint32_t& EntryTable::SlotOf(std::string_view name, uint32_t hash) {
  for (size_t at = hash;; ++at) {
    uint32_t& slot = slots_[at & (slots_.size() - 1)];
    if (slot == 0) return slot;
    const Row& row = rows_[slot - 1];
    if (row.hash == hash && row.name == name) return slot;
  }
}

const EntryTable::Row* EntryTable::Find(std::string_view name) const {
  if (slots_.empty()) return nullptr;
  const uint32_t slot = const_cast<EntryTable*>(this)->SlotOf(name, HashOf(name));
  return slot == 0 || rows_[slot - 1].isRemoved ? nullptr : &rows_[slot - 1];
}

std::string_view EntryTable::Row::GetText(size_t place, std::string_view fallback) const {
  if (entry) return place < entry->size() ? (*entry)[place] : fallback;
  if (place >= count) return fallback;
  const char* const begin = std::accumulate(sizes, sizes + place, name.data() + name.size());
  return {begin, sizes[place]};
}

EntryTable::Entry EntryTable::Row::Copy() const {
  if (entry) return *entry;
  Entry copy;
  for (size_t place = 0; place < count; ++place) copy.emplace_back(GetText(place, {}));
  return copy;
}

std::vector<std::string_view> EntryTable::GetNames() const {
  std::vector<std::string_view> names;
  names.reserve(size_);
  for (const Row& row : rows_) {
    if (!row.isRemoved) names.push_back(row.name);
  }
  return names;
}

const std::string_view& EntryTable::GetFirstName() const {
  return std::ranges::find(rows_, false, &Row::isRemoved)->name;
}

std::optional<EntryTable::Entry> EntryTable::Get(std::string_view name) const {
  const Row* row = Find(name);
  if (row == nullptr) return std::nullopt;
  return row->Copy();
}

std::string_view EntryTable::GetText(std::string_view name, size_t place,
                                     std::string_view fallback) const {
  const Row* row = Find(name);
  return row == nullptr ? fallback : row->GetText(place, fallback);
}

scenix::SharedRef<EntryTable::Entry> EntryTable::Share(std::string_view name) {
  Row* row = const_cast<Row*>(Find(name));
  if (row == nullptr) return nullptr;
  if (!row->entry) row->entry = std::make_shared<Entry>(row->Copy());
  return row->entry;
}

void EntryTable::Set(std::string_view name, Entry entry) {
  if (rows_.size() == rows_.capacity()) Reserve(std::max<size_t>(rows_.size() * 2, 16));
  const uint32_t hash = HashOf(name);
  uint32_t& slot = SlotOf(name, hash);
  // The slot of a removed name may still lead to its old row. A new row goes to the end of the
  // order and takes the slot over.
  if (slot == 0 || rows_[slot - 1].isRemoved) {
    Row& row = rows_.emplace_back();
    // A deque doesn't move its strings when it grows at the end, so the views in the rows stay
    // good.
    row.name = names_.emplace_back(name);
    row.hash = hash;
    slot = static_cast<uint32_t>(rows_.size());
    ++size_;
  }
  // A new Entry, so whoever holds the one from Share keeps the old texts, cut off from the table.
  rows_[slot - 1].entry = std::make_shared<Entry>(std::move(entry));
}

void EntryTable::Remove(std::string_view name) {
  Row* row = const_cast<Row*>(Find(name));
  if (row == nullptr) return;
  row->isRemoved = true;
  row->entry = nullptr;
  --size_;
}

}  // namespace Druv::Base
