#pragma once

#include <string_view>

#include "assets/versions/entry_table.h"
#include "engine/object/type_of.h"

// For scripts an EntryTable is a map from names to entries. Only the entries that they ask for are
// taken out of the table's block.
template <>
struct scenix::detail::MapParts<Druv::Base::EntryTable> {
  using Key = std::string_view;
  using Item = Druv::Base::EntryTable::Entry;
};
template <>
struct scenix::detail::MapFor<Druv::Base::EntryTable> {
  static const MapInfo value;
};
